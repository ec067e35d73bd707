// What a member may do in a room. The server has a basic set for each type of room; a public room has a
// specific one on top of it, and each of its members a personal one on top of that.
#pragma once

#include "model/permissions/PermissionSet.h"

struct RoomPermissions : PermissionSet<RoomPermissions>
{
    PermissionState m_canSendTextMessagesInMainThread;
    PermissionState m_canSendTextMessagesInDiscussion;
    PermissionState m_canEditOrDeleteOwnTextMessagesInMainThread;
    PermissionState m_canEditOrDeleteOwnTextMessagesInDiscussion;
    PermissionState m_canAttachOrDeleteFilesInOwnTextMessagesInMainThread;
    PermissionState m_canAttachOrDeleteFilesInOwnTextMessagesInDiscussion;
    PermissionState m_canSendFilesIntoRoomInMainThread;
    PermissionState m_canSendFilesIntoRoomInDiscussion;
    PermissionState m_canReactToTextMessagesWithEmojiInMainThread;
    PermissionState m_canReactToTextMessagesWithEmojiInDiscussion;
    PermissionState m_canChangePropertiesOfUnrelatedIssues;
    PermissionState m_canRecordMeetings;
    PermissionState m_canUseIntercom;
    PermissionState m_canIntercomListen;
    PermissionState m_canIntercomTalk;
    PermissionState m_canIntercomWatchVideo;
    PermissionState m_canIntercomStreamVideo;
    PermissionState m_canShareScreen;
    PermissionState m_canSendNudge;
    PermissionState m_uiCanSeeWhoReadTextMessageInMainThread;
    PermissionState m_uiCanSeeWhoReadTextMessageInDiscussion;
    PermissionState m_uiCanSeeRoomSidebar;
    PermissionState m_canCreateIssues;
    PermissionState m_canCreateMeetings;
    PermissionState m_uiCanSeeUserPresenceStatuses;

    FIELDS(m_canSendTextMessagesInMainThread, m_canSendTextMessagesInDiscussion,
           m_canEditOrDeleteOwnTextMessagesInMainThread, m_canEditOrDeleteOwnTextMessagesInDiscussion,
           m_canAttachOrDeleteFilesInOwnTextMessagesInMainThread,
           m_canAttachOrDeleteFilesInOwnTextMessagesInDiscussion, m_canSendFilesIntoRoomInMainThread,
           m_canSendFilesIntoRoomInDiscussion, m_canReactToTextMessagesWithEmojiInMainThread,
           m_canReactToTextMessagesWithEmojiInDiscussion, m_canChangePropertiesOfUnrelatedIssues,
           m_canRecordMeetings, m_canUseIntercom, m_canIntercomListen, m_canIntercomTalk,
           m_canIntercomWatchVideo, m_canIntercomStreamVideo, m_canShareScreen, m_canSendNudge,
           m_uiCanSeeWhoReadTextMessageInMainThread, m_uiCanSeeWhoReadTextMessageInDiscussion,
           m_uiCanSeeRoomSidebar, m_canCreateIssues, m_canCreateMeetings, m_uiCanSeeUserPresenceStatuses)

    // Of each pair, the one that applies where a message stands.
    const PermissionState& canSendTextMessages(bool isInDiscussion) const;
    const PermissionState& canEditOrDeleteOwnTextMessages(bool isInDiscussion) const;
    const PermissionState& canAttachOrDeleteFilesInOwnTextMessages(bool isInDiscussion) const;
    const PermissionState& canSendFilesIntoRoom(bool isInDiscussion) const;
    const PermissionState& canReactToTextMessagesWithEmoji(bool isInDiscussion) const;
    const PermissionState& uiCanSeeWhoReadTextMessage(bool isInDiscussion) const;

    // With the numbers of the states, not their names.
    QString toString() const;

    QByteArray toByteArray() const;

    // Unreadable bytes are logged. They leave the set untouched, or give one that is all Inherited.
    static bool fromByteArray(const QByteArray& bytes, RoomPermissions* permissions);
    static RoomPermissions fromByteArray(const QByteArray& bytes);
};

class RoomPermissionsChain : public PermissionSetChain<RoomPermissions>
{
public:
    void append(const RoomPermissions& permissions, bool isRestricting)
    {
        m_levels.append({permissions, isRestricting});
    }
};
