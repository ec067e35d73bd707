// What the web side of the real server costs: a request that asks for next to nothing, a message that many
// browsers wait for, and a member who asks for as much as he can on many connections.
#include "Figure.h"
#include "app/Bystander.h"
#include "app/Stage.h"
#include "support/http/HttpTestClient.h"

#include <QtEndian>

#include <list>
#include <numeric>

namespace {

constexpr int AskerCount = 50;
constexpr int RequestsPerRound = 500; // by each of them
constexpr int RoundCount = 5;

constexpr int BrowserCount = 1'000;
constexpr int MessageCount = 40; // a round
constexpr int TextsPerMessage = 2;

ServerProgram startBareWebServer(const HttpAnswer& answer)
{
    return startBareServer(BARE_WEB_SERVER, {answer.m_head + answer.m_body});
}

QString sessionIdOf(HttpTestClient& client, int clientIndex)
{
    const QString name = Company::userNameOf(clientIndex);
    return client.postJson("/api/v1/login", {{"userName", name}, {"password", name}})
        .cookie("TarnelUserSessionId");
}

QStringList sessionIdsOf(HttpTestClient& client, int clientCount)
{
    QStringList ids;
    for (int i = 0; i < clientCount; ++i)
        ids += sessionIdOf(client, i);
    return ids;
}

// Both servers write a short answer in one piece.
void requireAnswer(const QByteArray& bytes, const char* status)
{
    if (!bytes.startsWith(QByteArray("HTTP/1.1 ") + status))
        qFatal("Unexpected answer: %s", bytes.constData());
}

// The best of several rounds, taken in turns with those of the other server.
struct Cost
{
    void measure(const ServerProgram& server, int count, const std::function<double()>& round)
    {
        const CpuMeter meter(server);
        seconds = std::min(seconds, round() / count);
        cpuSeconds = std::min(cpuSeconds, meter.seconds() / count);
    }

    double seconds = INFINITY;
    double cpuSeconds = INFINITY;
};

double askInTurn(Crowd& crowd, const QByteArray& request)
{
    std::vector<int> answerCounts(AskerCount);
    return crowd.runOnBytes([&](Crowd::Client& client) { client.sendFrame(request); },
                            [&](Crowd::Client& client, const QByteArray& bytes) {
                                requireAnswer(bytes, "200");
                                if (++answerCounts[client.index()] == RequestsPerRound)
                                    return true;
                                client.sendFrame(request);
                                return false;
                            });
}

QByteArray upgradeRequest(const QString& sessionId)
{
    return "GET /events HTTP/1.1\r\nHost: h\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n"
           "Sec-WebSocket-Version: 13\r\nSec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\n"
           "Cookie: TarnelUserSessionId="
           + sessionId.toLatin1() + "\r\n\r\n";
}

// Browsers with their WebSockets, and as the last client somebody who posts.
class Audience
{
public:
    Audience(quint16 port, const QStringList& sessionIds) : m_crowd(port, BrowserCount + 1)
    {
        const auto upgrade = [&](Crowd::Client& client) {
            if (client.index() == BrowserCount)
                return client.sendFrame("GET / HTTP/1.1\r\nHost: h\r\nConnection: keep-alive\r\n\r\n");
            client.sendFrame(upgradeRequest(sessionIds[client.index()]));
        };
        m_crowd.runOnBytes(upgrade, [](Crowd::Client& client, const QByteArray& bytes) {
            requireAnswer(bytes, client.index() == BrowserCount ? "200" : "101");
            return true;
        });
    }

    // Gives the seconds until all have heard.
    double post(const QByteArray& request, int count)
    {
        const auto start = [&](Crowd::Client& client) {
            m_heard[client.index()].clear();
            if (client.index() == BrowserCount)
                client.sendFrame(request);
        };
        const auto hear = [&](Crowd::Client& client, const QByteArray& bytes) {
            if (client.index() < BrowserCount)
                return textsIn(m_heard[client.index()] += bytes).size() == TextsPerMessage;
            requireAnswer(bytes, "200");
            return true;
        };
        double seconds = 0;
        for (int i = 0; i < count; ++i)
            seconds += m_crowd.runOnBytes(start, hear);
        return seconds;
    }

    QByteArrayList lastTexts() const { return textsIn(m_heard.front()); }

private:
    // Every event is long enough to have its length in two bytes.
    static QByteArrayList textsIn(QByteArrayView frames)
    {
        constexpr int HeaderSize = 4;
        QByteArrayList texts;
        while (frames.size() >= HeaderSize) {
            const int size = qFromBigEndian<quint16>(frames.data() + 2);
            if (frames.size() < HeaderSize + size)
                break;
            texts += frames.sliced(HeaderSize, size).toByteArray();
            frames = frames.sliced(HeaderSize + size);
        }
        return texts;
    }

    Crowd m_crowd;
    std::vector<QByteArray> m_heard{BrowserCount + 1};
};

// Once for each of these, since a server remembers only its highest peak.
using Asking = std::function<void(quint16 port, const HttpTestClient& member)>;

void reportGreed(
    const QString& title, const Asking& ask, const Asking& prepare = [](quint16, auto&) {})
{
    constexpr double BearableMiB = 500;
    const Company company(2, 2);
    ServerProgram server = startServer(company);
    HttpTestClient member(server.port());
    member.setHeader("Authorization", "Bearer " + sessionIdOf(member, 0));

    prepare(server.port(), member);
    Bystander bystander(server.port());
    const qint64 bytesBefore = server.residentBytes();
    ask(server.port(), member);
    bystander.reportLongestPing(title);
    report("memory growth, beside what is bearable",
           double(server.peakResidentBytes() - bytesBefore) / (1 << 20), BearableMiB, "MiB", atMost(1));
}

void askAtOnce(quint16 port, int connectionCount, const QByteArray& request)
{
    Crowd(port, connectionCount)
        .runOnBytes([&](Crowd::Client& client) { client.sendFrame(request); },
                    [](Crowd::Client&, const QByteArray& bytes) {
                        requireAnswer(bytes, "200");
                        return true;
                    });
}

} // namespace

FIGURE(http_request_processor, greedyMember)
{
    const QString path = QString("/api/v1/rooms/%1/messages").arg(Company::CommonRoomId);
    const QByteArray largeMessage = R"({"content": ")" + QByteArray(6'900'000, 'y') + R"("})";

    reportGreed("forms of 1,000 empty parts on 60 connections", [](quint16 port, const auto& member) {
        const QByteArray form = HttpTestClient::formOf(QList<FormPart>(1'000, FormPart{{{"a", "b"}}, ""}));
        const QString target = QString("/api/v1/share-files?roomId=%1").arg(Company::CommonRoomId);
        const HttpHeaders type{{"Content-Type", HttpTestClient::FormContentType}};
        askAtOnce(port, 60, member.bytesOf("POST", target, type, form));
    });

    reportGreed("messages of 7 MB on 100 connections", [&](quint16 port, const auto& member) {
        askAtOnce(port, 100, member.bytesOf("POST", path, {}, largeMessage));
    });

    const auto writeThree = [&](quint16 port, const HttpTestClient& member) {
        for (int i = 0; i < 3; ++i)
            askAtOnce(port, 1, member.bytesOf("POST", path, {}, largeMessage));
    };
    const auto askAndReadNothing = [&](quint16 port, const HttpTestClient& member) {
        const QByteArray request = member.bytesOf("GET", path);
        std::list<HttpTestClient> clients;
        for (int i = 0; i < 100; ++i) {
            clients.emplace_back(port).stopReading();
            clients.back().sendRaw(request);
        }
        HttpTestClient& last = clients.emplace_back(port);
        last.sendRaw(request);
        requireAnswer(last.receive().m_head, "200");
    };
    reportGreed("three such messages, asked for on 100 connections and never read", askAndReadNothing,
                writeThree);
}

FIGURE(http_request_processor, status)
{
    const Company company(2, 2);
    ServerProgram server = startServer(company);
    HttpTestClient client(server.port());
    client.setHeader("Authorization", "Bearer " + sessionIdOf(client, 0));
    const QByteArray request = client.bytesOf("GET", "/api/v1/status");
    ServerProgram bareServer = startBareWebServer(client.get("/api/v1/status"));

    Crowd crowd(server.port(), AskerCount), bareCrowd(bareServer.port(), AskerCount);
    Cost real, bare;
    for (int round = 0; round < RoundCount; ++round) {
        real.measure(server, AskerCount * RequestsPerRound, [&] { return askInTurn(crowd, request); });
        bare.measure(bareServer, AskerCount * RequestsPerRound,
                     [&] { return askInTurn(bareCrowd, request); });
    }
    report("authenticated GETs of the status on 50 connections, beside fixed bytes", 1 / real.seconds,
           1 / bare.seconds, "/s", atLeast(0.6));
    report("processor time for one", {real.cpuSeconds, bare.cpuSeconds});
}

FIGURE(http_request_processor, webSockets)
{
    const Company company(BrowserCount, BrowserCount);
    ServerProgram server = startServer(company);
    HttpTestClient client(server.port());
    const QStringList sessionIds = sessionIdsOf(client, BrowserCount);
    client.setHeader("Authorization", "Bearer " + sessionIds.last());

    const QString path = QString("/api/v1/rooms/%1/messages").arg(Company::CommonRoomId);
    const QByteArray message =
        R"({"content": ")" + typicalMessageTo(Company::CommonRoomId).text().toUtf8() + R"("})";
    ServerProgram bareServer = startBareWebServer(client.ask("POST", path, {}, message));

    Audience audience(server.port(), sessionIds), bareAudience(bareServer.port(), sessionIds);
    const QByteArray request = client.bytesOf("POST", path, {}, message);
    audience.post(request, 1);
    const QByteArray bareRequest = client.bytesOf("POST", path, {}, audience.lastTexts().join('\0'));

    Cost real, bare;
    for (int round = 0; round < RoundCount; ++round) {
        real.measure(server, MessageCount, [&] { return audience.post(request, MessageCount); });
        bare.measure(bareServer, MessageCount, [&] { return bareAudience.post(bareRequest, MessageCount); });
    }
    report("one message to 1,000 users' WebSockets, beside the same texts sent bare",
           {real.seconds, bare.seconds}, atMost(2));
    report("processor time for that", {real.cpuSeconds, bare.cpuSeconds}, atMost(2));
}

// Each mark changes the message that all of them are shown.
FIGURE(http_request_processor, messageThatAllMarkAsRead)
{
    constexpr int MemberCount = 300;
    const Company company(MemberCount, MemberCount);
    ServerProgram server = startServer(company);
    HttpTestClient client(server.port());
    const QStringList sessionIds = sessionIdsOf(client, MemberCount);
    client.setHeader("Authorization", "Bearer " + sessionIds.first());
    const QString path = QString("/api/v1/rooms/%1/messages").arg(Company::CommonRoomId);
    client.postJson(path, {{"content", "Hello"}});
    const int messageId = client.get(path).json()["messages"][0]["messageId"].toInt();

    // Everybody has a WebSocket, and a connection for his requests behind those.
    Crowd crowd(server.port(), 2 * MemberCount);
    const auto isBrowser = [](const Crowd::Client& client) { return client.index() < MemberCount; };
    const auto ask = [&](Crowd::Client& client, const QByteArray& methodAndPath, const QByteArray& body) {
        client.sendFrame(methodAndPath + " HTTP/1.1\r\nHost: h\r\nConnection: keep-alive\r\n"
                         + "Authorization: Bearer " + sessionIds[client.index() - MemberCount].toLatin1()
                         + "\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body);
    };
    crowd.runOnBytes(
        [&](Crowd::Client& client) {
            isBrowser(client) ? client.sendFrame(upgradeRequest(sessionIds[client.index()]))
                              : ask(client, "GET /api/v1/status", {});
        },
        [&](Crowd::Client& client, const QByteArray& bytes) {
            requireAnswer(bytes, isBrowser(client) ? "101" : "200");
            return true;
        });

    Bystander bystander(server.port());
    const CpuMeter meter(server);
    std::vector<qint64> sizes(MemberCount);
    std::vector<QByteArray> ends(MemberCount);
    const auto hear = [&](Crowd::Client& client, const QByteArray& bytes) {
        if (!isBrowser(client)) {
            requireAnswer(bytes, "200");
            return true;
        }
        sizes[client.index()] += bytes.size();
        QByteArray& end = ends[client.index()];
        end = end.right(20) + bytes;
        return end.contains("Good night");
    };
    const double seconds = crowd.runOnBytes(
        [&](Crowd::Client& client) {
            if (!isBrowser(client))
                ask(client, "POST /api/v1/messages/" + QByteArray::number(messageId) + "/read", {});
            if (client.index() == 2 * MemberCount - 1)
                ask(client, "POST " + path.toLatin1(), R"({"content": "Good night"})");
        },
        hear);
    bystander.reportLongestPing("ping while 300 with WebSockets mark a message as read");

    // What they would get if each of the marks came alone.
    constexpr double MarkSize = 140;
    report("sent for that, beside the size of all the states of the message",
           double(std::accumulate(sizes.begin(), sizes.end(), qint64(0))) / 1e6,
           MemberCount * MarkSize * MemberCount * MemberCount / 2 / 1e6, "MB", atMost(0.3));
    report("until all have heard, beside the processor time", {seconds, meter.seconds()});
}
