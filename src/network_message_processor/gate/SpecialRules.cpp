/*
 * Decides requests for which one fixed permission rule is not enough. Rewriting and attaching look
 * up the message first, and its state selects the permission rule or the arguments it gets. Where
 * the message is missing, these two are denied, while a reaction is let through. A post is judged
 * by its own content, without a lookup.
 */
#include "network_message_processor/gate/SpecialRules.h"

#include "client_server_protocol/messages/TextMessages.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/permissions/AttachmentRules.h"
#include "engine/permissions/Denials.h"
#include "engine/permissions/TextMessageRules.h"
#include "model/permissions/RoomPermissions.h"
#include "model/users/User.h"

namespace gate {

Permission mayListSessions(const Asker& asker, qint64 targetUserId)
{
    return Permission::grantedIf(targetUserId == asker.userId() || asker.findUser(asker.userId()).m_isAdmin);
}

Permission mayPost(const Asker& asker, const client_server_protocol::CreateTextMessageRequest& request)
{
    const bool isInDiscussion = TextMessage::isParentTextMessageIdDefined(request.parentTextMessageId());
    // An empty text needs both rights: a denial for files is returned at once, but a grant still
    // goes on to the check for writing messages below.
    if (request.text().isEmpty()) {
        Permission forFiles = mayAttachToNewTextMessage(asker, request.roomId(), isInDiscussion);
        if (forFiles.isDenied())
            return forFiles;
    }
    return mayCreateTextMessage(asker, request.roomId(), isInDiscussion, request.textMessageType());
}

Permission mayRewrite(const Asker& asker, qint64 textMessageId, TextMessageType type)
{
    const TextMessage message = asker.findTextMessage(textMessageId);
    if (message.isNull())
        return denials::noSuchTextMessage(textMessageId);
    // The type is handed on only if it differs from the stored one, so an edit that keeps it is
    // not judged as a change of type.
    return message.m_textMessageType == type ? mayUpdateTextMessage(asker, textMessageId)
                                             : mayUpdateTextMessage(asker, textMessageId, type);
}

Permission mayReact(const Asker& asker, qint64 textMessageId)
{
    const TextMessage message = asker.findTextMessage(textMessageId);
    if (message.isNull())
        return Permission::granted();
    const RoomPermissions permissions = asker.permissionsIn(message.m_roomId);
    // Only the yes or no of the room's permission is passed on, not the reason that came with it.
    return Permission::grantedIf(
        permissions.canReactToTextMessagesWithEmoji(message.isComment()).isGranted());
}

Permission mayDownloadFirstAttachment(const Asker& asker, const FlatSet<qint64>& attachmentIds)
{
    // An empty set has no first id to ask about, and nothing to download, so it passes.
    return attachmentIds.isEmpty() ? Permission::granted()
                                   : mayDownloadAttachment(asker, attachmentIds.first());
}

TextMessage findTextMessageToAttachTo(const Asker& asker, qint64 roomId, qint64 textMessageId)
{
    if (textMessageId == OwnLatestTextMessageId)
        return asker.engine()->textMessageEngine()->lastTextMessageByUserIdAndRoomId(asker.userId(), roomId);
    return asker.findTextMessage(textMessageId);
}

Permission mayAttach(const Asker& asker, qint64 roomId, qint64 textMessageId, qint64 nowUtcMillis)
{
    const TextMessage message = findTextMessageToAttachTo(asker, roomId, textMessageId);
    if (message.isNull())
        return denials::noSuchTextMessage(textMessageId);

    // With now at 100,000, creation times from 85,001 to 100,000 count as new. A time later than
    // now does not.
    const bool isNew = message.m_createdUtcMillis >= nowUtcMillis - NewTextMessageMaxAgeMs
                       && message.m_createdUtcMillis <= nowUtcMillis;
    // An own message without text qualifies at any age. The room comes from the message found,
    // since the roomId of the request need not match it.
    if (message.m_userId == asker.userId() && (isNew || message.m_text.isEmpty()))
        return mayAttachToNewTextMessage(asker, message.m_roomId, message.isComment());

    // With the id as it was sent, for which OwnLatestTextMessageId is refused: whoever adds a file to an
    // older message has to name that.
    return mayAttachToExistingTextMessage(asker, textMessageId);
}

} // namespace gate
