/*
 * Sets up the scene for the media tests and provides their probes. The database is filled before
 * the program starts on it, then five users log in and one stays away. A probe sends something
 * from one device, lets the server handle it, and then empties the queues of the open devices to
 * name those that received it. All devices sit in one list, whose order is the order of names in
 * each result.
 */
#include "Studio.h"

#include "support/storage/Entities.h"

namespace {

// The index is the user id, so the first place stays empty and the order must match that in which
// fill adds the users.
const QStringList UserNames{"", "admin", "ann", "bob", "cat", "eve", "dan"};

// Puts everyone but Eve into one room. The storage is closed on return, before the program opens
// the same folder.
QString fill(const TemporaryDatabase& data)
{
    const std::unique_ptr<Storage> storage = data.open();
    QList<User> members;
    for (const QString& name : UserNames.sliced(1)) {
        User user = addUser(storage.get(), name);
        // The user is already stored by now, so the flag takes effect only through the replacing
        // below.
        user.m_isAdmin = name == "admin";
        storage->userDao()->insertOrReplaceUser(user);
        if (name != "eve")
            members += user;
    }
    addRoom(storage.get(), members);
    return data.folder();
}

} // namespace

// Starts from settings with every echo off, so a second call switches off the echo of the first.
void Device::setEcho(bool UserSessionDiagnosticSettings::*echo)
{
    auto settings = UserSessionDiagnosticSettings::of(false, false, false);
    settings.*echo = true;
    ask<SetUserSessionDiagnosticSettingsRequest>(settings);
}

// Members are initialised in the order of their declaration: the data and certificate must come
// before the program, and the program before the devices that connect to it.
Studio::Studio()
    : program(fill(data), sslArgs),
      admins(logIn(Admin)),
      anns(logIn(Ann)),
      bobs(logIn(Bob)),
      cats(logIn(Cat)),
      eves(logIn(Eve))
{
}

Studio::~Studio()
{
    // The server's output is shown only for a failed test, and only its last 5000 characters.
    if (HasFailure())
        std::fprintf(stderr, "%s", qPrintable((program.output() + program.errorOutput()).right(5000)));
}

Device& Studio::connectDevice(qint64 userId)
{
    // Counted before the new device is added: with none earlier the name is "ann", with two it is
    // "ann3". Closed devices count too, so no name is used twice.
    const auto earlierCount = std::ranges::count(devices, userId, &Device::m_userId);
    // Callers keep these references while more devices are added, so the container must not move
    // its elements.
    Device& device = devices.emplace_back(program.port());
    device.m_userId = userId;
    device.m_name = UserNames[userId].toStdString() + (earlierCount ? std::to_string(earlierCount + 1) : "");
    device.handshake();
    return device;
}

Device& Studio::logIn(qint64 userId, ClientType type, const QString& deviceToken)
{
    Device& device = connectDevice(userId);
    const QString name = UserNames[userId];
    // The user's name serves as the password too.
    device.m_userSessionId = device.ask<LoginRequest>(name, name, type, deviceToken, true).userSessionId();
    device.m_udp.emplace(program.port(), device.m_userSessionId,
                         device.waitFor<UdpCryptKeyChangedEvent>().udpCryptKey());
    // Lets the server learn the UDP address of this device before a test expects voices there.
    device.m_udp->catchUp();
    return device;
}

// Opens another connection for an existing session, without a login. It gets no UDP client, and
// whoHears reaches for that of each open device, so the two cannot be combined.
Device& Studio::resume(const Device& earlier)
{
    Device& device = connectDevice(earlier.m_userId);
    device.m_userSessionId = earlier.m_userSessionId;
    EXPECT_EQ(device.ask<InitConnectionRequest>(device.m_userSessionId).status(),
              InitConnectionStatus::StatusIsLoggedIn);
    return device;
}

std::string Studio::namesOf(const std::function<qsizetype(Device&)>& countOf)
{
    QStringList names;
    for (Device& device : devices) {
        // A name is added once per event: two events give "bob bob", none adds nothing. An exact
        // comparison therefore also finds duplicates.
        if (!device.isClosed())
            names += QStringList(countOf(device), QString::fromStdString(device.m_name));
    }
    return names.join(' ').toStdString();
}

std::string Studio::whoHears(Device& speaker, qint64 roomId)
{
    const TarnelAudioFrame frame = TarnelAudioFrame::of("voice", 17, 4711);
    speaker.m_udp->send(TransmitOpusFrameCommand(roomId, frame));
    // Voices are not answered, so a later exchange over UDP shows that the server has got past
    // them. The admin's client does this because the speaker may have been cut off.
    admins.m_udp->catchUp();
    return namesOf([&](Device& device) {
        const QList<OpusFrameEvent> events = device.m_udp->takeAll<OpusFrameEvent>();
        for (const OpusFrameEvent& event : events)
            EXPECT_EQ(std::pair(event.senderUserId(), event.audioFrame()),
                      std::pair(speaker.m_userId, frame));
        return events.size();
    });
}

// Sends a plain and a scalable frame and expects the same receivers for both, so one string can
// stand for the two.
std::string Studio::whoSeesCamera(Device& sender)
{
    TarnelVideoFrame plain;
    plain.m_isNull = false;
    plain.m_encodedData = "picture";
    sender.ask<TransmitVideoFrameRequest>(plain);
    const std::string names = whoGot<VideoFrameEvent>([&](const auto& event) {
        EXPECT_EQ(std::pair(event.senderUserId(), event.videoFrame()), std::pair(sender.m_userId, plain));
    });

    const QList layers{SvcVideoFrameLayer::of(QSize(4, 3), 100, "picture")};
    const SvcVideoFrame scalable = SvcVideoFrame::of(9, true, layers, QSize(8, 6));
    EXPECT_GT(sender.ask<TransmitSvcVideoFrameRequest>(scalable).serverUtcTimestampInMillis(), 0);
    EXPECT_EQ(whoGot<SvcVideoFrameEvent>([&](const auto& event) {
                  EXPECT_EQ(std::pair(event.senderUserId(), event.svcVideoFrame()),
                            std::pair(sender.m_userId, scalable));
              }),
              names);
    return names;
}

// Always uses the lobby, and waits for the answer to the frame before it looks for receivers.
std::string Studio::whoSeesScreen(Device& publisher)
{
    publisher.ask<SendScreenVideoFrameRequest>(Lobby, "desktop");
    return whoGot<ScreenVideoFrameEvent>([&](const auto& event) {
        EXPECT_EQ(std::tuple(event.roomId(), event.screenPublisherUserId(), event.screenVideoFrameData()),
                  std::tuple(Lobby, publisher.m_userId, "desktop"));
    });
}
