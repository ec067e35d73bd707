// The real program, as an administrator starts it and as clients find it.
#include "client_server_protocol/messages/Rooms.h"
#include "common/files/FileUtil.h"
#include "model/settings/WebApiAccessTokens.h"
#include "support/Sanitizers.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/http/HttpTestClient.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"
#include "support/storage/Entities.h"
#include "support/storage/V8Database.h"

#include <QDir>
#include <QTcpServer>
#include <QThread>

using namespace client_server_protocol;
using namespace testing;

namespace {

// Makes, for example, --create-admin --username root --password secret, which a launch adds to its
// own arguments.
QStringList command(const char* name, const char* userName, const char* password)
{
    return {name, "--username", userName, "--password", password};
}

// Lets a test start the server several times on one folder, each time with another command, and
// look at it through clients, its output and the database file. The certificate lies in the folder
// of data, so data has to be declared first.
struct RunningServer : Test
{
    // Kills the one before.
    void launch(const QStringList& arguments = {}, quint16 port = 0)
    {
        program.emplace(data.folder(), sslArgs, arguments, port);
    }

    quint16 port() { return program->port(); }

    // The client lives only for this call, so the connection is gone when the answer is returned.
    // A test that needs a lasting connection makes its own client.
    LoginResponse logIn(const char* userName, const char* password, ClientType type = ClientType::Windows)
    {
        TestClient client(port());
        client.handshake();
        return client.ask<LoginRequest>(userName, password, type, "token", false);
    }

    // Holds what has been printed so far, the whole standard output before the errors, so the
    // order of lines across the two means nothing.
    std::string log() { return (program->output() + program->errorOutput()).toStdString(); }

    TemporaryDatabase data;
    const SslArgs sslArgs = writeTestCertificate(data.folder());
    std::optional<ServerProgram> program;
};

} // namespace

TEST_F(RunningServer, createsAnAdministratorAndChangesHisPassword)
{
    launch(command("--create-admin", "root", "first-secret"));
    EXPECT_EQ(logIn("root", "first-secret").status(), LoginResponseStatus::Success);
    // Both passwords end in "-secret" and no user name does, so this one piece shows whether a
    // password was logged.
    EXPECT_THAT(log(),
                AllOf(HasSubstr(R"("Admin account created. Username: root")"), Not(HasSubstr("-secret"))));
    // Qt keeps the rights of the group in 0x70 and those of the others in 0x07.
    EXPECT_EQ(QFile::permissions(data.path()) & 0x77, 0); // nothing for the group and others

    launch(command("--change-password", "root", "second-secret"));
    EXPECT_EQ(logIn("root", "first-secret").status(), LoginResponseStatus::InvalidPasswordError);
    EXPECT_EQ(logIn("root", "second-secret").status(), LoginResponseStatus::Success);
    EXPECT_THAT(log(), HasSubstr(R"("Successfully updated password of user: root")"));

    // The server must be gone before the test opens the database itself.
    program.reset();
    const User root = data.open()->userDao()->findUserByUserName("root");
    EXPECT_TRUE(root.m_isAdmin);
    EXPECT_EQ(root.m_properties.m_nickname, "Administrator root");
    // The account was made in the first run and its password changed in the second, so the two
    // times must differ.
    EXPECT_GT(root.m_lastModifiedUtcMillis, root.m_createdUtcMillis);
}

TEST_F(RunningServer, startsWithItsAccountsUnchangedWhenACommandFails)
{
    // The password is the name again, as the logins below show.
    addUser(data.open().get(), "ann");
    // The third case is wrong in two ways, an unknown user and a password with a space. The
    // complaint is about the password, so that is checked before the user is looked up.
    const std::pair<QStringList, const char*> cases[] = {
        {command("--create-admin", "ann", "x"),
         R"(Failed to create user with admin rights. The "ann" username is already taken)"},
        {command("--create-admin", "root", "a b"),
         "Failed to create user with admin rights. Use Latin letters"},
        {command("--change-password", "nobody", "a b"), "Failed to update user password. Use Latin letters"},
        {command("--change-password", "nobody", "x"), "User with username: nobody not found."},
    };
    for (const auto& [arguments, warning] : cases) {
        launch(arguments);
        EXPECT_EQ(logIn("ann", "ann").status(), LoginResponseStatus::Success);
        // Looked for after the login: a server that answers clients has already dealt with its
        // command, so the warning must be there.
        EXPECT_THAT(log(), HasSubstr(warning));
        EXPECT_THAT(data.query("SELECT USER_NAME FROM USER"), ElementsAre("ann"));
    }
}

TEST_F(RunningServer, endsOnABusyPortButKeepsTheNewAccount)
{
    QTcpServer other;
    ASSERT_TRUE(other.listen(QHostAddress::LocalHost));
    // The command is carried out before the server tries to listen. It therefore ends with an
    // error although the account is already stored, and the next launch needs no command to let
    // root in.
    launch(command("--create-admin", "root", "secret"), other.serverPort());
    EXPECT_EQ(program->waitForExit(), 255);

    launch();
    EXPECT_EQ(logIn("root", "secret").status(), LoginResponseStatus::Success);
}

TEST_F(RunningServer, failsOnADamagedDatabaseOfEitherGeneration)
{
    for (const char* name : {"/tarnel_server_database_v8.db", "/tarnel_server_database_v9.db"}) {
        // An SQLite file begins with a fixed text, so a page full of 'x' is refused. An empty file
        // would not do here, since SQLite takes it for a new database.
        ASSERT_TRUE(FileUtil::writeAll(data.folder() + name, QByteArray(4096, 'x')));
        launch();
        EXPECT_EQ(program->waitForExit(), 1) << name;
        EXPECT_THAT(log(), HasSubstr("not a database"));
    }
}

TEST_F(RunningServer, convertsAnOldDatabaseFirst)
{
    writeV8Database(data.folder() + "/tarnel_server_database_v8.db");
    // Ann exists only in the old database. The command can find her only if the conversion comes
    // before it within the same start.
    launch(command("--change-password", "ann", "secret"));
    EXPECT_EQ(logIn("ann", "secret").userId(), 1);
}

TEST_F(RunningServer, remembersAPhoneAfterBeingKilled)
{
    launch(command("--create-admin", "root", "secret"));
    // The session of a phone is stored, and its id alone must be enough to come back after a
    // restart.
    const QByteArray userSessionId = logIn("root", "secret", ClientType::iOS).userSessionId();

    // Two more runs follow on the same database. The second sets the password that root already
    // has, which must not end the session.
    for (const QStringList& arguments : {QStringList(), command("--change-password", "root", "secret")}) {
        launch(arguments);
        EXPECT_EQ(TestClient(port()).ask<InitConnectionRequest>(userSessionId).status(),
                  InitConnectionStatus::StatusIsLoggedIn);
    }

    // A password that really differs ends the session, so the phone has to log in again.
    launch(command("--change-password", "root", "second-secret"));
    EXPECT_EQ(TestClient(port()).ask<InitConnectionRequest>(userSessionId).status(),
              InitConnectionStatus::StatusLoginRequired);
}

TEST_F(RunningServer, forgetsTheTokenOfWhomItGivesAPassword)
{
    launch(command("--create-admin", "root", "secret"));
    TestClient thief(port());
    thief.handshake();
    const qint64 userId =
        thief.ask<LoginRequest>("root", "secret", ClientType(ClientType::Windows), "token", false).userId();
    // The token has no end of its own, so a 401 further down can come only from the change of the
    // password.
    const QByteArray token =
        thief.ask<RenewWebApiAccessTokenRequest>(userId, WebApiAccessToken::NeverExpires).webApiAccessToken();
    // Makes a new client for each question, because each launch may bring another port.
    const auto status = [&] {
        HttpTestClient client(port());
        client.setHeader("Authorization", "Bearer " + token.toHex());
        return client.get("/api/v1/rooms").m_status;
    };
    launch();
    EXPECT_EQ(status(), 200);
    launch(command("--change-password", "root", "secret")); // which it is
    EXPECT_EQ(status(), 200);

    launch(command("--change-password", "root", "second-secret"));
    EXPECT_EQ(status(), 401);
    // Starts once more without a command, to see that the token is gone from the database too and
    // does not come back with the next run.
    launch();
    EXPECT_EQ(status(), 401);
}

TEST_F(RunningServer, saysWhyItCannotWriteItsLock)
{
    // With a limit of 0 the server can create files but write nothing into them. The shell hands
    // over its process by exec, so the exit code is the server's.
    program.emplace("/bin/sh", QStringList{"-c", "ulimit -f 0; exec \"$0\" \"$@\"", TARNEL_SERVER, "--listen",
                                           "127.0.0.1:0", "--storage-dir", data.folder()});
    EXPECT_EQ(program->waitForExit(), 1);
    // Failing to write is no sign of a second server, and the message must not suggest one.
    EXPECT_THAT(log(), AllOf(HasSubstr("Cannot write the lock file: "), Not(HasSubstr("another process"))));
}

TEST_F(RunningServer, startedWithoutAConsoleLogsIntoNoFileOfItsOwn)
{
    // The busy port gives the server an error to report, and its text would betray a log that went
    // astray.
    QTcpServer other;
    ASSERT_TRUE(other.listen(QHostAddress::LocalHost));
    // Starts the server with its input, output and error output closed. Unix gives a newly opened
    // file the lowest free descriptor, so without care the lock file could become number 1 or 2
    // and receive everything meant for the console.
    program.emplace("/bin/sh", QStringList{"-c", "exec \"$0\" \"$@\" <&- >&- 2>&-", TARNEL_SERVER, "--listen",
                                           QString("127.0.0.1:%1").arg(other.serverPort()), "--storage-dir",
                                           data.folder()});
    ASSERT_EQ(program->waitForExit(), 255);

    QFile lock(data.path() + ".lock");
    ASSERT_TRUE(lock.open(QIODevice::ReadOnly));
    EXPECT_THAT(lock.readAll().toStdString(), Not(HasSubstr("TcpListener")));
}

TEST_F(RunningServer, outlivesTheReaderOfItsConsole)
{
    // The shell prints the exit code of a server that writes its help into a pipe whose reader has gone.
    program.emplace("/bin/sh", QStringList{"-c",
                                           "mkfifo pipe; true <pipe & exec 3>pipe; wait; env "
                                           "--default-signal=PIPE \"$0\" --help >&3; echo $?",
                                           TARNEL_SERVER});
    // This is the exit code of the shell, whose last command is echo. That of the server is in the
    // output.
    ASSERT_EQ(program->waitForExit(), 0);
    // env restores the default action of SIGPIPE, so the server has to cope with it itself. Killed
    // by that signal, number 13, it would make the shell print 128 + 13 = 141.
    EXPECT_EQ(program->output(), "0\n");
}

TEST_F(RunningServer, forgetsWhatTheDatabaseHasRolledBack)
{
    // Makes the tables first, because a trigger can only be created on one that exists.
    data.open()->commit();
    // Fails at the first member of a room and rolls back the whole transaction, so the row of the
    // room, already written, is lost as well.
    data.query("CREATE TRIGGER FAIL BEFORE INSERT ON USER_TO_ROOM_RELATION BEGIN SELECT RAISE(ROLLBACK, "
               "'broken'); END");
    launch(command("--create-admin", "root", "secret"));
    TestClient client(port());
    client.ask<LoginRequest>("root", "secret", ClientType::Windows, "", false);

    // The room is written before its first member is.
    EXPECT_THAT(client.ask<CreatePublicRoomRequest>("Lobby").toString().toStdString(),
                HasSubstr("Internal server error."));
    ASSERT_TRUE(waitUntil([&] { return program->errorOutput().contains("DataLayerException"); })) << log();
    // The lost room would have had the id 1. If the server still had it in memory, this would
    // rename a room that the database does not know.
    EXPECT_THAT(client.ask<RenamePublicRoomRequest>(1, "Hall").toString().toStdString(),
                HasSubstr("Room not found"));
}

TEST_F(RunningServer, outlastsAFullDiskAndShowsOnlyWhatItHasStored)
{
    launch(command("--create-admin", "root", "secret"));
    TestClient client(port());
    client.ask<LoginRequest>("root", "secret", ClientType::Windows, "", false);
    client.catchUp();

    // From here on no file of the server can grow, which has the effect of a full disk on a server
    // that is already running.
    program->limitFileSize(0);
    const qint64 lostRoomId = client.ask<CreatePublicRoomRequest>("Lost").createdRoomId();
    ASSERT_TRUE(waitUntil([&] { return program->errorOutput().contains("DataLayerException"); })) << log();
    EXPECT_THAT(client.ask<RenamePublicRoomRequest>(lostRoomId, "Hall").toString().toStdString(),
                HasSubstr("Room not found"));
    // A phone's session must outlive the server, so it has to be stored. As that is impossible
    // now, the login must fail rather than promise it.
    EXPECT_EQ(TestClient(port()).ask<LoginRequest>("root", "secret", ClientType::iOS, "token", true).status(),
              LoginResponseStatus::UnknownError);

    // The same process has to recover without a restart.
    program->limitFileSize(std::nullopt);
    client.ask<CreatePublicRoomRequest>("Kept");
    // The list must be equal, so "Lost" may not turn up late either. The wait allows for a row
    // that is written after the answer.
    EXPECT_TRUE(waitUntil([&] { return data.query("SELECT ROOM_NAME FROM ROOM") == QStringList{"Kept"}; }));
}

TEST_F(RunningServer, keepsItsLastDescriptorsFromClients)
{
    // The limit grows with the processor: 8 threads give 200 + 64 = 264.
    const int limit = 200 + 8 * QThread::idealThreadCount();
    program.emplace("/bin/sh", QStringList{"-c", QString("ulimit -n %1; exec \"$0\" \"$@\"").arg(limit),
                                           TARNEL_SERVER, "--listen", "127.0.0.1:0", "--storage-dir",
                                           data.folder(), "--ssl-certificate", sslArgs.m_sslCertificatePath,
                                           "--ssl-private-key", sslArgs.m_sslPrivateKeyPath});
    // This client is connected before the crowd comes, so it already has its descriptor when they
    // run short.
    TestClient established(port());
    established.catchUp();

    // As many sockets as the server may have descriptors. Since it needs some for its own files,
    // they cannot all be accepted.
    std::deque<QTcpSocket> crowd(limit);
    for (QTcpSocket& socket : crowd)
        socket.connectToHost(QHostAddress::LocalHost, port());
    ASSERT_TRUE(waitUntil([&] { return program->errorOutput().contains("cannot accept connections"); }))
        << log();

    // Turning newcomers away must not hurt those who are already in.
    EXPECT_FALSE(established.handshake().isNull());
    const QDir descriptors(QString("/proc/%1/fd").arg(program->processId()));
    // The folder has one link for each open descriptor. Those to sockets lead to no file, and QDir
    // lists such links only with the System filter. With a limit of 264 there may be at most 213,
    // so more than 50 stay free.
    EXPECT_LT(descriptors.entryList(QDir::Files | QDir::System).size(), limit - 50);
}

TEST_F(RunningServer, givesBackTheMemoryOfACrowdThatHasLeft)
{
    // Memory that is freed there need not go back to the system, so the sizes below would prove
    // nothing.
    if (IsSanitized)
        GTEST_SKIP() << "The sanitizers have an allocator of their own.";
    launch();
    const quint16 crowdedPort = port();
    const qint64 bytesBefore = program->residentBytes();

    constexpr qint64 MiB = 1024 * 1024;
    std::deque<QTcpSocket> crowd(400);
    // The test never finishes these handshakes, so the server has to keep what it has set aside
    // for each of them.
    for (QTcpSocket& socket : crowd) {
        socket.connectToHost(QHostAddress::LocalHost, crowdedPort);
        socket.write(hex("16 0301 00c8 01 0000c4 0303")); // the beginning of a TLS handshake
    }
    // 25 MiB for 400 connections are 64 KiB each. Without this growth there would be nothing to
    // give back, and the check below would lose its meaning.
    ASSERT_TRUE(waitUntil([&] { return program->residentBytes() > bytesBefore + 25 * MiB; }));

    crowd.clear();
    // Resident memory falls only when pages return to the system. Keeping the freed blocks for
    // later use would leave it near its peak.
    EXPECT_TRUE(
        waitUntil([&] { return program->residentBytes() < program->peakResidentBytes() - 15 * MiB; }));
}

TEST_F(RunningServer, sendsBrowsersToHttps)
{
    launch();
    // Speaks plain HTTP to the port on which the other clients use TLS.
    QTcpSocket browser;
    browser.connectToHost(QHostAddress::LocalHost, port());
    ASSERT_TRUE(browser.waitForConnected());
    browser.write("GET / HTTP/1.1\r\nHost: localhost\r\n\r\n");
    // The server closes the connection after its answer, so once it is closed the whole answer can
    // be read.
    EXPECT_TRUE(waitUntil([&] { return browser.state() == QTcpSocket::UnconnectedState; }));
    EXPECT_TRUE(browser.readAll().contains("\r\nLocation: https://localhost/\r\n"));
}
