// Five thousand users share a room, and a thousand of them are online and do the same thing at once.
#include "Figure.h"
#include "app/Bystander.h"
#include "app/Stage.h"
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "common/Sha1.h"
#include "support/storage/Entities.h"

#include <QThread>

using namespace client_server_protocol;

namespace {

constexpr int MemberCount = 5'000;
constexpr int OnlineCount = 1'000;

constexpr double MB = 1e6;
constexpr double MiB = 1 << 20;

// The first client asks, and all others stay idle.
template<class Answer>
void askAlone(Crowd& crowd, const NetworkMessage& request)
{
    crowd.run([&](Crowd::Client& client) { client.index() == 0 ? client.send(request) : sendPing(client); },
              [](Crowd::Client& client, const Crowd::Arrival& arrival) {
                  // An idle client is done with whatever comes first, be it the answer to its ping
                  // or an event. The first client passes over everything until an Answer comes.
                  return client.index() != 0 || arrival.is<Answer>();
              });
}

// Until every client has seen every mark. Those of one thread take turns, with a pause before each.
void reportMarking(const QString& title, int pauseMicroseconds)
{
    const Company company(MemberCount, MemberCount);
    ServerProgram server = startServer(company);
    Crowd crowd(server.port(), OnlineCount);
    logIn(crowd);
    // The marks below name message 1, so a message has to exist before the measurement begins.
    askAlone<CreateTextMessageResponse>(crowd, typicalMessageTo(Company::CommonRoomId));
    catchUp(crowd);

    Bystander bystander(server.port());
    const qint64 bytesBefore = server.residentBytes();
    // Atomic, because the clients are spread over several threads and all of them add to it.
    std::atomic<qint64> sentBytes = 0;
    const auto mark = [&](Crowd::Client& client) {
        // The pause blocks the whole thread, so the marks of its clients come one after another.
        // With 20,000 microseconds, a thread that has 250 clients needs 250 * 20 ms = 5 s for
        // them.
        QThread::usleep(pauseMicroseconds);
        client.send(SetTextMessagesReadTimestampsRequest(1, {1}, {}));
    };
    crowd.run(mark, [&](Crowd::Client&, const Crowd::Arrival& arrival) {
        // Counted before the type is looked at, so that other frames that arrive during the run
        // are in the sum too, each with its header.
        sentBytes += DataFrame::HeaderSize + arrival.m_frame.data().size();
        if (!arrival.is<TextMessageChangedEvent>())
            return false;
        const TextMessage message = arrival.as<TextMessageChangedEvent>().textMessage();
        // The event brings the message with the marks it has so far, so a client need not get an
        // event for each single mark. One event with 1,000 entries ends its wait.
        return message.m_properties.m_textMessageReadTimestamps.size() == OnlineCount;
    });

    bystander.reportLongestPing("ping while " + title);
    report("sent for that, beside the limit", double(sentBytes) / MB, 200, "MB", atMost(1));
    report("growth of memory, beside the limit", double(server.peakResidentBytes() - bytesBefore) / MiB, 200,
           "MiB", atMost(1));
}

void askForCharts(Crowd& crowd, const QByteArray& checksum)
{
    crowd.run([&](Crowd::Client& client) { client.send(UsersToRoomsChartRequest(1, checksum)); },
              [](Crowd::Client&, const Crowd::Arrival& arrival) {
                  return arrival.is<UsersToRoomsChartResponse>();
              });
}

// What no answer can be made without: the protocol fixes the checksum and the compression.
double secondsToHashAndCompressChart()
{
    // Rebuilds a chart of the same size in this process, with 5,000 users who are all in the
    // common room, so that its cost can be measured apart from the server.
    EntityIdToLastModifiedMap users;
    UserToRoomRelationSet members;
    for (qint64 userId = 1; userId <= MemberCount; ++userId) {
        users.insert(userId, makeUser(userId, QString()).m_lastModifiedUtcMillis);
        members.insert(makeMembership(userId, Company::CommonRoomId));
    }
    const QByteArray bytes =
        UsersToRoomsChart::of(1, users, EntityIdToLastModifiedMap(), members).toByteArray();
    // The two times are no comparison here. Hashing and compressing are both needed for a chart,
    // so the function gives their sum.
    const Times times = timeBoth([&] { keep(Sha1::hash(bytes)); }, [&] { keep(qCompress(bytes)); });
    return times.seconds + times.baselineSeconds;
}

} // namespace

FIGURE(app, readMarksInALargeRoom)
{
    reportMarking("1,000 of 5,000 members mark a message as read", 0);
    reportMarking("they do so within five seconds", 20'000);
}

FIGURE(app, chartsOfALargeRoom)
{
    // One user more than the room has members: user 5,001 is left outside, so that the request
    // below can add him and thereby change the chart.
    const Company company(MemberCount + 1, MemberCount);
    company.makeModerator(1, Company::CommonRoomId);
    ServerProgram server = startServer(company);
    Crowd crowd(server.port(), OnlineCount);
    logIn(crowd);
    askAlone<AddUserToPublicRoomResponse>(
        crowd, AddUserToPublicRoomRequest(1, MemberCount + 1, Company::CommonRoomId));
    catchUp(crowd);

    Bystander bystander(server.port());
    const CpuMeter meter(server);
    const qint64 bytesBefore = server.residentBytes();
    // The hash of some other text matches no chart, so every client asks like one whose copy is
    // out of date.
    askForCharts(crowd, Sha1::hash("an earlier chart"));

    bystander.reportLongestPing("ping while 1,000 of 5,000 members ask for their changed charts");
    // Read once and before the local hashing, since two reports use the same value.
    const double seconds = meter.seconds();
    // The reference is the cost of one chart times 1,000, as if each answer were hashed and
    // compressed anew. A server that shares this work among the clients can stay below it.
    report("processor time, beside hashing and compressing them",
           {seconds, OnlineCount * secondsToHashAndCompressChart()});
    report("the main thread's share of that", {meter.mainThreadSeconds(), seconds});
    // Compares the peak, not the size at the end, so memory that was given back in the meantime
    // still counts.
    report("growth of memory, beside what it was", double(server.peakResidentBytes() - bytesBefore) / MiB,
           double(bytesBefore) / MiB, "MiB");
}
