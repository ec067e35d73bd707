/*
 * Prepares what the whole-server measurements share: a filled database, running server programs
 * and logged-in clients. A client's index ties it together, since user name, user id and private
 * room are all derived from it. The Company constructor fills the database through an engine of
 * its own, which is gone before a server is started on the folder. The login functions hand
 * Crowd::run a first step and a handler for arrivals; the handler sends the login once the
 * handshake has come back, and its result says whether that client is done.
 */
#include "app/Stage.h"

#include "client_server_protocol/messages/Pings.h"
#include "common/files/FileUtil.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/users/UserEngine.h"
#include "network/tls/SslCertificateFactory.h"
#include "storage_cache/StorageCache.h"
#include "support/LogCapture.h"
#include "support/client/TestClient.h"
#include "support/storage/Entities.h"

using namespace client_server_protocol;

namespace {

constexpr char TypicalText[] =
    "The figures for the third quarter are in; could you look at them before we meet?";

const SslArgs& certificateFiles()
{
    // The pair is made at the first call and shared by later ones. The folder comes first because
    // the initialiser of the paths uses it, and as a static it keeps the files in place until the
    // process ends.
    static const QTemporaryDir folder;
    static const SslArgs files = [] {
        SslArgs args;
        args.m_sslCertificatePath = folder.filePath("certificate.pem");
        args.m_sslPrivateKeyPath = folder.filePath("key.pem");
        const SslCertificate made = SslCertificateFactory::createSelfSignedCertificate();
        if (!FileUtil::writeAll(args.m_sslCertificatePath, made.certificate().toPem())
            || !FileUtil::writeAll(args.m_sslPrivateKeyPath, made.privateKey().toPem()))
            qFatal("Cannot write the certificate.");
        return args;
    }();
    return files;
}

void sendHandshake(Crowd::Client& client)
{
    static const QByteArray frame = TestClient::frameOf(HandshakeRequest(
        1, TestClient::ProtocolVersion, HostPort("localhost", 1), NetworkMessageType::all()));
    client.sendFrame(frame);
}

void sendLogin(Crowd::Client& client)
{
    const QString name = Company::userNameOf(client.index());
    client.send(LoginRequest(2, name, /*password=*/name, ClientType::LinuxDesktop, QString(), false));
}

} // namespace

Company::Company(int userCount, int commonRoomSize, int oldMessageCount)
{
    const LogCapture quiet;
    Engine engine(std::make_unique<StorageCache>(open()));
    UserToRoomRelationSet members;
    for (int i = 0; i < userCount; ++i) {
        // Client i must become user i + 1, so this relies on ids being given out from 1 upwards in
        // a fresh database.
        const User user = makeUser(engine.userEngine()->nextUserId(), userNameOf(i));
        engine.userEngine()->createUser(user);
        if (i < commonRoomSize)
            members.insert(makeMembership(user.m_userId, CommonRoomId));
    }
    // This has to be the first room: the memberships above already carry CommonRoomId, which is 1.
    engine.roomEngine()->createRoom(makeRoom(engine.roomEngine()->nextRoomId()), members);
    // Created in this order, the private rooms match privateRoomIdOf(): users 1 and 2 get room 2,
    // users 3 and 4 room 3. An odd user out gets none; with 101 users the last pair is 99 and 100.
    for (qint64 userId = 1; userId < userCount; userId += 2)
        engine.roomEngine()->createPrivateRoom(userId, userId + 1);

    TextMessageEngine* messages = engine.textMessageEngine();
    for (int i = 0; i < oldMessageCount; ++i) {
        // With 4 users, message 5 has author index 1, so user 2 writes it into room 2.
        const int author = i % userCount;
        messages->createTextMessage(
            makeMessage(messages->nextTextMessageId(), author + 1, privateRoomIdOf(author), TypicalText));
    }
}

void Company::makeModerator(qint64 userId, qint64 roomId) const
{
    // The relation is built anew and not read first, so this also makes a member of a user who was
    // none.
    UserToRoomRelation membership = makeMembership(userId, roomId);
    membership.m_properties.m_isModerator = true;
    open()->userToRoomRelationDao()->insertOrReplaceUserToRoomRelation(membership);
}

void Company::makeAdministrator(qint64 userId) const
{
    const std::unique_ptr<Storage> storage = open();
    // Read first, because the whole user is written back and the other fields must survive.
    User user = storage->userDao()->findUserByUserId(userId);
    user.m_isAdmin = true;
    storage->userDao()->insertOrReplaceUser(user);
}

ServerProgram startServer(const Company& company)
{
    // The server works in the company's folder, so the company has to outlive the program returned
    // here.
    return ServerProgram(company.folder(), certificateFiles());
}

ServerProgram startBareServer(const QString& program, const QStringList& moreArguments)
{
    const SslArgs& files = certificateFiles();
    // The bare server takes the two paths by position, so further options must come after them.
    return ServerProgram(program,
                         QStringList{files.m_sslCertificatePath, files.m_sslPrivateKeyPath} + moreArguments);
}

double logIn(Crowd& crowd)
{
    return crowd.run(sendHandshake, [](Crowd::Client& client, const Crowd::Arrival& arrival) {
        if (arrival.is<HandshakeResponse>())
            sendLogin(client);
        // Checked before the client counts as done, so that a refusal cannot pass for a quick
        // login.
        if (arrival.is<LoginResponse>()
            && arrival.as<LoginResponse>().status() != LoginResponseStatus::Success)
            qFatal("A login was refused.");
        return arrival.is<LoginResponse>();
    });
}

std::vector<UdpCredentials> logInForUdp(Crowd& crowd)
{
    std::vector<UdpCredentials> clients(crowd.size());
    crowd.run(sendHandshake, [&](Crowd::Client& client, const Crowd::Arrival& arrival) {
        UdpCredentials& credentials = clients[client.index()];
        if (arrival.is<HandshakeResponse>())
            sendLogin(client);
        if (arrival.is<LoginResponse>()) {
            credentials.m_userSessionId = arrival.as<LoginResponse>().userSessionId();
            credentials.m_userSessionIdHash = NetworkMessage::userSessionIdHash(credentials.m_userSessionId);
        }
        if (arrival.is<UdpCryptKeyChangedEvent>())
            credentials.m_key = arrival.as<UdpCryptKeyChangedEvent>().udpCryptKey();
        // Session id and key come in separate messages, so the test looks at what has been
        // gathered and works in whichever order they arrive.
        return !credentials.m_userSessionId.isEmpty() && !credentials.m_key.isEmpty();
    });
    return clients;
}

double exchangeLoginFrames(Crowd& crowd)
{
    // The bare server echoes, so what comes back are the requests themselves. Waiting for
    // responses here would never end.
    return crowd.run(sendHandshake, [](Crowd::Client& client, const Crowd::Arrival& arrival) {
        if (arrival.is<HandshakeRequest>())
            sendLogin(client);
        return arrival.is<LoginRequest>();
    });
}

void sendPing(Crowd::Client& client)
{
    client.send(TcpPingRequest(1, 0, 0));
}

void catchUp(Crowd& crowd)
{
    // The answer to the ping arrives behind whatever the server wrote to that connection earlier,
    // so all of that is read first and dropped.
    crowd.run(sendPing,
              [](Crowd::Client&, const Crowd::Arrival& arrival) { return arrival.is<TcpPingResponse>(); });
}

CreateTextMessageRequest typicalMessageTo(qint64 roomId)
{
    return CreateTextMessageRequest(1, roomId, /*parentTextMessageId=*/0, TextMessageType::Regular,
                                    TextMarkupType::TextPlain, TypicalText,
                                    TextMessageProperties().toByteArray());
}
