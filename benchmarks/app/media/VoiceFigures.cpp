// How many voices the relay carries, and how soon.
#include "Figure.h"
#include "app/media/Voices.h"
#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/Presence.h"
#include "storage/sqlite/SQLiteDatabase.h"
#include "support/Wait.h"
#include "support/client/TestClient.h"

#include <QtEndian>

using namespace client_server_protocol;

namespace {

constexpr int ListenerCount = 100;
constexpr int CallerCount = 400;
// A multiple of both 100 and 400, the arrivals per round used below, so that the division into
// rounds leaves no rest.
constexpr int DatagramsPerTurn = 40'000;
constexpr int TurnCount = 5;
constexpr double GreatestDelayMs = 10;

qint64 commonRoomIdOf(int)
{
    return Company::CommonRoomId;
}

// Clients who listen in their rooms, on the real server.
struct RealRelay
{
    // The members are initialised in the order of their declaration: the company, the server on
    // its data, the crowd on the server's port, then the voices with the credentials from the
    // login. Moving a member breaks this chain. With 400 clients the common room still gets just
    // 101 members.
    RealRelay(int clientCount, qint64 (*roomIdOf)(int))
        : m_company(clientCount, std::min(clientCount, ListenerCount + 1)),
          m_crowd(m_program.port(), clientCount),
          m_voices(m_program.port(), logInForUdp(m_crowd), roomIdOf)
    {
        m_crowd.run(
            [&](Crowd::Client& client) {
                // Each client listens in the room into which its voice speaks; in private rooms,
                // clients 0 and 1 are both in room 2.
                client.send(SetUserIntercomSummaryRequest(1, {roomIdOf(client.index())}, {}, {}, {}));
            },
            [](Crowd::Client&, const Crowd::Arrival& arrival) {
                return arrival.is<SetUserIntercomSummaryResponse>();
            });
        catchUp(m_crowd);
    }

    const Company m_company;
    ServerProgram m_program = startServer(m_company);
    Crowd m_crowd;
    Voices m_voices;
};

struct BareRelay
{
    BareRelay(int clientCount, int groupSize)
        : m_program(BARE_UDP_RELAY, {QString::number(clientCount), QString::number(groupSize)}),
          m_voices(m_program.port(), numberedClients(clientCount), commonRoomIdOf)
    {
    }

    static std::vector<UdpCredentials> numberedClients(int count)
    {
        std::vector<UdpCredentials> clients(count, {QByteArray(32, 0), QByteArray(16, 0), QByteArray(32, 0)});
        // The client's number goes into the first four bytes of the hash, in the machine's own
        // byte order, which tells the clients apart.
        for (int i = 0; i < count; ++i)
            qToUnaligned(i, clients[i].m_userSessionIdHash.data());
        return clients;
    }

    ServerProgram m_program;
    Voices m_voices;
};

// For each second of processor time, which is what the one thread could do with clients that cost nothing.
// The two take turns, and the best turn of each counts.
void reportRate(const QString& title, RealRelay&& real, BareRelay&& bare, int speakerCount,
                int arrivalsPerRound)
{
    // With 100 arrivals a round this makes 400 rounds, with 400 it makes 100. If the relay used
    // 0.2 seconds of processor time, the rate would be 40,000 / 0.2 = 200,000 a second.
    const auto rateOf = [&](auto& relay) {
        const CpuMeter meter(relay.m_program);
        relay.m_voices.speakInRounds(speakerCount, DatagramsPerTurn / arrivalsPerRound, arrivalsPerRound);
        return DatagramsPerTurn / meter.seconds();
    };
    double rate = 0, bareRate = 0;
    for (int turn = 0; turn < TurnCount; ++turn) {
        rate = std::max(rate, rateOf(real));
        bareRate = std::max(bareRate, rateOf(bare));
    }
    report(title, rate, bareRate, "/s", atLeast(0.7));
}

// The main thread cannot store a message while somebody else holds the database.
Voices::Delays speakWhileMainThreadIsBlocked(RealRelay& real)
{
    TestClient writer(real.m_program.port());
    writer.handshake();
    writer.ask<LoginRequest>("user1", "user1", ClientType::LinuxDesktop, QString(), false);

    SQLiteDatabase database(real.m_company.path());
    // Taken after the login has been answered, so that it is the message below that runs into the
    // lock.
    database.exec("BEGIN EXCLUSIVE");
    writer.send(typicalMessageTo(Company::privateRoomIdOf(0)));
    // Sent behind the message, so an answer to it would show that the main thread had got past the
    // message.
    writer.send(TcpPingRequest(1, 0, 0));
    // The voices run on this thread without Qt's event loop, so unflushed bytes could stay in the
    // socket's buffer until they are done.
    writer.socket().flush();
    const Voices::Delays delays = real.m_voices.speakInRealTime(/*seconds=*/1);

    // Lets the writer read what has come in meanwhile; before that, its inbox would prove nothing.
    runPendingEvents();
    if (std::ranges::any_of(writer.inbox(), &NetworkMessage::as<TcpPingResponse>))
        qFatal("The main thread was not blocked.");
    // Releases the lock. The wait that follows makes sure that the held-up message has gone
    // through before the function returns.
    database.exec("ROLLBACK");
    writer.waitFor<CreateTextMessageResponse>();
    return delays;
}

double percentile99Ms(const Voices::Delays& delays)
{
    // Needs ascending delays. Of 100,000 it takes index 99,000; with none at all, at() throws.
    return delays.at(delays.size() * 99 / 100) * 1000;
}

void reportDelays(const QString& title, const Voices::Delays& delays, int seconds, const Voices::Delays& bare)
{
    // 400 callers with 50 frames a second for 5 seconds should give 100,000 delays, and a single
    // missing one falls below the limit.
    report(title + ": frames that arrive, of those sent", double(delays.size()),
           CallerCount * Voices::FramesPerSecond * seconds, "", atLeast(1));
    report("99th percentile of their delay, beside the limit", percentile99Ms(delays), GreatestDelayMs, "ms",
           atMost(1));
    report("beside a bare UDP loop's", percentile99Ms(delays), percentile99Ms(bare), "ms");
}

} // namespace

FIGURE(app, voiceRate)
{
    // The groups have 101 members because the speaker is one of them, so each frame arrives 100
    // times.
    reportRate("one speaker to 100 listeners, beside a bare UDP loop",
               RealRelay(ListenerCount + 1, commonRoomIdOf), BareRelay(ListenerCount + 1, ListenerCount + 1),
               /*speakerCount=*/1, ListenerCount);
    // In a call of two each frame has one listener, so 400 speakers cause 400 arrivals.
    reportRate("200 calls of two, beside a bare UDP loop", RealRelay(CallerCount, Company::privateRoomIdOf),
               BareRelay(CallerCount, 2), CallerCount, CallerCount);
}

FIGURE(app, voiceDelay)
{
    // The bare relay is a temporary and ends with this statement, so it does not run beside the
    // real one.
    const Voices::Delays bare = BareRelay(CallerCount, 2).m_voices.speakInRealTime(5);
    RealRelay real(CallerCount, Company::privateRoomIdOf);
    reportDelays("200 calls", real.m_voices.speakInRealTime(5), 5, bare);
    reportDelays("with the main thread blocked", speakWhileMainThreadIsBlocked(real), 1, bare);
}
