// All reactions to one message, grouped by emoticon, the largest group first. A user has at most one.
#pragma once

#include "model/messages/TextMessageUserReactionList.h"

// A lookup that finds nothing gives a null reaction or an empty group.
class TextMessageUserReactions
{
public:
    using Reaction = TextMessageUserReaction;
    using Group = TextMessageUserReactionList;

    // In UTF-16 code units, far above the longest emoji. Without a bound, a reaction could make anybody's
    // message too large to be sent.
    static constexpr qsizetype MaxEmoticonLength = 64;

    // Sets the user's reaction, timed now. The text that he has already, or an empty one, removes it.
    // A text that is too long changes nothing.
    void toggleUserReaction(qint64 userId, const QString& emoticonUnicodeText);
    bool removeUserReaction(qint64 userId);
    void clearReactions() { m_groups.clear(); }

    // These two leave empty groups and the order of the groups for `adjust` to put right.
    void insertReaction(const Reaction& reaction);
    Reaction takeReactionBy(qint64 userId);
    void adjust();

    bool isEmpty() const { return m_groups.isEmpty(); }
    qint64 reactionGroupCount() const { return m_groups.size(); }
    const Group& reactionGroupAt(qint64 index) const;
    const QString& emoticonUnicodeTextOfGroupAt(qint64 index) const;
    const Group& reactionGroupBy(const QString& emoticonUnicodeText) const;
    const Reaction& reactionBy(qint64 userId) const;

    // Unreadable bytes are logged and give no reactions.
    QByteArray toByteArray() const;
    static TextMessageUserReactions fromByteArray(QByteArrayView bytes);

    QString toString() const;
    bool operator==(const TextMessageUserReactions&) const = default;

private:
    // -1 if there is none.
    qint64 indexOfGroupWithText(const QString& emoticonUnicodeText) const;
    qint64 indexOfGroupWithUser(qint64 userId) const;

    QList<Group> m_groups;
};

QDebug operator<<(QDebug debug, const TextMessageUserReactions& reactions);
