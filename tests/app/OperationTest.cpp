// The real program as its administrator runs it from his client, until it crashes or has nothing to do.
#include "client_server_protocol/messages/Attachments.h"
#include "client_server_protocol/messages/Diagnostics.h"
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/Presence.h"
#include "client_server_protocol/messages/Rooms.h"
#include "client_server_protocol/messages/ServerOptions.h"
#include "client_server_protocol/messages/Synchronisation.h"
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "client_server_protocol/messages/Users.h"
#include "support/Sanitizers.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/client/Transfers.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"

#include <QDir>
#include <QTcpServer>

#include <csignal>

using namespace client_server_protocol;
using namespace testing;

namespace {

// Keeps one storage folder for a whole test while servers come and go on it, so a second launch
// finds what the first one stored. The order of the fields matters: the certificate is written
// into the folder of data, and at the end the client and the program go before the folder does.
struct Operation : Test
{
    // Calling it again replaces the running server by a new one on the same folder. The arguments
    // then ask once more for an administrator who already exists; the command fails, the server
    // starts all the same, and the login works because the password is the same.
    void launch(const QStringList& arguments = {})
    {
        program.emplace(data.folder(), sslArgs,
                        QStringList{"--create-admin", "--username", "root", "--password", "secret"}
                            + arguments);
        // The port is known only once the program is there, and it may differ from run to run, so
        // each launch needs a new client.
        admin.emplace(program->port());
        logIn(*admin, "root", "secret");
    }
    // ASSERT_EQ leaves only this function when it fails, so the calling test goes on with a client
    // that is not logged in.
    static void logIn(TestClient& client, const QString& userName, const QString& password)
    {
        client.handshake();
        ASSERT_EQ(client.ask<LoginRequest>(userName, password, ClientType::Windows, "", false).status(),
                  LoginResponseStatus::Success);
    }

    TemporaryDatabase data;
    const SslArgs sslArgs = writeTestCertificate(data.folder());
    std::optional<ServerProgram> program;
    std::optional<TestClient> admin;
};

} // namespace

TEST_F(Operation, aDeletedUserStaysDeletedAndASettingStaysSetAfterAKill)
{
    launch();
    const qint64 annId =
        admin->ask<CreateUserRequest>("ann", "hers", UserProperties()).createdUser().m_userId;
    // The event has to hold ann's status as its one entry. An event that names another user as
    // well does not match.
    const auto waitUntilAnnIs = [&](PresenceStatus status) {
        admin->waitFor<PresenceStatusChangedEvent>([&](const auto& event) {
            return event.presenceStatuses() == PresenceStatuses{{annId, status}};
        });
    };
    // Gives ann a live connection and a presence, so that her deletion has something to close and
    // to announce.
    TestClient phone(program->port());
    phone.handshake();
    phone.ask<LoginRequest>("ann", "hers", ClientType::Android, "token", false);
    waitUntilAnnIs(PresenceStatus::Available);

    // The answer marks only the beginning of the deletion. The closed connection, the offline
    // event and ann's absence from the search follow in their own time, so each is waited for. The
    // last wait must end before the next launch kills the server, or the second run would find a
    // deletion that was cut short.
    admin->ask<SetUserStatusRequest>(annId, UserStatus::DeletionInProgress);
    EXPECT_TRUE(phone.waitUntilClosed());
    waitUntilAnnIs(PresenceStatus::Offline);
    ASSERT_TRUE(waitUntil([&] { return admin->ask<SearchUserRequest>("ann").foundUsers().isEmpty(); }));
    // The kill comes right after the answer, which leaves the server no orderly end in which to
    // save the setting.
    admin->ask<SetWebClientOptionsRequest>(WebClientOptions::of(true, false));

    launch();
    EXPECT_THAT(admin->ask<SearchUserRequest>("ann").foundUsers(), IsEmpty());
    EXPECT_EQ(admin->ask<WebClientOptionsRequest>().webClientOptions(), WebClientOptions::of(true, false));
    const ServerHealthResponse health = admin->ask<ServerHealthRequest>();
    // The one session is the administrator's new login. Neither his session of the first run nor
    // that of ann's phone may be counted.
    EXPECT_EQ(health.numberOfUserSessions(), 1);
    EXPECT_TRUE(program->waitForOutput("Version: " + health.tarnelServerVersion()));
    // With an empty version, the check before would look for "Version: " alone and pass on
    // whatever follows it.
    EXPECT_NE(health.tarnelServerVersion(), "");
}

// Ann asks, bob answers with a file, and ann replies in the same thread with a file of her own.
// Deleting her takes away the first message of the thread, yet bob's answer and his file must
// still be found by each way of asking.
TEST_F(Operation, whatOthersAnsweredADeletedUserStaysWithItsFiles)
{
    launch();
    const qint64 roomId = admin->ask<CreatePublicRoomRequest>("Project").createdRoomId();
    // The name serves as the password too, which the logins below rely on.
    const auto addMember = [&](const QString& name) {
        const qint64 userId =
            admin->ask<CreateUserRequest>(name, name, UserProperties()).createdUser().m_userId;
        admin->ask<AddUserToPublicRoomRequest>(userId, roomId);
        return userId;
    };
    // A parentId of 0 begins a thread, and the id of a message makes the new one a reply to it.
    const auto post = [&](TestClient& client, const QString& text, qint64 parentId) {
        return client
            .ask<CreateTextMessageRequest>(roomId, parentId, TextMessageType::Regular,
                                           TextMarkupType::TextPlain, text, QByteArray())
            .createdTextMessageId();
    };
    const qint64 annId = addMember("ann");
    addMember("bob");
    TestClient ann(program->port());
    logIn(ann, "ann", "ann");
    TestClient bob(program->port());
    logIn(bob, "bob", "bob");
    const qint64 questionId = post(ann, "How does it work?", 0);
    const qint64 answerId = post(bob, "Like this", questionId);
    const qint64 fileId = upload(bob, answerId, "a drawing");
    // This file hangs on ann's own reply, so it must vanish with her and leave bob's as the only
    // attachment.
    upload(ann, post(ann, "Thanks", questionId), "a smile");

    admin->ask<SetUserStatusRequest>(annId, UserStatus::DeletionInProgress);
    ASSERT_TRUE(waitUntil([&] { return admin->ask<SearchUserRequest>("ann").foundUsers().isEmpty(); }));

    // Runs twice: first against the server that did the deletion, then against a new one that
    // knows only what was stored. It refers to the fixture's admin, so the second call uses the
    // client that launch has made in between.
    const auto expectTheAnswerAlone = [&] {
        const FlatSet<qint64> ids{answerId};
        const EntityIdRange anyId = EntityIdRange::of(0, std::numeric_limits<qint64>::max());
        const auto times = admin->ask<TextMessageIdToLastModifiedRequest>(roomId, anyId);
        EXPECT_EQ(times.textMessageIdToLastModifiedMap().entityIds(), ids);
        EXPECT_EQ(admin->ask<TextMessagesRequest>(ids).textMessages().size(), 1);
        const auto latest = admin->ask<LatestTextMessagesInRoomRequest>(roomId, 0, -1);
        EXPECT_EQ(latest.textMessages().textMessageIds(), ids);
        EXPECT_EQ(latest.attachments().attachmentIds(), FlatSet<qint64>{fileId});
        const auto bundle = admin->ask<TextMessageBundleRequest>(MinTextMessageIds{{roomId, 0}});
        EXPECT_EQ(bundle.textMessages().textMessageIds(), ids);
        // The thread is asked for by the id of the question, which is gone by now. The answer must
        // still be found under it.
        const auto thread =
            admin->ask<TextMessagesInRoomRequest>(roomId, questionId, 0, -1, MessageFetchDirection::Next);
        EXPECT_EQ(thread.textMessages().textMessageIds(), ids);
        EXPECT_EQ(download(*admin, fileId), "a drawing");
    };
    expectTheAnswerAlone();
    launch();
    expectTheAnswerAlone();
}

TEST_F(Operation, aSimulatedCrashLeavesAReportThatTheAdministratorFetchesAndDeletes)
{
    // Lies in the folder of data, which outlives the single runs, so the crashed server's files
    // can wait here for the next one.
    const QString kept = data.folder() + "/application-data";
    for (const qint8 thread :
         {SimulateServerCrashRequest::CurrentThread, SimulateServerCrashRequest::NewThread}) {
        launch();
        // This value makes nothing crash: the server answers it without an error and lives on to
        // get the real request.
        EXPECT_FALSE(admin->ask<SimulateServerCrashRequest>(qint8(2)).error().hasError());
        // Sent without waiting for an answer, since the server dies of it. The leading 1 is an
        // argument that ask would otherwise supply itself.
        admin->send(SimulateServerCrashRequest(1, thread));
        ASSERT_EQ(program->waitForExit(), -SIGABRT);

        // Each run has application data of its own: the next one inherits these.
        ASSERT_TRUE(QDir().rename(program->pathOf("application-data"), kept));
        // The new server makes application data of its own while it starts. That folder has to go
        // before the rename, which does not replace a directory with files in it. The exchange
        // happens under the running server, so it must look for reports when it is asked.
        launch();
        QDir(program->pathOf("application-data")).removeRecursively();
        ASSERT_TRUE(QDir().rename(kept, program->pathOf("application-data")));

        const QStringList reports = admin->ask<ServerCrashReportsRequest>(10).crashReports();
        ASSERT_THAT(reports, SizeIs(1));
        // Both kinds of crash are expected to show this function, the one in a new thread too.
        EXPECT_THAT(reports[0].toStdString(),
                    AllOf(StartsWith("File: /"), HasSubstr("simulateCrashInCurrentThread")));
        // Also clears the way for the second pass, which again expects exactly one report.
        admin->ask<DeleteServerCrashReportsRequest>();
        EXPECT_THAT(admin->ask<ServerCrashReportsRequest>(10).crashReports(), IsEmpty());
    }
}

TEST_F(Operation, inTheCloudAnIdleServerEndsAndHasLostNothing)
{
    // Gives the server an address that accepts connections. The test never reads from them or
    // answers.
    QTcpServer controlServer;
    ASSERT_TRUE(controlServer.listen(QHostAddress::LocalHost));
    launch({"--cloud", "--control-server", QString("127.0.0.1:%1").arg(controlServer.serverPort()),
            "--idle-timeout-in-sec", "4"});
    TestClient(program->port()).handshake(); // comes and goes unnoticed
    EXPECT_FALSE(admin->ask<CreateUserRequest>("last", "secret", UserProperties()).error().hasError());
    // The timer was set once, at the start. The short visit has not set it again, because the
    // administrator was connected all the time.
    EXPECT_EQ(program->output().count("Idle timeout is set to 4 seconds."), 1);

    // The last connection ends here, which sets the timer for the second time. Nobody comes within
    // the 4 seconds, so the server quits.
    admin->close();

    EXPECT_EQ(program->waitForExit(), 0);
    // The administrator's arrival is the one cancellation. Had the visitor counted too, there
    // would be more of them.
    EXPECT_EQ(program->output().count("Idle timeout canceled by incoming connection."), 1);
    EXPECT_EQ(program->output().count("Idle timeout is set to 4 seconds."), 2);
    EXPECT_THAT(program->output().toStdString(), HasSubstr("Quit by idle timeout"));
    EXPECT_THAT(data.query("SELECT USER_NAME FROM USER"), UnorderedElementsAre("root", "last"));
}

// From before there was a limit on them. Read whole, each took 180 MB, at every start and for every reader.
TEST_F(Operation, aDatabaseWithFileNamesOfSixtyMillionCharactersIsServedInLittleMemory)
{
    // Held whole at 180 MB each, five names would come to 900 MB, about 858 MiB and far above the
    // 400 allowed at the end.
    constexpr int FileCount = 5;
    constexpr qint64 MiB = 1024 * 1024;
    launch();
    const qint64 roomId = admin->ask<CreatePublicRoomRequest>("Archive").createdRoomId();
    const CreateTextMessageRequest message(1, roomId, 0, TextMessageType::Regular, TextMarkupType::TextPlain,
                                           "Files", "");
    const qint64 messageId = admin->ask(message).createdTextMessageId();
    for (int i = 0; i < FileCount; ++i)
        admin->ask<CreateAttachmentRequest>(roomId, messageId, QString("%1.txt").arg(i), 1);
    // Ends the server first, so that the table is not changed behind the back of a running one.
    program.reset();
    // hex writes two digits for each of the 30,000,000 zero bytes, which makes a name of
    // 60,000,000 times '0'. As text in the database that is 60 MB, as a QString with two bytes a
    // character 120 MB. Without a WHERE, all five rows get it.
    data.query("UPDATE ATTACHMENT SET FILE_NAME = hex(zeroblob(30000000)), ATTACHMENT_STATE = "
               + QString::number(AttachmentState::UploadFromClientToServerInProgress));

    launch();
    const auto history = admin->ask<LatestTextMessagesInRoomRequest>(roomId, 0, 10);
    EXPECT_EQ(history.textMessages().size(), 1);
    EXPECT_EQ(history.attachments().size(), FileCount);
    // Only the first 1000 characters of each name may reach the client.
    for (const Attachment& attachment : history.attachments())
        EXPECT_EQ(attachment.m_fileName, QString(1000, '0'));
    // The address sanitizer holds on to what has been freed.
    EXPECT_LT(program->peakResidentBytes() / MiB, IsSanitized ? 1200 : 400);
}
