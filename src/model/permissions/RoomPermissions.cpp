#include "model/permissions/RoomPermissions.h"

namespace {

// Nearly every room and membership inherits everything, so these bytes are made once and recognised whole.
const QByteArray& allInheritedBytes()
{
    static const QByteArray bytes = RoomPermissions().KeyedRecord::toByteArray();
    return bytes;
}

} // namespace

const PermissionState& RoomPermissions::canSendTextMessages(bool isInDiscussion) const
{
    return isInDiscussion ? m_canSendTextMessagesInDiscussion : m_canSendTextMessagesInMainThread;
}

const PermissionState& RoomPermissions::canEditOrDeleteOwnTextMessages(bool isInDiscussion) const
{
    return isInDiscussion ? m_canEditOrDeleteOwnTextMessagesInDiscussion
                          : m_canEditOrDeleteOwnTextMessagesInMainThread;
}

const PermissionState& RoomPermissions::canAttachOrDeleteFilesInOwnTextMessages(bool isInDiscussion) const
{
    return isInDiscussion ? m_canAttachOrDeleteFilesInOwnTextMessagesInDiscussion
                          : m_canAttachOrDeleteFilesInOwnTextMessagesInMainThread;
}

const PermissionState& RoomPermissions::canSendFilesIntoRoom(bool isInDiscussion) const
{
    return isInDiscussion ? m_canSendFilesIntoRoomInDiscussion : m_canSendFilesIntoRoomInMainThread;
}

const PermissionState& RoomPermissions::canReactToTextMessagesWithEmoji(bool isInDiscussion) const
{
    return isInDiscussion ? m_canReactToTextMessagesWithEmojiInDiscussion
                          : m_canReactToTextMessagesWithEmojiInMainThread;
}

const PermissionState& RoomPermissions::uiCanSeeWhoReadTextMessage(bool isInDiscussion) const
{
    return isInDiscussion ? m_uiCanSeeWhoReadTextMessageInDiscussion
                          : m_uiCanSeeWhoReadTextMessageInMainThread;
}

QString RoomPermissions::toString() const
{
    ToStringHelper text = ToStringHelper::forMethod(Q_FUNC_INFO);
    QStringList names = QString(fieldNames).split(", ");
    for (const PermissionState state : states())
        text.append(names.takeFirst(), int(state.value()));
    return text.toString();
}

QByteArray RoomPermissions::toByteArray() const
{
    return *this == RoomPermissions() ? allInheritedBytes() : KeyedRecord::toByteArray();
}

bool RoomPermissions::fromByteArray(const QByteArray& bytes, RoomPermissions* permissions)
{
    if (bytes != allInheritedBytes())
        return readStates(bytes, permissions);
    *permissions = RoomPermissions();
    return true;
}

RoomPermissions RoomPermissions::fromByteArray(const QByteArray& bytes)
{
    RoomPermissions permissions;
    fromByteArray(bytes, &permissions);
    return permissions;
}
