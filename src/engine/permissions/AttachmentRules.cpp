/*
 * Decides on attaching, uploading, changing and downloading files. Most rules first find the
 * attachment or its message and deny if it is missing, then look at the role or authorship, and at
 * the room's permissions last. Whether the message is a comment selects which variant of a room
 * permission applies. Moving and downloading are put together from other rules.
 */
#include "engine/permissions/AttachmentRules.h"

#include "engine/permissions/Denials.h"
#include "engine/permissions/RoomRules.h"
#include "model/attachments/Attachment.h"
#include "model/messages/TextMessage.h"
#include "model/permissions/RoomPermissions.h"

Permission mayAttachToNewTextMessage(const Asker& asker, qint64 roomId, bool isInDiscussion)
{
    if (!asker.isMemberOf(roomId))
        return denials::notAMember(asker.userId(), roomId);
    return Permission::grantedIf(
        asker.permissionsIn(roomId).canSendFilesIntoRoom(isInDiscussion).isGranted());
}

// Membership comes before the roles, so even an active admin is denied in a room he has not
// joined. It also keeps isRoomModerator from logging a stranger.
Permission mayAttachToExistingTextMessage(const Asker& asker, qint64 textMessageId)
{
    const TextMessage message = asker.findTextMessage(textMessageId);
    if (message.isNull())
        return denials::noSuchTextMessage(textMessageId);
    if (!asker.isMemberOf(message.m_roomId))
        return denials::notAMember(asker.userId(), message.m_roomId);
    // Admins and moderators pass here without being the author, and the room permissions below are
    // not asked for them.
    if (asker.isActiveAdmin() || asker.isRoomModerator(message.m_roomId))
        return Permission::granted();
    if (message.m_userId != asker.userId())
        return denials::notTheAuthor();

    const RoomPermissions permissions = asker.permissionsIn(message.m_roomId);
    // Adding a file changes the message, so its author needs both rights. With the right to attach
    // but not to edit, he is denied here, with a text that explains why.
    if (!permissions.canEditOrDeleteOwnTextMessages(message.isComment()).isGranted()) {
        return Permission::denied("Since there is no permission to update a text message, "
                                  "there is no permission to add an attachment to it.");
    }
    return Permission::grantedIf(
        permissions.canAttachOrDeleteFilesInOwnTextMessages(message.isComment()).isGranted());
}

// The message is loaded only to learn whether it is a comment; its author plays no part.
Permission mayUploadAttachment(const Asker& asker, qint64 attachmentId)
{
    const Attachment attachment = asker.findAttachment(attachmentId);
    if (attachment.isNull())
        return denials::noSuchAttachment(attachmentId);
    const TextMessage message = asker.findTextMessage(attachment.m_textMessageId);
    if (message.isNull())
        return denials::noSuchTextMessage(attachment.m_textMessageId);

    const RoomPermissions permissions = asker.permissionsIn(attachment.m_roomId);
    // One right is enough, because the attachment may belong to a newly sent message or have been
    // added to an older one, and each way has its own right.
    return Permission::grantedIf(
        permissions.canSendFilesIntoRoom(message.isComment()).isGranted()
        || permissions.canAttachOrDeleteFilesInOwnTextMessages(message.isComment()).isGranted());
}

// Unlike attaching, this does not ask for membership first, so an active admin passes without
// having joined the room.
Permission mayRenameOrDeleteAttachment(const Asker& asker, qint64 attachmentId)
{
    const Attachment attachment = asker.findAttachment(attachmentId);
    if (attachment.isNull())
        return denials::noSuchAttachment(attachmentId);
    const TextMessage message = asker.findTextMessage(attachment.m_textMessageId);
    if (message.isNull())
        return denials::noSuchTextMessage(attachment.m_textMessageId);

    if (asker.isActiveAdmin() || asker.isRoomModerator(message.m_roomId))
        return Permission::granted();
    if (message.m_userId != asker.userId())
        return Permission::denied("The requester user is not the owner of this attachment");

    const RoomPermissions permissions = asker.permissionsIn(attachment.m_roomId);
    return Permission::grantedIf(
        permissions.canAttachOrDeleteFilesInOwnTextMessages(message.isComment()).isGranted());
}

// Moving takes a file from one message and adds it to another, so both rules must agree. The
// target is checked only if the source is granted. Just the yes or no is passed on: the reason of
// either denial is lost.
Permission mayMoveAttachment(const Asker& asker, qint64 attachmentId, qint64 targetTextMessageId)
{
    return Permission::grantedIf(mayRenameOrDeleteAttachment(asker, attachmentId).isGranted()
                                 && mayAttachToExistingTextMessage(asker, targetTextMessageId).isGranted());
}

// The attachment knows its room, so the message is not needed, and reading the room's content
// decides.
Permission mayDownloadAttachment(const Asker& asker, qint64 attachmentId)
{
    const Attachment attachment = asker.findAttachment(attachmentId);
    if (attachment.isNull())
        return denials::noSuchAttachment(attachmentId);
    return mayReadRoomContent(asker, attachment.m_roomId);
}

// Stops at the first denial in the order of the set and returns it with its reason. An empty set
// is granted.
Permission mayDownloadAttachments(const Asker& asker, const FlatSet<qint64>& attachmentIds)
{
    for (const qint64 attachmentId : attachmentIds) {
        if (Permission permission = mayDownloadAttachment(asker, attachmentId); permission.isDenied())
            return permission;
    }
    return Permission::granted();
}
