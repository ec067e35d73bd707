// The two requests about accounts that bring much work, and what they mean for a client who only pings.
#include "Figure.h"
#include "app/Stage.h"
#include "client_server_protocol/messages/Pictures.h"
#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/Users.h"
#include "engine/users/Thumbnail.h"
#include "model/rooms/UserToRoomRelation.h"
#include "storage/UserPictureDao.h"
#include "storage_cache/Organisation.h"
#include "support/client/TestClient.h"

#include <QBuffer>
#include <QDateTime>
#include <QElapsedTimer>
#include <QImage>
#include <QRandomGenerator>

#include <ctime>
#include <thread>

using namespace client_server_protocol;

namespace {

constexpr double PingLimitMs = 100;
constexpr std::chrono::milliseconds PauseBetweenPings(5);

// The measurements of one run. keepBest takes the minimum of each time, so the first Outcome must
// hold infinities: the default zeros would win against every run. It leaves memoryMebibytes alone.
struct Outcome
{
    double seconds = 0;
    double cpuSeconds = 0;
    double longestPingMs = 0;
    double memoryMebibytes = 0;

    void keepBest(const Outcome& other)
    {
        seconds = std::min(seconds, other.seconds);
        cpuSeconds = std::min(cpuSeconds, other.cpuSeconds);
        longestPingMs = std::min(longestPingMs, other.longestPingMs);
    }
};

// The first user sends the request while the second pings.
template<class Response>
Outcome askWhileAnotherPings(const Company& company, const Request& request,
                             const std::function<bool(const Response&)>& isRight)
{
    // Each call starts its own server, so no run profits from what an earlier one left in memory.
    // The clock, the processor meter and the memory reading start only after login and catchUp.
    ServerProgram server = startServer(company);
    Crowd crowd(server.port(), 2);
    logIn(crowd);
    if (!server.waitForOutput("ca-certificates are currently")) // the last work of the start
        qFatal("The server has ended.");
    catchUp(crowd);

    Outcome outcome;
    // Crowd serves clients 0 and 1 in different threads, hence the atomic. The rest needs no lock:
    // client 0 alone touches sinceRequest and outcome.seconds, client 1 alone sincePing and
    // outcome.longestPingMs.
    std::atomic_bool isAnswered = false;
    QElapsedTimer sinceRequest, sincePing;
    const auto ping = [&](Crowd::Client& client) {
        sincePing.start();
        client.send(TcpPingRequest(1, 0, 0));
    };
    // Encoded before the clock starts, so a request with 10,000 users adds no encoding time to the
    // result.
    const QByteArray frame = TestClient::frameOf(request, Compression::Allowed);
    const auto start = [&](Crowd::Client& client) {
        if (client.index() != 0)
            return ping(client);
        sinceRequest.start();
        client.sendFrame(frame);
    };
    const CpuMeter cpu(server);
    const qint64 memoryBefore = server.residentBytes();
    // The handler's true ends a client's part: client 0 stops at the response, client 1 at the
    // first ping answer handled after it. Other arrivals are passed over.
    crowd.run(start, [&](Crowd::Client& client, const Crowd::Arrival& arrival) {
        if (arrival.is<Response>()) {
            // Read before isRight, whose comparison may take long and is not the server's work.
            outcome.seconds = double(sinceRequest.nsecsElapsed()) / 1e9;
            if (!isRight(arrival.as<Response>()))
                qFatal("The answer is wrong.");
            return isAnswered = true;
        }
        if (!arrival.is<TcpPingResponse>())
            return false;
        // Comes before the test of isAnswered, so the ping that was under way when the response
        // came still counts.
        outcome.longestPingMs = std::max(outcome.longestPingMs, double(sincePing.nsecsElapsed()) / 1e6);
        if (isAnswered)
            return true;
        // Blocks only the thread of client 1. ping restarts sincePing afterwards, so the pause is
        // not part of any measured wait.
        std::this_thread::sleep_for(PauseBetweenPings);
        ping(client);
        return false;
    });
    outcome.cpuSeconds = cpu.seconds();
    outcome.memoryMebibytes = double(server.peakResidentBytes() - memoryBefore) / (1 << 20);
    return outcome;
}

QList<UserToImport> newcomers(int count)
{
    QList<UserToImport> entries;
    for (int i = 0; i < count; ++i) {
        // The index is the seed, so the names are the same in every run, and the first 1,000 of
        // 10,000 are those that newcomers(1000) would give.
        const QString name = QString::number(QRandomGenerator(i).generate64(), 36);
        UserProperties properties;
        properties.m_firstName = "First " + name;
        properties.m_lastName = "Last " + name;
        properties.setEmailAddress(name + "@example.org");
        entries.append(UserToImport::of(name, name, UserStatus::Active, false, properties,
                                        FlatSet{Company::CommonRoomId}, FlatSet<qint64>()));
    }
    return entries;
}

Outcome importThroughServer(const QList<UserToImport>& entries)
{
    // A new company for each round, since the import leaves its users in the database.
    const Company company(2, 2);
    company.query("UPDATE USER SET IS_ADMIN = 1");
    const Outcome outcome = askWhileAnotherPings<ImportUsersResponse>(
        company, ImportUsersRequest(1, entries),
        [](const auto& response) { return !response.error().hasError(); });
    // The company begins with two members in the room, so a complete import of 10,000 leaves
    // 10,002 rows there, less 2.
    const QString members = "SELECT count(*) - 2 FROM USER_TO_ROOM_RELATION WHERE ROOM_ID = 1";
    if (company.query(members).value(0).toInt() != entries.size())
        qFatal("The import is incomplete.");
    return outcome;
}

// One transaction, with every value ready-made.
Outcome importThroughBareSqlite(const QList<UserToImport>& entries)
{
    const Company company(2, 2);
    BareSqlite sqlite(company.path());
    // The last two columns share parameter ?5, so one bound time fills both.
    sqlite3_stmt* insertUser = sqlite.prepare("INSERT INTO USER VALUES (?, ?, ?, 0, 0, ?, ?5, ?5)");
    sqlite3_stmt* insertMembership = sqlite.prepare("INSERT INTO USER_TO_ROOM_RELATION VALUES (?, 1, ?)");
    const QByteArray hash = User::passwordHash("any").toLatin1();
    const QByteArray profile = entries.first().m_properties.toByteArray();
    const QByteArray membership = UserToRoomRelationProperties().toByteArray();
    QByteArrayList names;
    for (const UserToImport& entry : entries)
        names.append(entry.m_userName.toUtf8());

    // Bindings outlast sqlite3_reset, so what is equal for each row is bound once, outside the
    // timing. SQLITE_STATIC makes SQLite keep the bare pointer: hash, profile, membership and
    // names must live until the last step.
    sqlite3_bind_text(insertUser, 3, hash.constData(), int(hash.size()), SQLITE_STATIC);
    sqlite3_bind_blob(insertUser, 4, profile.constData(), int(profile.size()), SQLITE_STATIC);
    sqlite3_bind_int64(insertUser, 5, QDateTime::currentMSecsSinceEpoch());
    sqlite3_bind_blob(insertMembership, 2, membership.constData(), int(membership.size()), SQLITE_STATIC);
    const std::clock_t start = std::clock();
    const double seconds = secondsOf([&] {
        sqlite.exec("BEGIN");
        // Users 1 and 2 exist already, so the newcomers get the IDs from 3 on.
        qint64 userId = 2;
        for (const QByteArray& name : std::as_const(names)) {
            ++userId;
            sqlite3_bind_text(insertUser, 2, name.constData(), int(name.size()), SQLITE_STATIC);
            for (sqlite3_stmt* insert : {insertUser, insertMembership}) {
                sqlite3_bind_int64(insert, 1, userId);
                if (sqlite3_step(insert) != SQLITE_DONE)
                    qFatal("The baseline cannot insert");
                sqlite3_reset(insert);
            }
        }
        sqlite.exec("COMMIT");
    });
    return {.seconds = seconds, .cpuSeconds = double(std::clock() - start) / CLOCKS_PER_SEC};
}

QByteArray encoded(const QImage& image, const char* format)
{
    QBuffer bytes;
    image.save(&bytes, format);
    return bytes.data();
}

// Smooth with some grain, which makes it as large as a camera's.
QByteArray photograph()
{
    QImage image(1000, 1000, QImage::Format_RGB32);
    QRandomGenerator random(1);
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            // The brightest channel reaches 999 / 5 + 23 = 222, so no value runs past 255. The
            // fixed seed gives the same picture each time.
            const int grain = random.bounded(24);
            image.setPixel(x, y, qRgb(x / 5 + grain, y / 5 + grain, (x + y) / 10 + grain));
        }
    }
    return encoded(image, "JPEG");
}

// Each user gets one, from the first on.
FlatSet<qint64> addPictures(const Company& company, const QByteArrayList& pictures)
{
    const std::unique_ptr<Storage> storage = company.open();
    FlatSet<qint64> userIds;
    for (const QByteArray& picture : pictures) {
        // The set's size yields the next ID: the first picture goes to user 1, the second to user
        // 2. The callers create the company with as many users as pictures.
        userIds.insert(userIds.size() + 1);
        storage->userPictureDao()->insertOrReplaceUserPicture(
            UserPicture::of(userIds.last(), picture, UserPictureProperties(), 1, 1));
    }
    return userIds;
}

} // namespace

FIGURE(app, import)
{
    constexpr int RoundCount = 5;
    const QList<UserToImport> many = newcomers(10'000);
    Outcome ofFew{qInf(), qInf(), qInf()}, ofMany = ofFew, bare = ofFew;
    // The three kinds alternate, so that a slow spell of the machine does not fall on one alone.
    for (int round = 0; round < RoundCount; ++round) {
        ofMany.keepBest(importThroughServer(many));
        ofFew.keepBest(importThroughServer(many.first(1000)));
        bare.keepBest(importThroughBareSqlite(many));
    }
    report("import 10,000 users into one room, against bare SQLite", {ofMany.seconds, bare.seconds},
           atMost(3));
    report("the same in processor time", {ofMany.cpuSeconds, bare.cpuSeconds});
    // Shows whether the cost grows in step with the count: linear work gives a ratio near 1,
    // quadratic work one near 10.
    report("the same, against ten times 1,000", {ofMany.seconds, 10 * ofFew.seconds}, atMost(1.3));
    // Without a goal: it is printed but cannot change the exit code.
    report("longest ping meanwhile, against the limit", ofMany.longestPingMs, PingLimitMs, "ms");
}

FIGURE(app, firstThumbnails)
{
    constexpr int UserCount = 1000;
    const Company company(UserCount, 2);
    const QByteArray picture = photograph();
    const FlatSet<qint64> userIds = addPictures(company, QByteArrayList(UserCount, picture));

    // The server's thumbnails must equal this one byte for byte, all 1,000 of them.
    const QByteArray thumbnail = makeThumbnail(picture);
    const Outcome outcome = askWhileAnotherPings<UserThumbnailsResponse>(
        company, UserThumbnailsRequest(1, userIds), [&](const auto& response) {
            return response.userThumbnails().values().count(thumbnail) == UserCount;
        });
    const double oneAfterAnother = secondsOf([&] {
        for (int i = 0; i < UserCount; ++i)
            keep(makeThumbnail(picture));
    });
    report("1,000 first thumbnails of a megapixel, against a plain loop", {outcome.seconds, oneAfterAnother});
    report("longest ping meanwhile, against the limit", outcome.longestPingMs, PingLimitMs, "ms", atMost(1));
}

FIGURE(app, picturesMadeToCostMuch)
{
    constexpr double MemoryLimitMebibytes = 300;
    // Unpacked, each large picture takes 8192 * 4096 * 2 bytes, or 64 MiB. Each commented one is
    // tiny in pixels, but its 20 texts of 7,000,000 UTF-16 units take 280 MB. Runs of one value
    // compress to little, so the files stay small.
    QImage large(8192, 4096, QImage::Format_Grayscale16), commented(64, 64, QImage::Format_RGB32);
    large.fill(Qt::red);
    commented.fill(Qt::red);
    for (int i = 0; i < 20; ++i)
        commented.setText(QString::number(i), QString(7'000'000, 'x'));
    const QByteArrayList pictures =
        QByteArrayList(4, encoded(large, "PNG")) + QByteArrayList(4, encoded(commented, "PNG"));

    const Company company(int(pictures.size()), 2);
    const FlatSet<qint64> userIds = addPictures(company, pictures);
    const Outcome outcome = askWhileAnotherPings<UserThumbnailsResponse>(
        company, UserThumbnailsRequest(1, userIds), [&](const auto& response) {
            return std::ranges::all_of(response.userThumbnails(), [](const QByteArray& thumbnail) {
                return !thumbnail.isEmpty() && thumbnail.size() < 4096;
            });
        });
    report("memory for pictures that unpack to gigabytes, beside the limit", outcome.memoryMebibytes,
           MemoryLimitMebibytes, "MiB", atMost(1));
    report("longest ping meanwhile, against the limit", outcome.longestPingMs, PingLimitMs, "ms", atMost(1));
}
