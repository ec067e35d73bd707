/*
 * Tests what holds across the engine's parts: events, kept answers, rollback and modification
 * times. Several tests compare two views of the same state, the rows in the database and the
 * answers the engine gives, because the engine keeps answers in memory that can differ from the
 * rows. To tell the two apart they write through the DAOs or plain SQL, which the engine does not
 * notice. The ids in the calls follow from the order in which the fixture and the test add things.
 */
#include "EngineFixture.h"
#include "common/DataLayerException.h"
#include "engine/rooms/RoomPictureEngine.h"
#include "engine/rooms/RoomsDisplayNamesWatcher.h"
#include "engine/rooms/UsersToRoomsCharts.h"
#include "engine/settings/LocalDataItemEngine.h"
#include "engine/users/UserPictureEngine.h"
#include "storage/LocalDataItemDao.h"

using EngineTest = EngineFixture;

// Dan gets id 4 after the fixture's three users. The listener adds him to the room while addUser
// is still running, so both events must be recorded, the creation first, by the time it returns.
TEST_F(EngineTest, aListenerSeesTheChangeAndItsOwnWritesAreAnnouncedInsideTheOperation)
{
    QObject::connect(engine.get(), &Engine::engineEvent, [&](const EngineEvent& event) {
        visit(event, [&](const UserCreatedEngineEvent& created) {
            engine.addMember(engine.users()->findUserByUserId(created.userId()), room);
        });
    });

    engine.addUser("dan");

    EXPECT_EQ(events.take(), (QStringList{"UserCreated 4", "UserToRoomRelationCreated 4 1"}));
}

TEST_F(EngineTest, clearingTheCacheDropsEveryKeptAnswer)
{
    const auto answers = [&] {
        return QStringList{
            engine->usersToRoomsCharts()->chartOf(1).toDetailedString(),
            engine->roomsDisplayNamesWatcher()->roomDisplayName(1, 1),
            engine->userPictureEngine()->usersPicturesChecksumByUsersIds({1}).toHex(),
            engine->userPictureEngine()->findUserThumbnailByUserId(1).toHex(),
            engine->roomPictureEngine()->roomPicturesChecksumByRoomIds({1}).toHex(),
            engine.settings()->webClientOptions().toString(),
            engine.users()->findUserByEmailAddress("").m_userName,
        };
    };
    // This first round also makes the engine keep the answers, so that there is something for the
    // later changes to replace.
    const QStringList before = answers();

    // Changes that reach the engine's memory, and are then lost to the database.
    Room renamed = room;
    renamed.m_roomName = "Renamed";
    renamed.m_lastModifiedUtcMillis = 5;
    engine.rooms()->updateRoom(renamed);
    // The user's picture has to be a real image, since a thumbnail is among the answers; of the
    // room's picture only the checksum is asked, so any bytes will do.
    const QByteArray onePixelGif =
        QByteArray::fromBase64("R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7");
    engine->userPictureEngine()->createOrUpdateUserPicture(1, onePixelGif, {});
    engine->roomPictureEngine()->createOrUpdateRoomPicture(1, "picture", {});
    engine.settings()->setWebClientOptions(WebClientOptions::of(false, false));
    User withAddress = ann;
    withAddress.m_properties.setEmailAddress("ann@example.org");
    engine.users()->updateUser(withAddress);
    const QStringList changed = answers();
    // Each answer must have changed by now. One that had not would equal its old value at the end
    // even if clearing did nothing.
    for (qsizetype i = 0; i < before.size(); ++i)
        EXPECT_NE(changed[i], before[i]) << i;
    // Writing through the DAOs and by SQL puts the old state back without telling the engine,
    // which still holds the changed answers.
    engine.storage()->roomDao()->insertOrReplaceRoom(room);
    engine.storage()->userDao()->insertOrReplaceUser(ann);
    for (const QString table : {"USER_PICTURE", "ROOM_PICTURE", "SERVER_PROPERTY"})
        engine.query("DELETE FROM " + table);
    const qint64 version = engine->usersToRoomsCharts()->versionOf(1);
    events.take();

    engine->clearStorageCache();

    EXPECT_EQ(answers(), before);
    // The version was read while the engine still held the changed chart, so the chart read anew
    // must not carry the same one.
    EXPECT_NE(engine->usersToRoomsCharts()->versionOf(1), version);
    EXPECT_EQ(events.take(), QStringList());
}

// Lets a trigger fail one write in the middle of an operation and checks that neither the database
// nor the engine's memory keeps any part of it. Each case is the write to fail and the operation
// that reaches it. As every run must be undone completely, all ten, five cases with two kinds of
// failure, start from the same data.
TEST_F(EngineTest, anOperationWhoseLastWriteFailsLeavesEverythingAsItWas)
{
    addTransferTasks(engine.addAttachment(engine.addReply(bob, engine.addMessage(ann, room))));
    engine.addAttachment(engine.addMessage(cat, engine.addPrivateRoom(ann, cat)));
    engine->roomPictureEngine()->createOrUpdateRoomPicture(1, "picture", {});
    const auto answers = [&] {
        return QStringList{engine->usersToRoomsCharts()->chartOf(1).toDetailedString(),
                           engine.messages()->latestTextMessagesInRoom(1, 0, -1).toString(),
                           engine.attachments()->findAttachmentByAttachmentId(1).toString()};
    };

    // Deleting Ann also deletes a room, so that operation is stopped at two points. A WHEN limits
    // the failure to one row: with NEW.USER_ID = 2 Ann's membership can still be written and only
    // Bob's fails.
    const std::pair<QString, std::function<bool()>> cases[] = {
        {"DELETE ON ROOM", [&] { return engine.rooms()->deleteRoomByRoomId(1); }},
        {"DELETE ON ROOM", [&] { return engine.users()->deleteUserByUserId(1); }},
        {"DELETE ON USER", [&] { return engine.users()->deleteUserByUserId(1); }},
        {"DELETE ON TEXT_MESSAGE WHEN OLD.TEXT_MESSAGE_ID = 1",
         [&] {
             return engine.rooms()->clearChatHistory(1, {0, 1'000'000});
         }},
        {"INSERT ON USER_TO_ROOM_RELATION WHEN NEW.USER_ID = 2",
         [&] { return engine.rooms()->createPrivateRoom(1, 2); }},
    };
    // SQLite undoes the one statement, or drops the whole transaction as it does on a full disk.
    for (const QString reach : {"ABORT", "ROLLBACK"}) {
        for (const auto& [write, operation] : cases) {
            SCOPED_TRACE((reach + ' ' + write).toStdString());
            engine.query(QString("CREATE TRIGGER FAIL BEFORE %1 BEGIN SELECT RAISE(%2, 'failed'); END")
                             .arg(write, reach));
            const QStringList rowsBefore = storedRows();
            const QStringList answersBefore = answers();

            EXPECT_THROW(operation(), DataLayerException);

            EXPECT_EQ(storedRows(), rowsBefore);
            // A rollback in SQLite restores rows but not the engine's memory, so the answers need
            // a check of their own.
            EXPECT_EQ(answers(), answersBefore);
            // The next round creates a trigger of the same name, and the deletion after the loops
            // must not meet this one.
            engine.query("DROP TRIGGER FAIL");
        }
    }
    // After all the failures the same deletion has to succeed, which shows that no failed run left
    // the engine unable to write.
    EXPECT_TRUE(engine.users()->deleteUserByUserId(1));
}

// A client that has fetched the first of two states would otherwise keep it for good.
TEST_F(EngineTest, twoChangesInOneMillisecondCanBeToldApart)
{
    // A minute ahead of the clock, so the current time cannot pass it during the test. A change
    // that only took the clock's time would go backwards; the stored time has to be stepped up by
    // one instead.
    const qint64 later = QDateTime::currentMSecsSinceEpoch() + 60'000;
    TextMessage message = engine.addMessage(ann, room);
    Attachment attachment = engine.addAttachment(message);
    message.m_lastModifiedUtcMillis = attachment.m_lastModifiedUtcMillis = later;
    engine.messages()->updateTextMessage(message);
    engine.attachments()->updateAttachment(attachment);
    engine->userPictureEngine()->createOrUpdateUserPicture(
        UserPicture::of(1, "first", UserPictureProperties(), later, later));
    engine->roomPictureEngine()->createOrUpdateRoomPicture(
        RoomPicture::of(1, "first", RoomPictureProperties(), later, later));

    engine.messages()->setTextMessageReadTimestamps(2, {{1, later}});
    engine.attachments()->updateAttachmentState(1, AttachmentState::ReadyForDownloadFromServerToClient);
    engine->userPictureEngine()->createOrUpdateUserPicture(1, "second", {});
    engine->roomPictureEngine()->createOrUpdateRoomPicture(1, "second", {});

    const TextMessage read = engine.messages()->findTextMessageByTextMessageId(1);
    TextMessage edited = read;
    // This changes only the copy in hand, yet it too must step on, from later + 1 to later + 2.
    edited.makeUnread(1);
    EXPECT_EQ(read.m_lastModifiedUtcMillis, later + 1);
    EXPECT_EQ(edited.m_lastModifiedUtcMillis, later + 2);
    EXPECT_EQ(engine.attachments()->findAttachmentByAttachmentId(1).m_lastModifiedUtcMillis, later + 1);
    EXPECT_EQ(engine->userPictureEngine()->userPictureLastModifiedUtcMillisByUserId(1), later + 1);
    EXPECT_EQ(engine->roomPictureEngine()->roomPictureLastModifiedUtcMillisByRoomId(1), later + 1);
}

TEST_F(EngineTest, deletesALocalDataItem)
{
    const auto type = LocalDataItemDataType::TextMessagesReadTimestamps;
    const LocalDataItem item = LocalDataItem::of(7, type, "data");
    // Stored through the DAO, so the engine has to find an item it did not write itself.
    engine.storage()->localDataItemDao()->insertOrReplaceLocalDataItem(item);
    LocalDataItemEngine* items = engine->localDataItemEngine();
    EXPECT_EQ(items->localDataItemsByDataType(type, -1), QList{item});

    EXPECT_TRUE(items->deleteLocalDataItemByLocalDataItemId(7));

    EXPECT_EQ(events.last<LocalDataItemDeletedEngineEvent>().localDataItem(), item);
    // The second deletion finds no row and must be refused without another event.
    expectRefused([&] { return items->deleteLocalDataItemByLocalDataItemId(7); },
                  "LocalDataItem not found by localDataItemId= 7");
}

TEST(EngineEvent, printsItsNameAndItsIds)
{
    EXPECT_EQ(UserCreatedEngineEvent(42).toString(), "UserCreatedEngineEvent[]");
    // The attachments appear only as a count, while the users are listed in ascending order: {7,
    // 5} prints as {5,7}.
    EXPECT_EQ(RoomDeletedEngineEvent(42, {1, 2, 3}, {7, 5}).toString(),
              "RoomDeletedEngineEvent[m_roomId=42, m_deletedAttachmentIds.size()=3, m_usersToNotify={5,7}]");
    EXPECT_EQ(UserToRoomRelationDeletedEngineEvent(7, 9, {}).toString(),
              "UserToRoomRelationDeletedEngineEvent[m_userId=7, m_roomId=9, m_usersToNotify={}]");
    EXPECT_EQ(EngineEventType::all().size(), 33);
    // Pins the number of one type to its name; a type inserted before it would shift the numbers
    // and show here.
    EXPECT_EQ(EngineEventType(EngineEventType::Value(9)).name(), "RoomPictureCreatedEngineEvent");
}

TEST(EngineEvent, ofASettingDoesNotPrintItsPassword)
{
    SmtpServerOptions options = SmtpServerOptions::defaultValue();
    options.m_smtpServerHost = "mail.example.org";
    options.m_password = "sesame";

    const QString text =
        ServerPropertyChangedEngineEvent(ServerProperty::fromSmtpServerOptions(options), {}).toString();

    // The host has to be printed, or a text without any of the options would pass the password
    // check too.
    EXPECT_TRUE(text.contains("mail.example.org"));
    EXPECT_FALSE(text.contains("sesame"));
}
