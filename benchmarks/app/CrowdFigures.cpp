// What it costs the real server that everybody comes at once, as after a restart, and stays.
#include "Figure.h"
#include "app/Stage.h"
#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/Synchronisation.h"
#include "common/RandomUtil.h"
#include "storage/sqlite/SQLiteDatabase.h"
#include "storage/sqlite/SQLiteStatement.h"

using namespace client_server_protocol;

namespace {

// The report titles in this file spell this number out as 2,000, so change them together.
constexpr int ClientCount = 2'000;
// Half of ClientCount, which one of the titles says in words.
constexpr int CommonRoomSize = 1'000;
constexpr int PingCount = 5'000;

constexpr int ReturningClientCount = 200;
// Stands as 500,000 in a title of the restart figure.
constexpr int OldMessageCount = 500'000;
constexpr int MessagesPerPage = 100;

// One client pings while all others are idle, but for one exchange at the end. Gives seconds for a ping.
template<class Answer>
double pingAlone(Crowd& crowd)
{
    // Answer is the type that comes back: the bare server is measured with TcpPingRequest, the
    // real one with TcpPingResponse.
    const TcpPingRequest ping(1, 0, 0);
    int answerCount = 0;
    return crowd.run([&](Crowd::Client& client) { client.send(ping); },
                     [&](Crowd::Client& client, const Crowd::Arrival& arrival) {
                         // Whatever else the server sends meanwhile is passed over and ends
                         // nothing.
                         if (!arrival.is<Answer>())
                             return false;
                         // Every client but the first is done with its first answer. The index is
                         // tested before the increment, so only client 0's thread touches
                         // answerCount and it needs no lock.
                         if (client.index() != 0 || ++answerCount == PingCount)
                             return true;
                         // The next ping leaves only when the last was answered, so one at a time
                         // is under way and the total divided by PingCount is the time of one
                         // round trip.
                         client.send(ping);
                         return false;
                     })
           / PingCount;
}

// The login figures are totals for all clients, while the last two are for one client and one
// ping.
struct Costs
{
    double loginSeconds = 0;
    double loginCpuSeconds = 0;
    double mainThreadSeconds = 0;
    double kibPerClient = 0;
    double pingSeconds = 0;
};

// The server is the caller's temporary, so it outlives the crowd, which is a local here.
template<class PingAnswer>
Costs costsOfCrowd(ServerProgram&& server, double (*comeIn)(Crowd&))
{
    Crowd crowd(server.port(), ClientCount);
    // No client has connected yet, as that happens in the crowd's first run, so the connections
    // themselves count in the growth.
    const qint64 bytesBefore = server.residentBytes();
    const CpuMeter meter(server);
    Costs costs;
    costs.loginSeconds = comeIn(crowd);
    // Read before the pings, or their processor time would count as the login's.
    costs.loginCpuSeconds = meter.seconds();
    costs.mainThreadSeconds = meter.mainThreadSeconds();
    costs.pingSeconds = pingAlone<PingAnswer>(crowd);
    // Growth of 209,715,200 bytes would give 209,715,200 / 2,000 / 1,024 = 102.4 KiB. The crowd
    // still exists here, so its connections are included.
    costs.kibPerClient = double(server.residentBytes() - bytesBefore) / ClientCount / 1024;
    return costs;
}

// What no checksum can be made without.
void readIdsAndTimes(const Company& company)
{
    // The caller times the whole function, so opening the database counts too.
    SQLiteDatabase database(company.path());
    SQLiteStatement row("SELECT TEXT_MESSAGE_ID, ROOM_ID, LAST_MODIFIED_UTC_MILLIS FROM TEXT_MESSAGE",
                        &database);
    while (row.nextRow())
        keep(row.int64At(0) + row.int64At(1) + row.int64At(2));
}

} // namespace

FIGURE(app, idleClients)
{
    // The bare server is gone at the end of this statement, so it does not compete with the real
    // one.
    const Costs bare = costsOfCrowd<TcpPingRequest>(startBareServer(), exchangeLoginFrames);
    const Company company(ClientCount, CommonRoomSize);
    const Costs real = costsOfCrowd<TcpPingResponse>(startServer(company), logIn);

    report("memory for each of 2,000 clients, beside a bare TLS server", real.kibPerClient, bare.kibPerClient,
           "KiB");
    report("until all have logged in, half of them sharing a room", {real.loginSeconds, bare.loginSeconds});
    report("processor time for that", {real.loginCpuSeconds, bare.loginCpuSeconds});
    report("the main thread's share of that", {real.mainThreadSeconds, real.loginCpuSeconds});
    report("one client's ping there and back among them", {real.pingSeconds, bare.pingSeconds});

    // As many clients as before, but with 1 in place of CommonRoomSize, to show how much of the
    // memory comes from sharing a room.
    const Company pairs(ClientCount, 1);
    const Costs alone = costsOfCrowd<TcpPingResponse>(startServer(pairs), logIn);
    report("memory for each, if they hear of only one other's presence", alone.kibPerClient,
           bare.kibPerClient, "KiB");
    report("processor time for such a login, beside a bare handshake",
           {alone.loginCpuSeconds / ClientCount, bare.loginCpuSeconds / ClientCount}, atMost(1));
}

// Sockets keep their buffers.
FIGURE(app, idleClientsAfterALargeMessage)
{
    constexpr int ReceiverCount = 500;
    // Each random byte becomes two hex digits, so 250,000 bytes make a text of 500,000 characters.
    constexpr int TextSize = 500'000;
    const Company company(ReceiverCount, ReceiverCount);
    ServerProgram server = startServer(company);
    Crowd crowd(server.port(), ReceiverCount);
    logIn(crowd);
    catchUp(crowd);

    const CreateTextMessageRequest request(1, Company::CommonRoomId, /*parentTextMessageId=*/0,
                                           TextMessageType::Regular, TextMarkupType::TextPlain,
                                           RandomUtil::randomByteArray(TextSize / 2).toHex(),
                                           TextMessageProperties().toByteArray());
    // Taken after the login and catching up, whose memory must not count as growth.
    const qint64 bytesBefore = server.residentBytes();
    // Only client 0 writes. The others are not done with the answer to their ping, but wait for
    // the event like the author himself, so all 500 have received the text when this returns.
    crowd.run(
        [&](Crowd::Client& client) { client.index() == 0 ? client.send(request) : sendPing(client); },
        [](Crowd::Client&, const Crowd::Arrival& arrival) { return arrival.is<TextMessageCreatedEvent>(); });
    report("growth for each of 500 receivers, beside the message's size",
           double(server.residentBytes() - bytesBefore) / ReceiverCount / 1024, TextSize / 1024.0, "KiB",
           atMost(0.3));
}

FIGURE(app, restart)
{
    // The two differ only in their old messages, and both are filled before a clock starts.
    const Company empty(ReturningClientCount, ReturningClientCount);
    const Company company(ReturningClientCount, ReturningClientCount, OldMessageCount);
    // The server is a temporary inside the lambda, so its end is timed along with its start, here
    // and below.
    const double emptySeconds = secondsOf([&] { startServer(empty).port(); });
    report("a start on 500,000 messages, beside one on none",
           {secondsOf([&] { startServer(company).port(); }), emptySeconds});

    // A fresh server, so nothing the timed ones had loaded can help it. Logging in comes before
    // the timed run.
    ServerProgram server = startServer(company);
    Crowd crowd(server.port(), ReturningClientCount);
    logIn(crowd);
    const double seconds = crowd.run(
        [](Crowd::Client& client) { client.send(TextMessageSummaryChecksumsRequest(1, MessagesPerPage)); },
        [](Crowd::Client&, const Crowd::Arrival& arrival) {
            return arrival.is<TextMessageSummaryChecksumsResponse>();
        });
    // The scan starts after all clients have their answers, so the two do not slow each other
    // down.
    report("the first checksums of all rooms, beside a scan of the table",
           {seconds, secondsOf([&] { readIdsAndTimes(company); })});
}
