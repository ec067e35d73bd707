#include "Office.h"

#include "client_server_protocol/messages/Attachments.h"
#include "client_server_protocol/messages/Pictures.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/RoomPictureEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserPictureEngine.h"
#include "support/SetClock.h"
#include "support/storage/Entities.h"

using FanOut = Office;

TEST_F(FanOut, carriesTheLifeOfAMessageToTheMembersOnly)
{
    TextMessage message = addTextMessage(ann, room);
    EXPECT_EQ(whoGot<TextMessageCreatedEvent>([&](auto& e) { EXPECT_EQ(e.textMessage(), message); }),
              "ann bob");

    message.m_text = "Goodbye";
    engine()->textMessageEngine()->updateTextMessage(message);
    EXPECT_EQ(whoGot<TextMessageChangedEvent>([&](auto& e) { EXPECT_EQ(e.textMessage(), message); }),
              "ann bob");

    engine()->textMessageEngine()->markAsReadAllUnreadTextMessagesInRoom(room.m_roomId, bob.m_userId);
    engine()->textMessageEngine()->deleteTextMessageByTextMessageId(message.m_textMessageId);
    EXPECT_EQ(whoGot<TextMessageDeletedEvent>(
                  [&](auto& e) { EXPECT_EQ(e.textMessageId(), message.m_textMessageId); }),
              "ann bob");

    for (TestClient* client : {&anns, &bobs, &eves, &admins})
        EXPECT_THAT(client->takeEverything(), IsEmpty());
}

TEST_F(FanOut, keepsTheDeletionsOfOnePassInOrderAndToTheirRooms)
{
    QList<TextMessage> messages;
    for (int i = 0; i < 4; ++i)
        messages.append(addTextMessage(ann, room));
    messages.append(addTextMessage(eve, evesRoom));
    engine()->attachmentEngine()->createAttachment(messages[2].m_textMessageId, "a.txt", 3);
    settle();

    for (const TextMessage& message : messages)
        engine()->textMessageEngine()->deleteTextMessageByTextMessageId(message.m_textMessageId);

    QStringList seen;
    for (const auto& event : bobs.takeEverything()) {
        const auto* deleted = event->as<TextMessageDeletedEvent>();
        seen += deleted ? QString::number(deleted->textMessageId()) : QString(event->type().name());
    }
    EXPECT_EQ(seen, (QStringList{"1", "2", "AttachmentDeletedEvent", "3", "4"}));
    EXPECT_EQ(whoGot<TextMessageDeletedEvent>(), "ann ann ann ann eve");
}

TEST_F(FanOut, carriesTheLifeOfAnAttachmentToTheMembersOnly)
{
    AttachmentEngine* attachments = engine()->attachmentEngine();
    Attachment file = attachments->createAttachment(addTextMessage(ann, room).m_textMessageId, "a.txt", 3);
    EXPECT_EQ(whoGot<AttachmentCreatedEvent>([&](auto& e) { EXPECT_EQ(e.attachment(), file); }), "ann bob");

    file.m_fileName = "b.txt";
    attachments->updateAttachment(file);
    EXPECT_EQ(whoGot<AttachmentChangedEvent>([&](auto& e) { EXPECT_EQ(e.attachment(), file); }), "ann bob");

    attachments->deleteAttachmentByAttachmentId(file.m_attachmentId);
    EXPECT_EQ(
        whoGot<AttachmentDeletedEvent>([&](auto& e) { EXPECT_EQ(e.attachmentId(), file.m_attachmentId); }),
        "ann bob");
}

TEST_F(FanOut, takesAnAttachmentFromThoseWhoAreNotInTheRoomToWhichItIsMoved)
{
    AttachmentEngine* attachments = engine()->attachmentEngine();
    const Room shared = addPublicRoom({ann, eve}, "Hall");
    const qint64 id =
        attachments->createAttachment(addTextMessage(ann, room).m_textMessageId, "a.txt", 3).m_attachmentId;
    const TextMessage target = addTextMessage(ann, shared);
    settle();

    attachments->moveAttachmentToAnotherTextMessage(id, target.m_textMessageId);
    EXPECT_EQ(whoGot<AttachmentDeletedEvent>([&](auto& e) { EXPECT_EQ(e.attachmentId(), id); }), "bob");
    EXPECT_EQ(whoGot<AttachmentChangedEvent>(), "ann eve");
}

TEST_F(FanOut, hasMorePicturesFetchedThanAClientCanTakeAtOnce)
{
    const auto change = [&](const User& user) {
        engine()->userPictureEngine()->createOrUpdateUserPicture(user.m_userId, QByteArray(4'000'000, 'x'),
                                                                 {});
    };
    change(ann);
    EXPECT_EQ(whoGot<UserPictureChangedEvent>(), "ann bob admin");
    EXPECT_EQ(whoGot<DataSyncRequiredEvent>(), "");
    change(bob);
    EXPECT_EQ(whoGot<DataSyncRequiredEvent>(), "ann bob admin");
    EXPECT_EQ(whoGot<UserPictureChangedEvent>(), "");
    engine()->userPictureEngine()->deleteUserPictureByUserId(bob.m_userId);
    EXPECT_EQ(whoGot<UserPictureChangedEvent>(), "ann bob admin");
}

TEST_F(FanOut, showsAUsersPictureToHisRoomsAndToAdministrators)
{
    const UserPicture picture = UserPicture::of(ann.m_userId, "image", UserPictureProperties(), 1, 2);
    engine()->userPictureEngine()->createOrUpdateUserPicture(picture);
    EXPECT_EQ(whoGot<UserPictureChangedEvent>([&](auto& e) { EXPECT_EQ(e.userPicture(), picture); }),
              "ann bob admin");

    const UserPicture none = UserPicture::of(ann.m_userId, "", UserPictureProperties(), 0, 0);
    engine()->userPictureEngine()->deleteUserPictureByUserId(ann.m_userId);
    EXPECT_EQ(whoGot<UserPictureChangedEvent>([&](auto& e) { EXPECT_EQ(e.userPicture(), none); }),
              "ann bob admin");
}

TEST_F(FanOut, showsARoomsPictureToItsMembers)
{
    const RoomPicture picture = RoomPicture::of(room.m_roomId, "image", RoomPictureProperties(), 1, 2);
    engine()->roomPictureEngine()->createOrUpdateRoomPicture(picture);
    EXPECT_EQ(whoGot<RoomPictureChangedEvent>([&](auto& e) { EXPECT_EQ(e.roomPicture(), picture); }),
              "ann bob");

    const RoomPicture none = RoomPicture::of(room.m_roomId, "", RoomPictureProperties(), 0, 0);
    engine()->roomPictureEngine()->deleteRoomPictureByRoomId(room.m_roomId);
    EXPECT_EQ(whoGot<RoomPictureChangedEvent>([&](auto& e) { EXPECT_EQ(e.roomPicture(), none); }), "ann bob");
}

TEST_F(FanOut, ordersOneSynchronisationOfThoseWhoCanSeeAChange)
{
    RoomEngine* rooms = engine()->roomEngine();
    UserToRoomRelationEngine* memberships = engine()->userToRoomRelationEngine();
    UserToRoomRelation bobInAttic = makeMembership(bob.m_userId, evesRoom.m_roomId);
    Room renamed = room;
    renamed.m_roomName = "Hall";
    User carl;

    const std::tuple<const char*, std::function<void()>, const char*> steps[] = {
        {"user created", [&] { carl = addUser("carl"); }, "admin"},
        {"user updated", [&] { change(ann, [](User& u) { u.m_properties.m_title = "Dr"; }); },
         "ann bob admin"},
        {"room created", [&] { addPrivateRoom(carl, eve); }, "eve"},
        {"user deleted", [&] { engine()->userEngine()->deleteUserByUserId(carl.m_userId); }, "eve admin"},
        {"room updated", [&] { rooms->updateRoom(renamed); }, "ann bob"},
        {"history cleared",
         [&] {
             rooms->clearChatHistory(room.m_roomId,
                                     TimeRange(0, addTextMessage(ann, room).m_createdUtcMillis + 1));
         },
         "ann bob"},
        {"membership created", [&] { memberships->createUserToRoomRelation(bobInAttic); }, "ann bob eve"},
        {"membership updated",
         [&] {
             bobInAttic.m_properties.m_isPinned = true;
             memberships->updateUserToRoomRelation(bobInAttic);
         },
         "ann bob eve"},
        {"membership deleted",
         [&] { memberships->deleteUserToRoomRelationByUserIdAndRoomId(bob.m_userId, evesRoom.m_roomId); },
         "ann bob eve"},
        {"the same users again",
         [&] {
             memberships->createUserToRoomRelation(bobInAttic);
             memberships->deleteUserToRoomRelationByUserIdAndRoomId(bob.m_userId, evesRoom.m_roomId);
         },
         "ann bob eve"},
        {"room deleted", [&] { rooms->deleteRoomByRoomId(room.m_roomId); }, "ann bob"},
    };
    for (const auto& [name, step, expected] : steps) {
        step();
        EXPECT_EQ(whoGot<DataSyncRequiredEvent>(), expected) << name;
    }
}

TEST_F(FanOut, tellsAUserOfHisOwnChangeThoughHeIsInNoRoom)
{
    change(admin, [](User& user) { user.m_isAdmin = false; });
    EXPECT_EQ(whoGot<DataSyncRequiredEvent>(), "admin");
}

TEST_F(FanOut, ordersTheSynchronisationEvenWhileSomebodyKeepsChangingThings)
{
    config().m_delays.longestDataSyncMs = 200;
    restart();
    TestClient& waiting = logIn(ann);

    engine()->roomEngine()->updateRoom(room);
    const auto isOrdered = [&] {
        engine()->roomEngine()->updateRoom(evesRoom);
        return !waiting.takeAll<DataSyncRequiredEvent>().isEmpty();
    };
    EXPECT_TRUE(waitUntil(isOrdered));
}

TEST_F(FanOut, ordersTheSynchronisationThoughTheClockIsSetBack)
{
    engine()->roomEngine()->updateRoom(room);
    const SetClock clock(-3'600'000);
    bobs.waitFor<DataSyncRequiredEvent>();
}

TEST_F(FanOut, ordersTheSynchronisationOnceTheDatabaseCanBeReadAgain)
{
    engine()->roomEngine()->updateRoom(room);
    runPendingEvents(); // commits
    keepMembershipsFromBeingRead();

    bobs.waitFor<DataSyncRequiredEvent>();
    EXPECT_EQ(whoGot<DataSyncRequiredEvent>(), "ann");
}

TEST_F(FanOut, putsANewUserIntoTheRoomsThatAskForIt)
{
    Room everybodys = room;
    everybodys.m_properties.m_autoAddNewUsersToThisRoom = true;
    engine()->roomEngine()->updateRoom(everybodys);
    settle();

    const User carl = addUser("carl");
    EXPECT_THAT(engine()->userToRoomRelationEngine()->roomIdsByUserId(carl.m_userId),
                ElementsAre(room.m_roomId));
    EXPECT_EQ(whoGot<DataSyncRequiredEvent>(), "ann bob admin");
}

TEST_F(FanOut, reachesEachSessionOnceOnTheConnectionBoundLast)
{
    TestClient& secondSession = logIn(bob, ClientType::Web);
    TestClient& laterConnection = resume(bobs.m_userSessionId);

    addTextMessage(ann, room);
    EXPECT_THAT(secondSession.takeAll<TextMessageCreatedEvent>(), SizeIs(1));
    EXPECT_THAT(laterConnection.takeAll<TextMessageCreatedEvent>(), SizeIs(1));
    EXPECT_THAT(bobs.takeAll<TextMessageCreatedEvent>(), IsEmpty());

    disconnect(laterConnection);
    addTextMessage(ann, room);
    EXPECT_THAT(bobs.takeAll<TextMessageCreatedEvent>(), SizeIs(1));
}

TEST_F(FanOut, sendsNewMessagesButNoDeletionsToAClientWithoutHandshake)
{
    TestClient hasty(port());
    hasty.ask<InitConnectionRequest>(bobs.m_userSessionId);
    hasty.waitFor<UdpCryptKeyChangedEvent>();

    engine()->textMessageEngine()->deleteTextMessageByTextMessageId(
        addTextMessage(ann, room).m_textMessageId);
    EXPECT_THAT(hasty.takeAll<TextMessageCreatedEvent>(), SizeIs(1));
    EXPECT_THAT(hasty.takeEverything(), IsEmpty());
}
