/*
 * Decides who may write, change and delete messages, and who may set the properties of issues.
 * Messages that exist are looked up first, and their room, author and place in a discussion feed
 * the checks. Two helpers carry the common part: one for what a message type demands, one for who
 * may touch a given message. Deleting is decided as an update that leaves the type alone.
 */
#include "engine/permissions/TextMessageRules.h"

#include "engine/permissions/Denials.h"
#include "model/messages/TextMessage.h"
#include "model/permissions/RoomPermissions.h"
#include "model/users/User.h"

namespace {

// Gives only the extra demands of a type; the right to send or to edit is checked by the callers.
Permission mayUseType(const Asker& asker, TextMessageType type, qint64 roomId, bool isInDiscussion)
{
    if (type == TextMessageType::Issue)
        return mayCreateIssues(asker, roomId);
    if (type == TextMessageType::Meeting)
        return mayCreateMeetings(asker, roomId, isInDiscussion);
    return Permission::granted();
}

Permission mayEditOrDelete(const Asker& asker, const TextMessage& message)
{
    // Moderators and administrators may touch anybody's message, and their own without the
    // permission asked for below.
    if (asker.isActiveAdmin() || asker.isRoomModerator(message.m_roomId))
        return Permission::granted();
    if (message.m_userId != asker.userId())
        return denials::notTheAuthor();
    // The author needs the permission for the place of his message: main thread and discussion
    // have one each.
    return Permission::grantedIf(asker.permissionsIn(message.m_roomId)
                                     .canEditOrDeleteOwnTextMessages(message.isComment())
                                     .isGranted());
}

} // namespace

Permission mayCreateIssues(const Asker& asker, qint64 roomId)
{
    return Permission::grantedIf(asker.permissionsIn(roomId).m_canCreateIssues.isGranted());
}

Permission mayCreateMeetings(const Asker& asker, qint64 roomId, bool isInDiscussion)
{
    if (isInDiscussion)
        return Permission::denied("Creating meetings in discussion is forbidden");
    return Permission::grantedIf(asker.permissionsIn(roomId).m_canCreateMeetings.isGranted());
}

Permission mayCreateTextMessage(const Asker& asker, qint64 roomId, bool isInDiscussion, TextMessageType type)
{
    // The type comes first, so its reason wins: a meeting in a discussion is denied with that
    // explanation even if the asker may not send there at all.
    if (Permission forType = mayUseType(asker, type, roomId, isInDiscussion); forType.isDenied())
        return forType;
    return Permission::grantedIf(asker.permissionsIn(roomId).canSendTextMessages(isInDiscussion).isGranted());
}

Permission mayUpdateTextMessage(const Asker& asker, qint64 textMessageId,
                                std::optional<TextMessageType> newType)
{
    const TextMessage message = asker.findTextMessage(textMessageId);
    if (message.isNull())
        return denials::noSuchTextMessage(textMessageId);
    // No new type means that only the content changes or the message goes, so the type's demands
    // do not apply.
    if (!newType)
        return mayEditOrDelete(asker, message);

    if (*newType == message.m_textMessageType)
        return Permission::denied("Text message is already has the same text message type");
    // Both must agree, and the type is asked first. Turning a comment into a meeting is therefore
    // denied even to an administrator, as meetings are barred from discussions.
    const Permission forType = mayUseType(asker, *newType, message.m_roomId, message.isComment());
    return forType.isDenied() ? forType : mayEditOrDelete(asker, message);
}

Permission mayDeleteTextMessage(const Asker& asker, qint64 textMessageId)
{
    return mayUpdateTextMessage(asker, textMessageId);
}

Permission maySetIssueProperty(const Asker& asker, qint64 textMessageId)
{
    const TextMessage message = asker.findTextMessage(textMessageId);
    if (message.isNull())
        return denials::noSuchTextMessage(textMessageId);
    if (asker.findUser(asker.userId()).isNull())
        return denials::noSuchUser(asker.userId());
    // Holds for administrators too, and precedes the edit check, which would let them through
    // without a membership.
    if (!asker.isMemberOf(message.m_roomId))
        return denials::notAMember(asker.userId(), message.m_roomId);
    // Its denial is not final and its reason is dropped: the wider rules for issues follow.
    if (mayEditOrDelete(asker, message).isGranted())
        return Permission::granted();

    if (message.m_textMessageType != TextMessageType::Issue)
        return Permission::denied("Issue expected");
    // The author gets here when he lacks the permission to edit his own messages; he may still set
    // the properties of his issue, as may its assignees.
    if (message.m_userId == asker.userId() || message.m_properties.m_issueAssignees.contains(asker.userId()))
        return Permission::granted();
    // Left are members who neither wrote the issue nor are assigned to it.
    return Permission::grantedIf(
        asker.permissionsIn(message.m_roomId).m_canChangePropertiesOfUnrelatedIssues.isGranted());
}
