#include "attachment_file_storage/AttachmentFileStorage.h"
#include "common/Sha1.h"
#include "common/files/FileUtil.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "initial_data_filler/InitialDataFiller.h"
#include "support/server/ServerFixture.h"

using namespace testing;

namespace {

struct TestData : ServerFixture
{
    void generate(const QByteArray& json)
    {
        ASSERT_TRUE(FileUtil::writeAll(path, json));
        InitialDataFiller::start(path, engine(), attachmentFileStorage());
    }

    const QString path = database().folder() + "/test-data.json";
};

TEST_F(TestData, isWhatTheFileAsksFor)
{
    generate(R"({"password": "secret", "users": 5, "publicRooms": 2, "membersPerRoom": 3,
                 "messagesPerRoom": 4, "attachmentsPerRoom": 2, "attachmentBytes": 100})");
    ASSERT_TRUE(waitUntil([&] { return m_log.contains("Test data generated."); }));

    EXPECT_THAT(database().query("SELECT USER_NAME, IS_ADMIN FROM USER ORDER BY 1"),
                ElementsAre("user1|1", "user2|0", "user3|0", "user4|0", "user5|0"));
    EXPECT_EQ(engine()->userEngine()->findUserByUserId(5).m_passwordHash, User::passwordHash("secret"));
    EXPECT_THAT(database().query("SELECT ROOM_NAME FROM ROOM"), ElementsAre("Room 1", "Room 2"));
    EXPECT_THAT(engine()->userToRoomRelationEngine()->userIdsByRoomId(2), ElementsAre(1, 4, 5));
    EXPECT_THAT(engine()->userToRoomRelationEngine()->moderatorUserIdsByRoomId(2), ElementsAre(4));

    QStringList messages;
    for (const TextMessage& message : engine()->textMessageEngine()->latestTextMessagesInRoom(2, 0, -1)) {
        const auto files = engine()->attachmentEngine()->attachmentsByTextMessageId(message.m_textMessageId);
        messages += QString("%1 by %2 with %3").arg(message.m_text).arg(message.m_userId).arg(files.size());
    }
    EXPECT_THAT(messages, ElementsAre("Message 1 by 4 with 1", "Message 2 by 5 with 1",
                                      "Message 3 by 1 with 0", "Message 4 by 4 with 0"));

    const Attachment attachment = engine()->attachmentEngine()->findAttachmentByAttachmentId(4);
    QByteArray content;
    ASSERT_TRUE(FileUtil::readAll(attachmentFileStorage()->attachmentFilePathName(4), &content));
    EXPECT_EQ(content.size(), 100);
    EXPECT_EQ(attachment.m_fileSize, 100);
    EXPECT_EQ(attachment.m_fileChecksum, Sha1::hash(content));
    EXPECT_EQ(attachment.m_attachmentState, AttachmentState::ReadyForDownloadFromServerToClient);
}

TEST_F(TestData, isMadeWhileClientsAreServedAndEndsWithItsRoom)
{
    generate(R"({"password": "user1", "users": 1, "publicRooms": 1, "messagesPerRoom": 2000000000})");
    ASSERT_TRUE(waitUntil([&] { return engine()->textMessageEngine()->textMessageCount() > 0; }));
    connectClient().catchUp();

    engine()->roomEngine()->deleteRoomByRoomId(1);
    EXPECT_TRUE(waitUntil([&] { return m_log.contains("The generation of test data has failed"); }));
}

TEST_F(TestData, isNotMadeFromABadFile)
{
    const auto expectRefusal = [&] {
        runPendingEvents();
        EXPECT_THAT(m_log.take(QtCriticalMsg).filter(path), SizeIs(1));
        EXPECT_TRUE(engine()->userEngine()->allUsers().isEmpty());
    };
    InitialDataFiller::start(path, engine(), attachmentFileStorage());
    expectRefusal();

    for (const char* json : {
             "[1]",
             R"({"users": 1})",
             R"({"password": "x"})",
             R"({"password": "x", "users": 1.5})",
             R"({"password": "x", "users": 1, "publicRooms": -1})",
             R"({"password": "x", "users": 1, "membersPerRoom": 0})",
             R"({"password": "x", "users": 1, "membersPerRoom": 2})",
             R"({"password": "x", "users": 1, "messagesPerRoom": 1, "attachmentsPerRoom": 2})",
         }) {
        SCOPED_TRACE(json);
        generate(json);
        expectRefusal();
    }
}

TEST_F(TestData, isNotAddedToAServerWithUsers)
{
    addUser("ann");
    generate(R"({"password": "x", "users": 3})");
    runPendingEvents();
    EXPECT_TRUE(m_log.contains("the test data configuration is ignored"));
    EXPECT_EQ(engine()->userEngine()->allUsers().size(), 1);
}

} // namespace
