// How many messages the real server takes, and how soon a large room has one.
#include "Figure.h"
#include "app/Stage.h"
#include "storage/sqlite/SQLiteDatabase.h"
#include "storage/sqlite/SQLiteStatement.h"
#include "support/client/TestClient.h"
#include "support/storage/Entities.h"

#include <QFile>
#include <QtEndian>

using namespace client_server_protocol;

namespace {

constexpr int TalkerCount = 50;
constexpr int MessageCount = 20'000;

constexpr int LargeRoomSize = 1'000;
constexpr int AnnouncementCount = 101;

// Each client sends its next message when it has the answer to the last. Gives messages per second.
template<class Answer>
double talk(Crowd& crowd, int talkerCount = TalkerCount)
{
    // Built beforehand, so that encoding the messages does not count as time of the server. Client
    // i writes to its own private room.
    std::vector<QByteArray> frames;
    for (int i = 0; i < talkerCount; ++i)
        frames.push_back(TestClient::frameOf(typicalMessageTo(Company::privateRoomIdOf(i))));
    // One counter for each client. The threads of the crowd touch different elements, so no lock
    // is needed.
    std::vector<int> answerCounts(talkerCount);

    const auto send = [&](Crowd::Client& client) { client.sendFrame(frames[client.index()]); };
    return MessageCount / crowd.run(send, [&](Crowd::Client& client, const Crowd::Arrival& arrival) {
        // Events about messages, the client's own or its partner's, may come in between. They must
        // not trigger the next message, or more than one would be under way.
        if (!arrival.is<Answer>())
            return false;
        // With 50 clients each sends 20,000 / 50 = 400 messages, with 500 clients 40. The number
        // of clients has to divide MessageCount without remainder, since the rate is computed from
        // the full 20,000.
        if (++answerCounts[client.index()] == MessageCount / talkerCount)
            return true;
        send(client);
        return false;
    });
}

// SQLite counts them in the file's header.
qint64 commitCountOf(const Company& company)
{
    // The counter takes four bytes in big-endian order, whatever the machine. Its absolute value
    // says little, so the caller subtracts two readings.
    constexpr int ChangeCounterOffset = 24;
    QFile file(company.path());
    if (!file.open(QFile::ReadOnly) || !file.seek(ChangeCounterOffset))
        qFatal("Cannot read the database.");
    return qFromBigEndian<quint32>(file.read(sizeof(quint32)).constData());
}

// Copies the messages into a database like the one that the server started with, in so many commits and with
// the server's settings. Gives rows per second.
double commitBarely(const Company& source, qint64 commitCount)
{
    SQLiteDatabase written(source.path());
    SQLiteStatement row("SELECT * FROM TEXT_MESSAGE", &written);

    // Has the same users and rooms as the company of the measured server. The rows refer to them,
    // and with foreign keys switched on they would be refused otherwise.
    const Company target(TalkerCount, /*commonRoomSize=*/1);
    SQLiteDatabase database(target.path());
    database.exec("PRAGMA foreign_keys = ON");
    // Values are bound by position, so the ten placeholders have to match the columns of the table
    // in number and order.
    SQLiteStatement insert("INSERT INTO TEXT_MESSAGE VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)", &database);

    qint64 rowCount = 0;
    // Writes rows until so many are stored in total. The count lives outside, so each commit goes
    // on where the last one ended.
    const auto commitUpTo = [&](qint64 end) {
        database.exec("BEGIN");
        for (; rowCount < end; ++rowCount) {
            // Running out of rows means that fewer messages were stored than the clients got
            // answers for, and a rate from that would mean nothing.
            if (!row.nextRow())
                qFatal("The server has not stored all messages.");
            // SQLite counts the columns of a result from 0 but parameters from 1.
            for (int column = 0; column < row.columnCount(); ++column)
                insert.bindColumnOf(column + 1, row, column);
            insert.exec();
            insert.reset();
        }
        database.exec("COMMIT");
    };
    return MessageCount / secondsOf([&] {
               // Multiplying before dividing spreads the remainder and makes the last commit end
               // at exactly 20,000. Three commits would end at 6,666, 13,333 and 20,000. There has
               // to be at least one commit.
               for (qint64 commit = 1; commit <= commitCount; ++commit)
                   commitUpTo(MessageCount * commit / commitCount);
           });
}

// The first client sends the frame, again and again. Gives the median time until all have the event.
double announce(Crowd& crowd, const QByteArray& frame)
{
    std::vector<double> seconds;
    for (int i = 0; i < AnnouncementCount; ++i) {
        // A round is over when every client, the sender included, has the event, so two
        // announcements never overlap.
        seconds.push_back(crowd.run(
            [&](Crowd::Client& client) {
                if (client.index() == 0)
                    client.sendFrame(frame);
            },
            [](Crowd::Client&, const Crowd::Arrival& arrival) {
                return arrival.is<TextMessageCreatedEvent>();
            }));
    }
    std::sort(seconds.begin(), seconds.end());
    // With 101 rounds this is element 50, which has 50 values on either side. A few slow rounds do
    // not move it.
    return seconds[seconds.size() / 2];
}

} // namespace

FIGURE(app, privateMessages)
{
    ServerProgram bareServer = startBareServer();
    Crowd echoed(bareServer.port(), TalkerCount);
    exchangeLoginFrames(echoed);
    const CpuMeter bareMeter(bareServer);
    // The bare server sends back the very frame it got, so the request itself is what the client
    // waits for as its answer.
    const double echoRate = talk<CreateTextMessageRequest>(echoed);
    const double echoSeconds = bareMeter.seconds();

    const Company company(TalkerCount, /*commonRoomSize=*/1);
    ServerProgram server = startServer(company);
    Crowd crowd(server.port(), TalkerCount);
    logIn(crowd);
    // Read after the login, so that commits made for it are not taken for commits of messages.
    const qint64 commitsBefore = commitCountOf(company);
    const CpuMeter meter(server);
    const double rate = talk<CreateTextMessageResponse>(crowd);
    // The last answer ends the talk while events to the other member may still be on their way.
    // The server's work for them belongs to the messages, so it is awaited before the meter is
    // read.
    catchUp(crowd);
    const Times cpu{meter.seconds() / MessageCount, echoSeconds / MessageCount};
    // The second value is the whole processor time of a message, not the echo's, which turns the
    // ratio into a share.
    const Times mainThread{meter.mainThreadSeconds() / MessageCount, cpu.seconds};
    const qint64 commitCount = commitCountOf(company) - commitsBefore;
    const double commitRate = commitBarely(company, commitCount);

    report("50 clients in 25 rooms, beside a bare TLS echo", rate, echoRate, "/s");
    report(QString("beside bare SQLite, %1 rows to a commit").arg(MessageCount / commitCount), rate,
           commitRate, "/s");
    // The server has to do both, carry the frames and commit the rows, so the slower of the two is
    // the pace to measure it by.
    report("beside the slower of the two", rate, std::min(echoRate, commitRate), "/s", atLeast(0.5));
    report("processor time for a message (3 frames out), beside an echo's", cpu);
    report("the main thread's share of that", mainThread);
}

FIGURE(app, answersAfterTheCommit)
{
    for (const int count : {TalkerCount, 10 * TalkerCount}) {
        const Company bareCompany(count, /*commonRoomSize=*/1);
        // With a database of its own the bare server commits too, so this comparison includes the
        // wait for the disk.
        ServerProgram bareServer = startBareServer(BARE_SERVER, {"--database", bareCompany.path()});
        Crowd bareCrowd(bareServer.port(), count);
        exchangeLoginFrames(bareCrowd);

        const Company company(count, /*commonRoomSize=*/1);
        ServerProgram server = startServer(company);
        Crowd crowd(server.port(), count);
        logIn(crowd);

        // In turns, and the best round of each counts: a disk has its moods.
        double rate = 0, bareRate = 0;
        for (int round = 0; round < 3; ++round) {
            bareRate = std::max(bareRate, talk<CreateTextMessageRequest>(bareCrowd, count));
            rate = std::max(rate, talk<CreateTextMessageResponse>(crowd, count));
            // Lets late events arrive now, so that they do not burden the next round of either
            // server.
            catchUp(crowd);
        }
        // Only the round with 50 clients has a limit. The figure for 500 is reported without one.
        report(QString("%1 clients, beside a bare TLS server that commits in groups").arg(count), rate,
               bareRate, "/s", count == TalkerCount ? std::optional(atLeast(0.7)) : std::nullopt);
    }
}

FIGURE(app, largeRoom)
{
    const CreateTextMessageRequest request = typicalMessageTo(Company::CommonRoomId);
    // Carries the same text as the request. The bare server makes no event from a request, so it
    // is handed the finished one to pass on to everybody.
    const TextMessageCreatedEvent event(makeMessage(1, 1, Company::CommonRoomId, request.text()));

    ServerProgram bareServer = startBareServer();
    Crowd bareCrowd(bareServer.port(), LargeRoomSize);
    exchangeLoginFrames(bareCrowd);
    const CpuMeter bareMeter(bareServer);
    const double bareSeconds = announce(bareCrowd, TestClient::frameOf(event));
    // The meter runs over all announcements, so its value is divided by 101 to give the cost of
    // one.
    const double bareCpuSeconds = bareMeter.seconds() / AnnouncementCount;

    const Company company(LargeRoomSize, LargeRoomSize);
    ServerProgram server = startServer(company);
    Crowd crowd(server.port(), LargeRoomSize);
    logIn(crowd);
    catchUp(crowd);
    const CpuMeter meter(server);
    const double seconds = announce(crowd, TestClient::frameOf(request));

    report("until the last of 1,000 has it, beside a bare TLS server", {seconds, bareSeconds});
    report("the main thread's share of that time, its commit included",
           {meter.mainThreadSeconds() / AnnouncementCount, seconds});
    report("processor time of all threads, beside the bare server's",
           {meter.seconds() / AnnouncementCount, bareCpuSeconds});
}
