// The messages of one answer with their files, the most wanted first, up to a number and up to what the
// answer can hold. Others may be served while it is filled:
//
//     while (!page.isFull()) {
//         ...
//         if (!page.add(message)) { ... }
//     }
//     page.bringUpToDate();
#pragma once

#include "model/attachments/AttachmentSet.h"
#include "model/messages/TextMessageSet.h"
#include "model/sync/EntityIdToLastModifiedMap.h"
#include "tasks/LongWork.h"

#include <QHash>
#include <QMap>
#include <QSet>

class AnswerBudget;
class AttachmentEngine;
class Engine;
class TextMessageEngine;

namespace handlers {

class HistoryPage
{
public:
    // A negative limit is none.
    HistoryPage(const Engine* engine, int limit, AnswerBudget* budget);

    bool isFull() const { return m_isOutOfSpace || m_messages.size() == m_limit; }
    // It then lacks the message that was added last. That may fit once others have changed something.
    bool isOutOfSpace() const { return m_isOutOfSpace; }

    // False for a message with so many files that others have to be served meanwhile: see addInParts.
    [[nodiscard]] bool add(const TextMessage& message);
    // Gives true if others have been served.
    LongWork<bool> addInParts(TextMessage message);

    // After others have been served. Whatever they have changed, the client has heard of already, and must
    // not be told an older state.
    void bringUpToDate(const QList<TextMessage>& newFirstMessages = {});

    // To be called once.
    TextMessageSet takeMessages();
    AttachmentSet attachments() const;

private:
    // Those of one message, with the size that they have in an answer.
    struct Files
    {
        void append(const AttachmentSet& next);
        bool hasAnyOf(const FlatSet<qint64>& ids) const;
        void replace(const FlatSet<qint64>& outdatedIds, const AttachmentSet& current);

        AttachmentSet m_attachments;
        qsizetype m_size = 0;
    };

    void append(const TextMessage& message, const Files& files);
    QSet<qint64> idsOfChangedMessages() const;
    bool bringFilesUpToDate();
    const EntityIdToLastModifiedMap& rememberAttachmentTimes(qint64 roomId);

    const TextMessageEngine* m_messageEngine;
    const AttachmentEngine* m_attachmentEngine;
    int m_limit;
    QMap<qint64, EntityIdToLastModifiedMap> m_attachmentTimes; // by room, as of when its files were read
    AnswerBudget* m_budget;
    bool m_isOutOfSpace = false;
    QList<TextMessage> m_messages;
    QHash<qint64, Files> m_files; // by message, if it has any
};

} // namespace handlers
