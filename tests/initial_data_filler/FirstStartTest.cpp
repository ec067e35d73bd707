// The first start of the real program.
#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "common/files/FileUtil.h"
#include "engine/users/Thumbnail.h"
#include "storage/UserPictureDao.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"

#include <QDir>
#include <QRegularExpression>

using namespace client_server_protocol;
using namespace testing;

namespace {

struct FirstStart : Test
{
    // Kills the one before. When a client has been answered, the start is over.
    void launch(const QStringList& arguments = {})
    {
        program.emplace(data.folder(), sslArgs, arguments);
        TestClient(program->port()).handshake();
    }

    QMap<QString, QString> printedPasswords()
    {
        const QRegularExpression line(R"(^Created account (\w+) with password (\w{16})$)",
                                      QRegularExpression::MultilineOption);
        QMap<QString, QString> passwords;
        for (const QRegularExpressionMatch& match : line.globalMatch(program->output()))
            passwords.insert(match.captured(1), match.captured(2));
        return passwords;
    }

    TemporaryDatabase data;
    const SslArgs sslArgs = writeTestCertificate(data.folder());
    std::optional<ServerProgram> program;
};

TEST_F(FirstStart, makesThreeAccountsWithRoomsAndAWelcomeOnce)
{
    const QDir logs(data.folder() + "/logs");
    launch({"--log-dir", logs.path()});
    ASSERT_TRUE(waitUntil([&] { return printedPasswords().size() == 3; }));
    const QMap<QString, QString> passwords = printedPasswords();
    EXPECT_EQ(QStringList(passwords.values()).removeDuplicates(), 0);

    launch({"--log-dir", logs.path()});
    for (const QString name : {"admin", "user1", "user2"}) {
        TestClient client(program->port());
        client.handshake();
        const auto login = client.ask<LoginRequest>(name, passwords[name], ClientType::Windows, "", false);
        ASSERT_EQ(login.status(), LoginResponseStatus::Success);
        client.ask<InitConnectionRequest>(login.userSessionId());

        const UsersToRoomsChart chart = client.ask<UsersToRoomsChartRequest>(QByteArray()).chart();
        EXPECT_EQ(chart.m_roomIdToLastModifiedPairs.size(), 3);
        const auto page =
            client.ask<TextMessagesInRoomRequest>(/*roomId=*/4, 0, 0, 10, MessageFetchDirection::Next);
        EXPECT_EQ(page.textMessages().size(), 2);
    }
    EXPECT_THAT(printedPasswords(), IsEmpty());
    program.reset();

    EXPECT_THAT(data.query("SELECT USER_NAME, IS_ADMIN FROM USER"),
                UnorderedElementsAre("admin|1", "user1|0", "user2|0"));
    EXPECT_THAT(data.query("SELECT ROOM_NAME FROM ROOM"), ElementsAre("", "", "", "Welcome!"));
    for (const qint64 userId : {2, 3})
        EXPECT_NE(makeThumbnail(data.open()->userPictureDao()->findUserPictureByUserId(userId).m_imageData),
                  "");

    ASSERT_THAT(logs.entryList(QDir::Files), Not(IsEmpty()));
    for (const QFileInfo& file : logs.entryInfoList(QDir::Files)) {
        QByteArray log;
        ASSERT_TRUE(FileUtil::readAll(file.filePath(), &log));
        for (const QString& password : passwords)
            EXPECT_FALSE(log.contains(password.toUtf8()));
    }
}

TEST_F(FirstStart, makesNothingBesideAnAdministratorFromTheCommandLine)
{
    launch({"--create-admin", "--username", "root", "--password", "secret"});
    EXPECT_THAT(data.query("SELECT USER_NAME FROM USER"), ElementsAre("root"));
    EXPECT_THAT(data.query("SELECT * FROM ROOM"), IsEmpty());
}

TEST_F(FirstStart, makesTestDataInsteadWhenAsked)
{
    const QString path = data.folder() + "/test-data.json";
    ASSERT_TRUE(FileUtil::writeAll(path, R"({"password": "secret", "users": 2})"));
    launch({"--test-data-filler-config", path});
    ASSERT_TRUE(program->waitForOutput("Test data generated."));
    EXPECT_THAT(data.query("SELECT USER_NAME FROM USER"), UnorderedElementsAre("user1", "user2"));
}

} // namespace
