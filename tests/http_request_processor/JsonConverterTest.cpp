/*
 * Checks the JSON that the web API shows for errors, users, rooms, messages, attachments and
 * permissions. The tests build an entity, convert it with toJson and mostly compare the compact
 * text as a whole, so that a field added, renamed or shown by mistake makes them fail. QJsonObject
 * sorts its keys, which is why the expected texts are in alphabetical order.
 */
#include "http_request_processor/json/JsonConverter.h"

#include "http_request_processor/json/JsonResponse.h"
#include "model/attachments/AttachmentSet.h"
#include "support/Test.h"
#include "support/storage/Entities.h"

#include <QJsonDocument>

using JsonConverter::toJson;

namespace {

// With single quotes, so that the expected texts stay readable.
QByteArray textOf(const QJsonObject& json)
{
    return QJsonDocument(json).toJson(QJsonDocument::Compact).replace('"', '\'');
}

// Belongs to the message and room it is given. The size of 5,000,000,000 bytes is beyond 32 bits,
// so a narrower number on the way to JSON would show.
Attachment readyAttachment(qint64 attachmentId, const TextMessage& message)
{
    return Attachment::of(attachmentId, message.m_textMessageId, message.m_roomId,
                          AttachmentState::ReadyForDownloadFromServerToClient, "a.txt", 5'000'000'000,
                          hex("01ab"), AttachmentProperties::of(true), 10, 11);
}

TEST(JsonResponse, isOkWithoutAnError)
{
    EXPECT_TRUE(JsonResponse::noError().isOk());
    EXPECT_FALSE(JsonResponse::notFound().isOk());
    // Parses each body back before comparing, so its spacing does not matter.
    for (const auto& [response, text] :
         {std::pair{JsonResponse::pathParseError(), "Path Parse Error"},
          {JsonResponse::wrongResponseTypeError(), "Wrong Response Type Error"}})
        EXPECT_EQ(textOf(QJsonDocument::fromJson(response.body()).object()),
                  QString("{'errorText':'%1','httpStatusCode':400}").arg(text).toUtf8());
}

TEST(JsonConverter, showsAUserWithoutHisHashAndProperties)
{
    // The expected text has no key for the hash or the properties. The times follow from the id: 7
    // gives 7000 and 7001.
    User user = makeUser(7, "ann");
    user.m_isAdmin = true;
    user.m_status = UserStatus::Suspended;
    EXPECT_EQ(textOf(toJson(user)),
              "{'createdUtc':7000,'displayName':'ann','isAdmin':true,"
              "'lastModifiedUtc':7001,'status':'Suspended','userId':7,'userName':'ann'}");
}

TEST(JsonConverter, showsTheLastMessageOfARoomOnlyIfThereIsOne)
{
    UserToRoomRelation membership = makeMembership(7, 3);
    membership.m_properties.m_isPinned = true;
    EXPECT_EQ(
        textOf(toJson(makeRoom(3), membership, "Lobby", 2, IdAndTime{9, 9000})),
        "{'createdUtc':3000,'displayName':'Lobby','isArchived':false,'isModerator':false,'isPinned':true,"
        "'lastMessage':{'createdUtc':9000,'messageId':9},'lastModifiedUtc':3001,'roomId':3,"
        "'roomType':'Public','unreadMessageCount':2}");
    // A default IdAndTime stands for a room without messages, and the key is then left out rather
    // than shown as null.
    EXPECT_FALSE(toJson(makeRoom(3), membership, "Lobby", 0, IdAndTime()).contains("lastMessage"));
}

TEST(JsonConverter, showsAMessageWithItsOwnReadyAttachmentsOnly)
{
    TextMessage message = makeMessage(9, 7, 3, "Hello", /*parentId=*/8);
    // Listed with user 7 first, but shown in the order of the user ids.
    message.m_properties.m_textMessageReadTimestamps = {{7, 70}, {2, 20}};
    // Of three attachments one is shown: this one is not ready, and the third is ready but belongs
    // to message 10.
    Attachment unfinished = readyAttachment(2, message);
    unfinished.m_attachmentState = AttachmentState::ChecksumVerificationOnServerSideInProgress;
    const AttachmentSet attachments = {readyAttachment(1, message), unfinished,
                                       readyAttachment(3, makeMessage(10, 7, 3))};

    EXPECT_EQ(textOf(toJson(message, attachments, 4)),
              "{'attachments':[{'attachmentId':1,'attachmentState':'ReadyForDownloadFromServerToClient',"
              "'createdUtc':10,'fileChecksum':'01ab','fileName':'a.txt','fileSize':5000000000,"
              "'hasThumbnail':true,'lastModifiedUtc':11,'roomId':3,'textMessageId':9}],'commentCount':4,"
              "'createdUtc':9000,'lastEditedUtc':0,'lastModifiedUtc':9001,'markupType':'TextPlain',"
              "'messageId':9,'messageType':'Regular','parentMessageId':8,'priority':'Normal',"
              "'readTimestamps':[{'readUtc':20,'userId':2},{'readUtc':70,'userId':7}],'roomId':3,"
              "'text':'Hello','userId':7}");
}

TEST(JsonConverter, showsIssueAndMeetingPropertiesByTheTypeOfTheMessage)
{
    TextMessage message = makeMessage(9, 7, 3);
    // Both kinds of properties are filled in at once, so the type of the message alone decides
    // which of them is shown.
    message.m_properties.m_issueType = IssueType::Bug;
    message.m_properties.m_issueStatus = IssueStatus::ToVerify;
    message.m_properties.m_issueAssignees = {2, 7};
    message.m_properties.m_dateTimeDuration = DateTimeDuration::of(1000, 5'000'000'000);

    message.m_textMessageType = TextMessageType::Issue;
    const QJsonObject issue = toJson(message, {}, 0);
    EXPECT_EQ(textOf(issue["issueProperties"].toObject()),
              "{'assignees':[2,7],'status':'ToVerify','type':'Bug'}");
    EXPECT_FALSE(issue.contains("meetingProperties"));

    message.m_textMessageType = TextMessageType::Meeting;
    const QJsonObject meeting = toJson(message, {}, 0);
    EXPECT_EQ(textOf(meeting["meetingProperties"].toObject()), "{'duration':5000000000,'timeUtc':1000}");
    EXPECT_FALSE(meeting.contains("issueProperties"));
}

TEST(JsonConverter, showsEachPermissionButTheLastUnderItsOwnKey)
{
    // Derives the JSON keys from the names of the C++ fields. Names and fields must agree in
    // number and order, as each field visited takes the next name.
    QStringList names = QString(RoomPermissions::fieldNames).remove("m_").remove("Text").split(", ");
    RoomPermissions permissions; // all inherited, which is shown as false
    forEachField(permissions.fields(), [&](PermissionState& state) {
        state = PermissionState::Granted;
        const QJsonObject json = toJson(permissions);
        // Takes the grant back before the next field, so that no two are granted at a time.
        state = PermissionState::Denied;

        QStringList granted = json.keys();
        granted.removeIf([&](const QString& key) { return !json[key].toBool(); });
        const QString name = names.takeFirst();
        // When the last name has been taken, no key may be true, as the last permission is not
        // shown.
        EXPECT_EQ(granted, names.isEmpty() ? QStringList() : QStringList{name});
        EXPECT_EQ(json.size(), 24);
    });
}

} // namespace
