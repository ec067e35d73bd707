/*
 * Keeps the attachment records in step with their messages and announces each change to them. The
 * public methods first read what is stored and refuse what does not fit, then go through insert or
 * update, which write to the storage before they announce, so a listener finds the new state
 * there. A record must have the room of its message; checkFitsItsTextMessage guards this where the
 * caller supplies the whole record, and elsewhere the room is copied from the message. The
 * modification times matter as well, since broughtUpToDate recognizes a change by them.
 */
#include "engine/attachments/AttachmentEngine.h"

#include "common/TimeUtil.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/EngineEvents.h"
#include "engine/attachments/AttachmentTaskEngines.h"
#include "engine/rooms/RoomEngine.h"
#include "storage/AttachmentDao.h"
#include "storage/AttachmentDownloadTaskDao.h"
#include "storage/AttachmentUploadTaskDao.h"
#include "storage/Storage.h"
#include "storage/TextMessageDao.h"

#include <QDateTime>

namespace {

// refuse appends a space and the id to this.
constexpr char AttachmentNotFoundText[] = "Attachment not found by attachmentId=";

} // namespace

Attachment AttachmentEngine::createAttachment(qint64 textMessageId, const QString& fileName, qint64 fileSize)
{
    const TextMessage message = m_storage->textMessageDao()->findTextMessageByTextMessageId(textMessageId);
    if (message.isNull()) {
        refuse("TextMessage not found by textMessageId=", textMessageId);
        return {};
    }

    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    // The room comes from the message just read, so this way needs no checkFitsItsTextMessage.
    // Both times start out equal.
    const Attachment attachment = Attachment::of(
        m_storage->attachmentDao()->nextAttachmentId(), textMessageId, message.m_roomId,
        AttachmentState::Initial, fileName, fileSize, QByteArray(), AttachmentProperties(), now, now);
    insert(attachment, /*isNewlyCreated=*/true);
    return attachment;
}

bool AttachmentEngine::createAttachment(const Attachment& attachment, bool isNewlyCreated)
{
    // An id that is already taken is refused, never overwritten.
    if (!findAttachmentByAttachmentId(attachment.m_attachmentId).isNull())
        return refuse("Attachment already exists with attachmentId=", attachment.m_attachmentId);
    if (!checkFitsItsTextMessage(attachment))
        return false;

    insert(attachment, isNewlyCreated);
    return true;
}

bool AttachmentEngine::updateAttachment(const Attachment& attachment)
{
    const Attachment stored = findAttachmentByAttachmentId(attachment.m_attachmentId);
    if (stored.isNull())
        return refuse(AttachmentNotFoundText, attachment.m_attachmentId);

    // With the same keys the record is overwritten in place, and listeners hear of one update.
    if (Attachment::isEqualByDatabaseKeys(attachment, stored)) {
        update(attachment, stored);
        return true;
    }

    // Checked before the deletion: createAttachment would refuse a misfit too, but by then the old
    // record would be gone.
    if (!checkFitsItsTextMessage(attachment))
        return false;
    deleteAttachmentByAttachmentId(attachment.m_attachmentId);
    // The id is free again after the deletion, so the check for duplicates lets it pass. Listeners
    // hear of a deletion and then of a creation with the same id.
    return createAttachment(attachment, /*isNewlyCreated=*/true);
}

bool AttachmentEngine::updateAttachmentState(qint64 attachmentId, AttachmentState state)
{
    const Attachment stored = findAttachmentByAttachmentId(attachmentId);
    if (stored.isNull())
        return refuse(AttachmentNotFoundText, attachmentId);
    // Counts as success, but writes nothing, announces nothing and leaves the modification time
    // alone.
    if (stored.m_attachmentState == state) {
        qDebug() << "Nothing to do";
        return true;
    }

    Attachment changed = stored;
    changed.m_attachmentState = state;
    // The time has to change with the state, or broughtUpToDate would take an older copy for
    // current.
    changed.m_lastModifiedUtcMillis = TimeUtil::timeOfNextChange(changed.m_lastModifiedUtcMillis);
    update(changed, stored);
    return true;
}

bool AttachmentEngine::moveAttachmentToAnotherTextMessage(qint64 attachmentId, qint64 textMessageId)
{
    const Attachment stored = findAttachmentByAttachmentId(attachmentId);
    if (stored.isNull())
        return refuse(EngineError::msgAttachmentNotFoundByAttachmentId(attachmentId));
    const TextMessage target = m_storage->textMessageDao()->findTextMessageByTextMessageId(textMessageId);
    if (target.isNull())
        return refuse(EngineError::msgTextMessageNotFoundByTextMessageId(textMessageId));

    Attachment moved = stored;
    moved.m_textMessageId = textMessageId;
    // The room must follow the message, or the record would break the rule that
    // checkFitsItsTextMessage keeps.
    moved.m_roomId = target.m_roomId;
    moved.m_lastModifiedUtcMillis = TimeUtil::timeOfNextChange(moved.m_lastModifiedUtcMillis);
    // Calls update directly, because updateAttachment would delete and create the record when its
    // message changes.
    update(moved, stored);
    return true;
}

bool AttachmentEngine::deleteAttachmentByAttachmentId(qint64 attachmentId)
{
    const Attachment stored = findAttachmentByAttachmentId(attachmentId);
    if (stored.isNull())
        return refuse(AttachmentNotFoundText, attachmentId);

    // Goes straight to the storage. deleteTransferTasksByAttachmentIds uses the task engines
    // instead, which announce each task.
    m_storage->attachmentUploadTaskDao()->deleteAttachmentUploadTaskByAttachmentId(attachmentId);
    m_storage->attachmentDownloadTaskDao()->deleteAttachmentDownloadTaskByAttachmentId(attachmentId);
    m_storage->attachmentDao()->deleteAttachmentByAttachmentId(attachmentId);
    // Uses the copy read at the start, as the record can no longer be asked for its message.
    announce(AttachmentDeletedEngineEvent(attachmentId, stored.m_textMessageId));
    return true;
}

void AttachmentEngine::deleteTransferTasksByAttachmentIds(const FlatSet<qint64>& attachmentIds)
{
    m_engine->attachmentUploadTaskEngine()->deleteTasksByAttachmentIds(attachmentIds);
    m_engine->attachmentDownloadTaskEngine()->deleteTasksByAttachmentIds(attachmentIds);
}

Attachment AttachmentEngine::findAttachmentByAttachmentId(qint64 attachmentId) const
{
    return m_storage->attachmentDao()->findAttachmentByAttachmentId(attachmentId);
}

AttachmentSet AttachmentEngine::attachmentsByTextMessageId(qint64 textMessageId) const
{
    return m_storage->attachmentDao()->selectAttachmentsByTextMessageId(textMessageId);
}

AttachmentSet AttachmentEngine::nextAttachments(qint64 textMessageId, qint64 afterAttachmentId,
                                                int maxCount) const
{
    return m_storage->attachmentDao()->selectNextAttachments(textMessageId, afterAttachmentId, maxCount);
}

AttachmentSet AttachmentEngine::attachmentsByAttachmentIds(const FlatSet<qint64>& attachmentIds) const
{
    return m_storage->attachmentDao()->selectAttachmentsByAttachmentIds(attachmentIds);
}

// Compares each attachment with the current times of its room. If the copy has time 100 and the
// map 100, it stays; if the map has 120, it is read again; if the id is missing, it is dropped.
// That also drops one that has moved to another room meanwhile, even if the user is in that room
// too.
QList<Attachment> AttachmentEngine::broughtUpToDate(QList<Attachment> attachments, qint64 userId) const
{
    qint64 roomId = 0;
    EntityIdToLastModifiedMap times; // of that room; empty if it is not his
    for (Attachment& attachment : attachments) {
        // The map is loaded whenever the room differs from that of the attachment before. For
        // rooms 5, 5, 7 that makes two loads, for 5, 7, 5 three, so a list grouped by room is
        // cheaper.
        if (attachment.m_roomId != roomId) {
            roomId = attachment.m_roomId;
            times = m_engine->roomEngine()->isUserInRoom(userId, roomId)
                        ? attachmentIdToLastModifiedMap(roomId)
                        : EntityIdToLastModifiedMap();
        }
        const auto current = times.find(attachment.m_attachmentId);
        if (current == times.end())
            attachment = Attachment();
        else if (current->utcMillis != attachment.m_lastModifiedUtcMillis)
            attachment = findAttachmentByAttachmentId(attachment.m_attachmentId);
    }
    // Also removes those that came back null from the second read. Erasing inside the loop would
    // disturb its iteration.
    attachments.removeIf([](const Attachment& attachment) { return attachment.isNull(); });
    return attachments;
}

AttachmentSet AttachmentEngine::attachmentsByState(AttachmentState state) const
{
    return m_storage->attachmentDao()->selectAttachmentsByState(state);
}

qint64 AttachmentEngine::attachmentCount() const
{
    return m_storage->attachmentDao()->attachmentCount();
}

QList<EntityPage> AttachmentEngine::paginateAttachmentsByRoomId(qint64 roomId, int pageSize) const
{
    // Reads the times of the whole room before dividing them into pages, so the cost does not
    // shrink with pageSize.
    return attachmentIdToLastModifiedMap(roomId).paginate(pageSize);
}

QByteArray AttachmentEngine::attachmentsSummaryChecksum(qint64 roomId, int pageSize) const
{
    return m_storage->attachmentDao()->attachmentSummaryChecksum(roomId, pageSize);
}

EntityIdToLastModifiedMap AttachmentEngine::attachmentIdToLastModifiedMap(qint64 roomId) const
{
    return m_storage->attachmentDao()->attachmentIdToLastModifiedMap(roomId);
}

EntityIdToLastModifiedMap AttachmentEngine::attachmentIdToLastModifiedMap(qint64 roomId,
                                                                          const EntityIdRange& range) const
{
    return m_storage->attachmentDao()->attachmentIdToLastModifiedMap(roomId, range);
}

// Hands on the caller, so the log names the operation that was refused and not this check.
bool AttachmentEngine::checkFitsItsTextMessage(const Attachment& attachment, Caller caller) const
{
    const qint64 textMessageId = attachment.m_textMessageId;
    const TextMessage message = m_storage->textMessageDao()->findTextMessageByTextMessageId(textMessageId);
    if (message.isNull())
        return refuse(EngineError::msgTextMessageNotFoundByTextMessageId(textMessageId), caller);
    // The message decides: a room given by the caller is compared and not corrected.
    if (attachment.m_roomId != message.m_roomId)
        return refuse("attachment.roomId() != textMessage.roomId()", caller);
    return true;
}

void AttachmentEngine::insert(const Attachment& attachment, bool isNewlyCreated)
{
    // Written first, so that if this throws, no event tells of a record that is not there.
    m_storage->attachmentDao()->insertAttachment(attachment);
    announce(AttachmentCreatedEngineEvent(attachment, isNewlyCreated));
}

// Expects oldAttachment as it was before the write, because listeners learn what changed by
// comparing the two.
void AttachmentEngine::update(const Attachment& attachment, const Attachment& oldAttachment)
{
    m_storage->attachmentDao()->updateAttachment(attachment);
    announce(AttachmentUpdatedEngineEvent(attachment, oldAttachment));
}
