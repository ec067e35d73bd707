/*
 * Fills one answer with messages and their files while other work may run in between, and repairs
 * what has gone stale by then. Each message passes through the private append, which charges it,
 * together with its files, to a budget owned by the caller. The modification times of a room's
 * attachments are noted before its files are first read. bringUpToDate compares them with the
 * current ones, corrects the files in place, and refills the page from the start if anything
 * differs. After that takeMessages and attachments hand out the result.
 */
#include "network_message_processor/handlers/messages/HistoryPage.h"

#include "engine/Engine.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "network_message_processor/handlers/AnswerBudget.h"

#include <algorithm>

namespace handlers {
namespace {

// A message can have a hundred thousand files.
constexpr int FilesPerQuery = 500;

// Those with another time in the other map count as well.
QList<qint64> idsOnlyIn(const EntityIdToLastModifiedMap& map, const EntityIdToLastModifiedMap& other)
{
    // The time is part of the key, so an entry with a new time is another entry. With 5 at 100 and
    // 7 at 200 in map, and 5 at 100 and 7 at 300 in other, the result is 7.
    const auto isBefore = [](const IdAndTime& a, const IdAndTime& b) {
        return std::tie(a.id, a.utcMillis) < std::tie(b.id, b.utcMillis);
    };
    QList<IdAndTime> entries;
    std::set_difference(map.begin(), map.end(), other.begin(), other.end(), std::back_inserter(entries),
                        isBefore);
    return EntityIdToLastModifiedMap(std::move(entries)).keys();
}

} // namespace

HistoryPage::HistoryPage(const Engine* engine, int limit, AnswerBudget* budget)
    : m_messageEngine(engine->textMessageEngine()),
      m_attachmentEngine(engine->attachmentEngine()),
      m_limit(limit),
      m_budget(budget)
{
}

bool HistoryPage::add(const TextMessage& message)
{
    // Must come before the files are read, so that a change during a later wait shows up as a
    // difference.
    rememberAttachmentTimes(message.m_roomId);
    const AttachmentSet attachments =
        m_attachmentEngine->nextAttachments(message.m_textMessageId, 0, FilesPerQuery);
    // A full batch may have more behind it, so exactly 500 files count as too many too. Nothing
    // has been put on the page yet.
    if (attachments.size() == FilesPerQuery)
        return false;
    Files files;
    files.append(attachments);
    append(message, files);
    return true;
}

// Reads from the first file again, each batch starting after the last id of the one before. 1200
// files come as 500, 500 and 200, with two chances for others in between. It relies on add having
// noted the room's attachment times. Once the files alone exceed what any answer can hold, reading
// stops, and append leaves the message out.
LongWork<bool> HistoryPage::addInParts(TextMessage message)
{
    bool hasWaited = false;
    Files files;
    for (qint64 lastId = 0; !m_budget->canNeverHold(files.m_size);) {
        const AttachmentSet next =
            m_attachmentEngine->nextAttachments(message.m_textMessageId, lastId, FilesPerQuery);
        files.append(next);
        if (next.size() < FilesPerQuery)
            break;
        lastId = next.last().m_attachmentId;
        if (co_await giveWay())
            hasWaited = true;
    }
    append(message, files);
    co_return hasWaited;
}

void HistoryPage::bringUpToDate(const QList<TextMessage>& newFirstMessages)
{
    // Runs first, since it works on the messages and files that are moved out below.
    const bool haveFilesChanged = bringFilesUpToDate();
    const QSet<qint64> changedIds = idsOfChangedMessages();
    if (!haveFilesChanged && changedIds.isEmpty() && newFirstMessages.isEmpty())
        return;

    // The budget and the page start empty again, and append decides anew what fits. New messages
    // go first, so the last ones fall out: with a limit of 3, a page of 9, 8, 7 and a new 10
    // becomes 10, 9, 8.
    const QList<TextMessage> messages = std::exchange(m_messages, {});
    const QHash<qint64, Files> files = std::exchange(m_files, {});
    m_budget->beginAnew();
    m_isOutOfSpace = false;
    for (const TextMessage& message : newFirstMessages) {
        Files itsFiles;
        itsFiles.append(m_attachmentEngine->attachmentsByTextMessageId(message.m_textMessageId));
        append(message, itsFiles);
    }
    for (const TextMessage& message : messages) {
        const qint64 id = message.m_textMessageId;
        const TextMessage current =
            changedIds.contains(id) ? m_messageEngine->findTextMessageByTextMessageId(id) : message;
        if (current.m_roomId == message.m_roomId)
            append(current, files.value(id));
    }
}

// What was read backwards is turned round, since sorting it would take much longer.
TextMessageSet HistoryPage::takeMessages()
{
    if (!m_messages.isEmpty() && m_messages.last().m_textMessageId < m_messages.first().m_textMessageId)
        std::ranges::reverse(m_messages);
    // The files stay, so attachments can still be called afterwards.
    return std::exchange(m_messages, {});
}

// There may be some hundred thousand, so they are put in order before they are copied.
AttachmentSet HistoryPage::attachments() const
{
    // The pointers lead into m_files, which must not change until the copies are made.
    QList<std::pair<qint64, const Attachment*>> inOrder;
    for (const Files& ofOneMessage : m_files) {
        for (const Attachment& attachment : ofOneMessage.m_attachments)
            inOrder.append({attachment.m_attachmentId, &attachment});
    }
    std::ranges::sort(inOrder);
    QList<Attachment> attachments;
    attachments.reserve(inOrder.size());
    for (const auto& [id, attachment] : std::as_const(inOrder))
        attachments.append(*attachment);
    return attachments;
}

void HistoryPage::append(const TextMessage& message, const Files& files)
{
    if (isFull())
        return;
    const qint64 id = message.m_textMessageId;
    const qsizetype size = message.serializedSize() + files.m_size;
    // Asked before take: a message too large even for an empty answer is skipped and the page
    // stays open. Otherwise it would count as lack of space, and the readers would never move
    // their boundary past it.
    if (m_budget->canNeverHold(size)) {
        qWarning() << "TextMessage is too large to be sent:" << id;
    } else if (m_budget->take(size)) {
        m_messages.append(message);
        if (!files.m_attachments.isEmpty())
            m_files.insert(id, files);
    } else {
        m_isOutOfSpace = true;
    }
}

QSet<qint64> HistoryPage::idsOfChangedMessages() const
{
    QSet<qint64> ids;
    qint64 roomId = 0;
    EntityIdToLastModifiedMap times; // of that room
    for (const TextMessage& message : m_messages) {
        if (roomId != message.m_roomId) {
            roomId = message.m_roomId;
            times = m_messageEngine->textMessageIdToLastModifiedMap(roomId);
        }
        // A message that is gone from the map gets -1, and so counts as changed.
        if (times.value(message.m_textMessageId, -1) != message.m_lastModifiedUtcMillis)
            ids.insert(message.m_textMessageId);
    }
    return ids;
}

// A file can come, go and change without its message. Gives true if that has happened.
bool HistoryPage::bringFilesUpToDate()
{
    QList<qint64> outdatedIds;
    QList<qint64> currentIds;
    // The old times are taken out first, since rememberAttachmentTimes would otherwise return them
    // instead of fetching the current ones.
    for (const auto& [roomId, before] : std::exchange(m_attachmentTimes, {}).asKeyValueRange()) {
        const EntityIdToLastModifiedMap& now = rememberAttachmentTimes(roomId);
        if (before == now)
            continue;
        outdatedIds += idsOnlyIn(before, now);
        currentIds += idsOnlyIn(now, before);
    }
    // Of those that have been read late, the page has the current state already.
    const FlatSet<qint64> changedIds = outdatedIds + currentIds;
    if (changedIds.isEmpty())
        return false;

    QHash<qint64, AttachmentSet> currentByMessageId;
    // The empty entry matters for a message that has only lost files: nothing is inserted for it
    // below, yet its old files must go.
    for (const auto& [messageId, files] : std::as_const(m_files).asKeyValueRange()) {
        if (files.hasAnyOf(changedIds))
            currentByMessageId.insert(messageId, {});
    }
    QSet<qint64> messageIds;
    for (const TextMessage& message : std::as_const(m_messages))
        messageIds.insert(message.m_textMessageId);
    for (const qint64 id : FlatSet<qint64>(currentIds)) {
        const Attachment file = m_attachmentEngine->findAttachmentByAttachmentId(id);
        if (messageIds.contains(file.m_textMessageId))
            currentByMessageId[file.m_textMessageId].insert(file);
    }
    // This may create files for a message that had none, or leave an empty entry. The sizes
    // charged to the budget no longer hold either, so true makes bringUpToDate refill the page.
    for (const auto& [messageId, current] : std::as_const(currentByMessageId).asKeyValueRange())
        m_files[messageId].replace(changedIds, current);
    return !currentByMessageId.isEmpty();
}

const EntityIdToLastModifiedMap& HistoryPage::rememberAttachmentTimes(qint64 roomId)
{
    // The first times noted for a room are kept. Newer ones would hide changes to files that were
    // read earlier.
    auto known = m_attachmentTimes.find(roomId);
    if (known == m_attachmentTimes.end())
        known = m_attachmentTimes.insert(roomId, m_attachmentEngine->attachmentIdToLastModifiedMap(roomId));
    return *known;
}

void HistoryPage::Files::append(const AttachmentSet& next)
{
    m_attachments.insert(next);
    m_size += AnswerBudget::sizeOfAll(next);
}

bool HistoryPage::Files::hasAnyOf(const FlatSet<qint64>& ids) const
{
    return std::ranges::any_of(m_attachments,
                               [&](const Attachment& each) { return ids.contains(each.m_attachmentId); });
}

// Merges two lists ordered by id in one pass. The ids in current must all be among outdatedIds, or
// a file could appear twice. With files 3, 5, 9 and both 5 and 7 outdated and current, the old 5
// is dropped, and the new 5 and 7 go in before 9.
void HistoryPage::Files::replace(const FlatSet<qint64>& outdatedIds, const AttachmentSet& current)
{
    QList<Attachment> attachments;
    attachments.reserve(m_attachments.size() + current.size());
    auto next = current.begin();
    for (const Attachment& attachment : std::as_const(m_attachments)) {
        if (outdatedIds.contains(attachment.m_attachmentId)) {
            m_size -= AnswerBudget::sizeOf(attachment);
            continue;
        }
        for (; next != current.end() && next->m_attachmentId < attachment.m_attachmentId; ++next)
            attachments.append(*next);
        attachments.append(attachment);
    }
    attachments.append(QList<Attachment>(next, current.end()));
    m_attachments = AttachmentSet(std::move(attachments));
    m_size += AnswerBudget::sizeOfAll(current);
}

} // namespace handlers
