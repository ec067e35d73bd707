#include "http_request_processor/json/JsonConverter.h"

#include "model/attachments/AttachmentSet.h"
#include "model/messages/TextMessage.h"
#include "model/rooms/Room.h"
#include "model/rooms/UserToRoomRelation.h"
#include "model/users/User.h"

namespace JsonConverter {

QJsonObject toJson(const Room& room, const UserToRoomRelation& membership, const QString& displayName,
                   int unreadMessageCount, const IdAndTime& lastMessage)
{
    QJsonObject json = {
        {"roomId", room.m_roomId},
        {"roomType", room.m_roomType.name()},
        {"displayName", displayName},
        {"createdUtc", room.m_createdUtcMillis},
        {"lastModifiedUtc", room.m_lastModifiedUtcMillis},
        {"unreadMessageCount", unreadMessageCount},
        {"isArchived", membership.m_properties.m_isArchived},
        {"isPinned", membership.m_properties.m_isPinned},
        {"isModerator", membership.m_properties.m_isModerator},
    };
    if (lastMessage.id != 0) {
        json.insert("lastMessage",
                    QJsonObject{{"messageId", lastMessage.id}, {"createdUtc", lastMessage.utcMillis}});
    }
    return json;
}

QJsonObject toJson(const User& user)
{
    return {
        {"userId", user.m_userId},
        {"userName", user.m_userName},
        {"displayName", user.displayName()},
        {"status", user.m_status.name()},
        {"isAdmin", user.m_isAdmin},
        {"createdUtc", user.m_createdUtcMillis},
        {"lastModifiedUtc", user.m_lastModifiedUtcMillis},
    };
}

QJsonObject toJson(const TextMessage& message, const AttachmentSet& attachments, int commentCount)
{
    QJsonArray readyAttachments;
    for (const Attachment& attachment : attachments) {
        if (attachment.m_textMessageId == message.m_textMessageId
            && attachment.m_attachmentState == AttachmentState::ReadyForDownloadFromServerToClient)
            readyAttachments.append(toJson(attachment));
    }

    const TextMessageProperties& properties = message.m_properties;
    QJsonObject json = {
        {"messageId", message.m_textMessageId},
        {"userId", message.m_userId},
        {"roomId", message.m_roomId},
        {"markupType", message.m_textMarkupType.name()},
        {"text", message.m_text},
        {"priority", properties.m_priority.name()},
        {"messageType", message.m_textMessageType.name()},
        {"parentMessageId", message.m_parentTextMessageId},
        {"readTimestamps", readTimestampsToJson(properties.m_textMessageReadTimestamps)},
        {"createdUtc", message.m_createdUtcMillis},
        {"lastModifiedUtc", message.m_lastModifiedUtcMillis},
        {"lastEditedUtc", properties.m_lastEditedUtcMillis},
        {"attachments", readyAttachments},
        {"commentCount", commentCount},
    };
    if (message.m_textMessageType == TextMessageType::Issue)
        json.insert("issueProperties", issuePropertiesToJson(properties));
    if (message.m_textMessageType == TextMessageType::Meeting)
        json.insert("meetingProperties", meetingPropertiesToJson(properties));
    return json;
}

QJsonObject toJson(const Attachment& attachment)
{
    return {
        {"attachmentId", attachment.m_attachmentId},
        {"textMessageId", attachment.m_textMessageId},
        {"roomId", attachment.m_roomId},
        {"attachmentState", attachment.m_attachmentState.name()},
        {"fileName", attachment.m_fileName},
        {"fileSize", attachment.m_fileSize},
        {"fileChecksum", QString::fromLatin1(attachment.m_fileChecksum.toHex())},
        {"hasThumbnail", attachment.m_properties.m_hasThumbnail},
        {"createdUtc", attachment.m_createdUtcMillis},
        {"lastModifiedUtc", attachment.m_lastModifiedUtcMillis},
    };
}

// Spelled out, since web clients rely on these keys whatever the fields come to be called. They are not told
// of m_uiCanSeeUserPresenceStatuses.
QJsonObject toJson(const RoomPermissions& permissions)
{
    using P = RoomPermissions;
    // clang-format off
    static constexpr std::pair<const char*, PermissionState P::*> Keys[] = {
        {"canSendMessagesInMainThread",            &P::m_canSendTextMessagesInMainThread},
        {"canSendMessagesInDiscussion",            &P::m_canSendTextMessagesInDiscussion},
        {"canEditOrDeleteOwnMessagesInMainThread", &P::m_canEditOrDeleteOwnTextMessagesInMainThread},
        {"canEditOrDeleteOwnMessagesInDiscussion", &P::m_canEditOrDeleteOwnTextMessagesInDiscussion},
        {"canAttachOrDeleteFilesInOwnMessagesInMainThread",
                                                   &P::m_canAttachOrDeleteFilesInOwnTextMessagesInMainThread},
        {"canAttachOrDeleteFilesInOwnMessagesInDiscussion",
                                                   &P::m_canAttachOrDeleteFilesInOwnTextMessagesInDiscussion},
        {"canSendFilesIntoRoomInMainThread",       &P::m_canSendFilesIntoRoomInMainThread},
        {"canSendFilesIntoRoomInDiscussion",       &P::m_canSendFilesIntoRoomInDiscussion},
        {"canReactToMessagesWithEmojiInMainThread", &P::m_canReactToTextMessagesWithEmojiInMainThread},
        {"canReactToMessagesWithEmojiInDiscussion", &P::m_canReactToTextMessagesWithEmojiInDiscussion},
        {"canChangePropertiesOfUnrelatedIssues",   &P::m_canChangePropertiesOfUnrelatedIssues},
        {"canRecordMeetings",                      &P::m_canRecordMeetings},
        {"canUseIntercom",                         &P::m_canUseIntercom},
        {"canIntercomListen",                      &P::m_canIntercomListen},
        {"canIntercomTalk",                        &P::m_canIntercomTalk},
        {"canIntercomWatchVideo",                  &P::m_canIntercomWatchVideo},
        {"canIntercomStreamVideo",                 &P::m_canIntercomStreamVideo},
        {"canShareScreen",                         &P::m_canShareScreen},
        {"canSendNudge",                           &P::m_canSendNudge},
        {"uiCanSeeWhoReadMessageInMainThread",     &P::m_uiCanSeeWhoReadTextMessageInMainThread},
        {"uiCanSeeWhoReadMessageInDiscussion",     &P::m_uiCanSeeWhoReadTextMessageInDiscussion},
        {"uiCanSeeRoomSidebar",                    &P::m_uiCanSeeRoomSidebar},
        {"canCreateIssues",                        &P::m_canCreateIssues},
        {"canCreateMeetings",                      &P::m_canCreateMeetings},
    };
    // clang-format on

    QJsonObject json;
    for (const auto& [key, permission] : Keys)
        json.insert(QLatin1String(key), (permissions.*permission).isGranted());
    return json;
}

QJsonObject issuePropertiesToJson(const TextMessageProperties& properties)
{
    QJsonArray assignees;
    for (const qint64 userId : properties.m_issueAssignees)
        assignees.append(userId);
    return {
        {"type", properties.m_issueType.name()},
        {"status", properties.m_issueStatus.name()},
        {"assignees", assignees},
    };
}

QJsonObject meetingPropertiesToJson(const TextMessageProperties& properties)
{
    return {
        {"timeUtc", properties.m_dateTimeDuration.m_dateTimeUtcMillis},
        {"duration", properties.m_dateTimeDuration.m_durationMillis},
    };
}

QJsonArray readTimestampsToJson(const TextMessageReadTimestamps& timestamps)
{
    QJsonArray json;
    for (const auto& [userId, readUtcMillis] : timestamps)
        json.append(QJsonObject{{"userId", userId}, {"readUtc", readUtcMillis}});
    return json;
}

} // namespace JsonConverter
