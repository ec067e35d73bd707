// The records of attachments: their changes, and how a client that was away catches up with them.
#include "client_server_protocol/messages/Synchronisation.h"
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "common/CommitQueue.h"
#include "engine/EngineEvents.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "model/sync/SummaryChecksum.h"
#include "network/TcpConnection.h"
#include "server/TarnelServer.h"
#include "support/server/AttachmentFixture.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

// Ann attaches over her connection, while messages are looked up directly in the engine, so a
// check does not depend on what a client was told.
struct AttachmentRecords : AttachmentFixture
{
    qint64 attach(qint64 textMessageId, const QString& fileName = "a.txt")
    {
        return anns.ask<CreateAttachmentRequest>(room.m_roomId, textMessageId, fileName, 3)
            .attachment()
            .m_attachmentId;
    }

    // Gives a null message when there is none with this id. The tests use that to see whether a
    // message was deleted.
    TextMessage message(qint64 id) const
    {
        return engine()->textMessageEngine()->findTextMessageByTextMessageId(id);
    }

    // Waits for the answer, so the read timestamp is in place when this returns.
    void letBobRead(qint64 id)
    {
        bobs.ask<SetTextMessagesReadTimestampsRequest>(QList{id}, QList{QDateTime::currentMSecsSinceEpoch()});
    }
    bool hasBobRead(qint64 id) const
    {
        return message(id).m_properties.m_textMessageReadTimestamps.contains(bob.m_userId);
    }
};

} // namespace

TEST_F(AttachmentRecords, areMadeInTheRoomOfTheirMessageWhichIsThenUnread)
{
    // Bob has to have read the message first, or finding it unread at the end would prove nothing.
    letBobRead(messageId);
    ASSERT_TRUE(hasBobRead(messageId));
    // Room 999 does not match the message. The server takes the room from the message and not from
    // the request.
    const Attachment made =
        anns.ask<CreateAttachmentRequest>(/*roomId=*/999, messageId, "../../a.txt", 3).attachment();
    // The file name is kept as it was sent, path parts included, and a new attachment carries its
    // creation time twice.
    EXPECT_EQ(made, Attachment::of(made.m_attachmentId, messageId, room.m_roomId, AttachmentState::Initial,
                                   "../../a.txt", 3, QByteArray(), AttachmentProperties(),
                                   made.m_createdUtcMillis, made.m_createdUtcMillis));
    EXPECT_EQ(bobs.waitFor<AttachmentCreatedEvent>().attachment(), made);
    EXPECT_FALSE(hasBobRead(messageId));

    const qint64 annsLatest = addTextMessage(ann, room, "").m_textMessageId;
    // Bob's message is now the newest in the room. The id -1 must still pick Ann's own latest one,
    // so it means the latest of the sender.
    addTextMessage(bob, room);
    EXPECT_EQ(stored(attach(-1)).m_textMessageId, annsLatest);
}

TEST_F(AttachmentRecords, areRenamedButNotToNothing)
{
    const qint64 id = attach(messageId);
    // Blanks and tabs around the name are cut off. A name made only of them is empty after that
    // and is refused, which leaves "b.txt" in place.
    EXPECT_FALSE(anns.ask<RenameAttachmentRequest>(id, " b.txt\t").error().hasError());
    EXPECT_EQ(bobs.waitFor<AttachmentChangedEvent>().attachment().m_fileName, "b.txt");
    EXPECT_EQ(anns.ask<RenameAttachmentRequest>(id, "  ").error().errorText(),
              "Attachment filename cannot be empty");
    EXPECT_EQ(stored(id).m_fileName, "b.txt");
}

// Packed, sixty million equal characters are a request of 57 KB.
TEST_F(AttachmentRecords, haveNamesAndChecksumsNoLongerThanRealOnes)
{
    // A name of 1000 characters is still accepted. One more is refused below when renaming.
    const QString longest(1000, 'n');
    const qint64 id = attach(messageId, longest);
    const CreateAttachmentRequest huge(7, room.m_roomId, messageId, QString(60'000'000, 'n'), 3);
    // Sent by hand and not with ask, because two messages come back: an error event and the usual
    // response. The response has the request's id 7 and a null attachment, so whoever waits for
    // that id gets an answer.
    anns.send(huge, Compression::Allowed);
    EXPECT_EQ(anns.waitFor<ServerErrorEvent>().explanation(), "File name is too long.");
    const auto refused = anns.waitFor<CreateAttachmentResponse>();
    EXPECT_EQ(refused.requestId(), 7);
    EXPECT_TRUE(refused.attachment().isNull());
    EXPECT_EQ(anns.ask<RenameAttachmentRequest>(id, longest + 'n').error().errorText(),
              "File name is too long.");

    EXPECT_EQ(bobs.ask<SetAttachmentFileChecksumRequest>(id, QByteArray(21, 'c')).error().errorText(),
              "File checksum is too long.");
    // The checksum of 21 bytes was refused without being stored, so one of 20 bytes can still be
    // set.
    EXPECT_FALSE(anns.ask<SetAttachmentFileChecksumRequest>(id, QByteArray(20, 'c')).error().hasError());
    const auto history = bobs.ask<LatestTextMessagesInRoomRequest>(room.m_roomId, 0, 10);
    ASSERT_EQ(history.attachments().size(), 1);
    EXPECT_EQ(history.attachments().first().m_fileName, longest);
    EXPECT_EQ(history.attachments().first().m_fileChecksum, QByteArray(20, 'c'));
}

// As a database may hold them from before there were limits.
TEST_F(AttachmentRecords, withLongerNamesAreServedWithTheBeginningsOfThem)
{
    const qint64 id = attach(messageId), other = attach(messageId, "b.txt");
    // The query below goes around the engine and finds only rows that are already in the database.
    runPendingEvents(); // commits
    // In SQLite hex() gives two digits for each byte, so the name becomes "a" and ten million
    // zeros, and the checksum has nine million bytes.
    database().query(QString("UPDATE ATTACHMENT SET FILE_NAME = 'a' || hex(zeroblob(5000000)), "
                             "FILE_CHECKSUM = zeroblob(9000000) WHERE ATTACHMENT_ID = %1")
                         .arg(id));
    // The server has to read the rows again, as the query left them.
    restart();

    TestClient& reader = logIn(bob);
    const auto history = reader.ask<LatestTextMessagesInRoomRequest>(room.m_roomId, 0, 10);
    ASSERT_EQ(history.attachments().size(), 2);
    // Cut to the limits of 1000 characters and 20 bytes: "a" and 999 zeros make 1000. The other
    // attachment still comes along in the same answer.
    EXPECT_EQ(history.attachments().findByAttachmentId(id).m_fileName, "a" + QString(999, '0'));
    EXPECT_EQ(history.attachments().findByAttachmentId(id).m_fileChecksum, QByteArray(20, '\0'));
    EXPECT_EQ(history.attachments().findByAttachmentId(other).m_fileName, "b.txt");

    // A shortened record can still be changed, and the new name reaches the reader as usual.
    EXPECT_FALSE(logIn(ann).ask<RenameAttachmentRequest>(id, "a.txt").error().hasError());
    EXPECT_EQ(reader.waitFor<AttachmentChangedEvent>().attachment().m_fileName, "a.txt");
}

TEST_F(AttachmentRecords, getTheirChecksumOnceAndAnyStateUntilTheyAreReady)
{
    const qint64 id = attach(messageId);
    EXPECT_FALSE(anns.ask<SetAttachmentFileChecksumRequest>(id, "first").error().hasError());
    // A new attachment starts as Initial. Setting the checksum is what moved it to Uploading, as
    // no state was asked for.
    EXPECT_EQ(stateOf(id), Uploading);

    // Ready is final: from here on neither another checksum nor a step back to Uploading is taken,
    // and both refusals leave the record as it was.
    anns.ask<UpdateAttachmentStateRequest>(id, Ready);
    EXPECT_EQ(anns.ask<SetAttachmentFileChecksumRequest>(id, "second").error().errorText(),
              "Attachment already has checksum");
    EXPECT_EQ(anns.ask<UpdateAttachmentStateRequest>(id, Uploading).error().errorText(),
              "AttachmentState is in it's final state.");
    EXPECT_EQ(stored(id).m_fileChecksum, "first");
    EXPECT_EQ(stateOf(id), Ready);
}

TEST_F(AttachmentRecords, moveToAnotherRoomWithTheirFile)
{
    const qint64 id = upload(anns, messageId, "abc");
    // Bob is not in this room, so the move takes the file away from him and gives it to Eve.
    // Access follows the room of the message that the attachment now belongs to.
    const TextMessage target = addTextMessage(ann, addPrivateRoom(ann, eve));
    anns.ask<MoveAttachmentToAnotherTextMessageRequest>(id, target.m_textMessageId);
    EXPECT_EQ(stored(id).m_textMessageId, target.m_textMessageId);
    EXPECT_EQ(download(eves, id), "abc");
    EXPECT_THAT(bobs.askForServerError(AttachmentChunkRequest(1, id, 0, 3)).toStdString(),
                StartsWith("Permission denied"));
}

TEST_F(AttachmentRecords, takeAMessageWithThemThatHasNothingElse)
{
    // This message has more than its attachment, so it outlives it.
    anns.ask<DeleteAttachmentRequest>(attach(messageId));
    EXPECT_FALSE(message(messageId).isNull());

    // Without text the message consists of its attachments alone. It stays as long as one is left
    // and goes with the last.
    const qint64 bare = addTextMessage(ann, room, "").m_textMessageId;
    const qint64 first = attach(bare), second = attach(bare);
    letBobRead(bare);
    anns.ask<DeleteAttachmentRequest>(first);
    // Losing one of its two attachments changes the message, so it is unread for Bob again.
    EXPECT_FALSE(message(bare).isNull() || hasBobRead(bare));

    // Bob was also told of the first deletion. That event must be out of the way, or the waitFor
    // below would find it before the second.
    settle();
    anns.ask<DeleteAttachmentRequest>(second);
    EXPECT_EQ(bobs.waitFor<AttachmentDeletedEvent>().attachmentId(), second);
    EXPECT_EQ(bobs.waitFor<TextMessageDeletedEvent>().textMessageId(), bare);
}

TEST_F(AttachmentRecords, takeALongDiscussionWithThemInParts)
{
    const qint64 bare = addTextMessage(ann, room, "").m_textMessageId;
    const qint64 id = attach(bare);
    // Together with the message itself these replies are one more than MessagesPerStep, so the
    // discussion cannot go in a single step.
    for (int i = 0; i < RoomEngine::MessagesPerStep; ++i) {
        engine()->textMessageEngine()->createTextMessage(bob.m_userId, room.m_roomId, bare,
                                                         TextMessageType::Regular, TextMarkupType::TextPlain,
                                                         "Thanks", TextMessageProperties());
    }

    // Starts as true so that the test fails if the callback below never runs.
    bool isInOneGo = true;
    // When the attachment's deletion is announced, this asks to be called after the commit that
    // contains it. If the message is still there at that moment, the rest is deleted in later
    // commits.
    const auto lookAfterCommit = [&](const EngineEvent& event) {
        visit(event, [&](const AttachmentDeletedEngineEvent&) {
            engine()->commitQueue()->afterCommit(engine(), [&] { isInOneGo = message(bare).isNull(); });
        });
    };
    const auto connection = QObject::connect(engine(), &Engine::engineEvent, lookAfterCommit);
    EXPECT_FALSE(anns.ask<DeleteAttachmentRequest>(id).error().hasError());
    // The lambda refers to variables of this test, so it must not stay connected beyond it.
    QObject::disconnect(connection);
    EXPECT_FALSE(isInOneGo);
    // The answer has arrived by now and the message is gone, so the client does not have to cope
    // with a discussion that is half deleted.
    EXPECT_TRUE(message(bare).isNull());
}

TEST_F(AttachmentRecords, areBroughtIntoStepByChecksumsPagesAndTimes)
{
    QList<qint64> ids;
    // In pages of 10 these are 10, 10 and 5 attachments.
    while (ids.size() < 25)
        ids.append(attachments()->createAttachment(messageId, "old.txt", 1).m_attachmentId);
    const qint64 roomId = room.m_roomId;
    // A picture from before the change, standing for what a client knew when it went away. All
    // later comparisons with known are against this old state.
    const EntityIdToLastModifiedMap known = attachments()->attachmentIdToLastModifiedMap(roomId);
    const auto summary = [&] {
        return bobs.ask<AttachmentSummaryChecksumsRequest>(10).roomIdToChecksumMap().value(roomId);
    };
    // Client and server must calculate the same checksum from the same ids and times, or a client
    // would take its rooms for outdated.
    EXPECT_EQ(summary(), SummaryChecksum(10).calculate(known));

    const qint64 changedId = ids[12];
    // The checksums are made from modification times. A rename in the same millisecond as the
    // creation would leave the time as it was and go unnoticed.
    ASSERT_TRUE(waitUntil(
        [&] { return QDateTime::currentMSecsSinceEpoch() > stored(changedId).m_createdUtcMillis; }));
    anns.ask<RenameAttachmentRequest>(changedId, "new.txt");
    EXPECT_NE(summary(), SummaryChecksum(10).calculate(known));

    const QList<EntityPage> pages = bobs.ask<AttachmentPagesRequest>(roomId, 10).attachmentPages().m_pages;
    const QList<EntityPage> knownPages = known.paginate(10);
    // Index 12 lies in the second page (10 to 19), so only that page differs and only its times
    // have to be fetched.
    EXPECT_THAT(pages, ElementsAre(knownPages[0], Ne(knownPages[1]), knownPages[2]));

    // Both ends belong to the range: from index 10 to 19 there are ten entries.
    const EntityIdRange range = EntityIdRange::of(ids[10], ids[19]);
    const auto times = bobs.ask<AttachmentIdToLastModifiedRequest>(roomId, range);
    EXPECT_EQ(times.requestedAttachmentIdRange(), range);
    EXPECT_EQ(times.attachmentIdToLastModifiedMap(),
              attachments()->attachmentIdToLastModifiedMap(roomId, range));
    EXPECT_EQ(times.attachmentIdToLastModifiedMap().size(), 10);
    EXPECT_EQ(bobs.ask<AttachmentsRequest>(PackedIdSet{changedId}).attachments(),
              AttachmentSet{stored(changedId)});

    // Eve is not in the room. She gets empty answers here and not an error.
    EXPECT_THAT(eves.ask<AttachmentSummaryChecksumsRequest>(10).roomIdToChecksumMap(), IsEmpty());
    EXPECT_EQ(
        eves.ask<AttachmentIdToLastModifiedRequest>(roomId, range).attachmentIdToLastModifiedMap().size(), 0);
}

TEST_F(AttachmentRecords, areSentAsFarAsTheyFitIntoOneAnswer)
{
    // Connected clients would be sent an event for each of the 3000 attachments.
    for (TestClient* client : {&anns, &bobs})
        disconnect(*client);
    // This character takes three bytes in UTF-8, so a name has 3000 bytes and 3000 names have
    // about nine million, more than one answer holds.
    const QString threeKilobytes(1000, QChar(u'文'));
    QList<qint64> ids;
    while (ids.size() < 3000)
        ids.append(attachments()->createAttachment(messageId, threeKilobytes, 1).m_attachmentId);

    TestClient& reader = logIn(bob);
    const auto ask = [&](const QList<qint64>& wanted) {
        return reader.ask<AttachmentsRequest>(PackedIdSet(wanted)).attachments().attachmentIds().toList();
    };
    const QList<qint64> first = ask(ids);
    EXPECT_THAT(first.size(), AllOf(Gt(2000), Lt(3000)));
    // The answer is the beginning of the wanted list without gaps. A client can therefore go on by
    // asking for what follows the last one it got.
    EXPECT_EQ(first + ask(ids.mid(first.size())), ids);
}

TEST_F(AttachmentRecords, areRefusedAllTogetherIfTheClientMayNotHaveOne)
{
    // Written by Eve in a room that Ann is not in.
    const qint64 foreignId =
        attachments()
            ->createAttachment(addTextMessage(eve, addPublicRoom({eve})).m_textMessageId, "a", 1)
            .m_attachmentId;
    const qint64 id = attach(messageId);
    const auto refusalOf = [&](const QList<qint64>& ids) {
        return anns.askForServerError(AttachmentsRequest(1, PackedIdSet(ids)));
    };
    // One bad id spoils the whole request, even for the attachment Ann may have. The text names
    // the first id that was not found, 998, and not 999.
    EXPECT_EQ(refusalOf({id, 998, 999}), "Permission denied: Attachment not found by attachmentId=998.");
    EXPECT_EQ(refusalOf({id, foreignId}), refusalOf({foreignId}));
    // Asking for nothing is no error and gives an empty set.
    EXPECT_EQ(anns.ask<AttachmentsRequest>(PackedIdSet{}).attachments().size(), 0);
}

TEST_F(AttachmentRecords, areReadInSlicesAndAsTheyAreInTheEnd)
{
    for (TestClient* client : {&anns, &bobs})
        disconnect(*client);
    // Enough attachments for the server to need more than one slice.
    QList<qint64> ids;
    while (ids.size() < 10'000)
        ids.append(attachments()->createAttachment(messageId, "a.txt", 1).m_attachmentId);
    TestClient& reader = logIn(bob);
    // The slot runs after this lambda has returned, so it takes its own copy of write. Being a
    // single shot, it does not fire for later messages.
    const auto askWhile = [&](const std::function<void()>& write) {
        // Right after the server has taken the request, and so the first slice of its work.
        QObject::connect(
            server(), &TarnelServer::networkMessage, server(),
            [write](const NetworkMessage&, TcpConnection*) { write(); }, Qt::SingleShotConnection);
        reader.send(AttachmentsRequest(1, PackedIdSet(ids)));
    };

    // The first attachment is changed after the first slice of work. The answer must show its new
    // state and not the one read earlier.
    askWhile([&] { attachments()->updateAttachmentState(ids[0], UploadFailed); });
    const AttachmentSet answer = reader.waitFor<AttachmentsResponse>().attachments();
    EXPECT_EQ(answer.size(), ids.size());
    EXPECT_EQ(answer.first(), stored(ids[0]));

    // Bob leaves the room while his request is being worked on. Having been a member when he asked
    // is not enough, and he gets no part of the answer.
    askWhile([&] {
        engine()->userToRoomRelationEngine()->deleteUserToRoomRelationByUserIdAndRoomId(bob.m_userId,
                                                                                        room.m_roomId);
    });
    EXPECT_THAT(reader.waitFor<ServerErrorEvent>().explanation().toStdString(),
                StartsWith("Permission denied"));
}
