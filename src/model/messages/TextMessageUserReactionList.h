// One user's reaction to a message, and the group of all who reacted with the same emoticon.
#pragma once

#include <QList>
#include <QString>

class QDebug;

struct TextMessageUserReaction
{
    QString m_emoticonUnicodeText;
    qint64 m_userId = -1;
    qint64 m_reactionTimestampUtc = 0;

    bool isNull() const { return m_emoticonUnicodeText.isNull() || m_userId < 0; }
    QString toString() const;

    // All null reactions are equal.
    bool operator==(const TextMessageUserReaction& other) const;
};

// Ascending by time. A lookup that finds nothing gives a null reaction.
class TextMessageUserReactionList
{
public:
    using Reaction = TextMessageUserReaction;

    TextMessageUserReactionList() = default;

    // Drops null reactions. Those of equal time keep their order, so that a group survives its byte form.
    explicit TextMessageUserReactionList(QList<Reaction> reactions);

    bool isEmpty() const { return m_reactions.isEmpty(); }
    qint64 reactionCount() const { return m_reactions.size(); }
    auto begin() const { return m_reactions.cbegin(); }
    auto end() const { return m_reactions.cend(); }

    // That of the first reaction; null for an empty group.
    const QString& emoticonUnicodeText() const { return reactionAt(0).m_emoticonUnicodeText; }

    const Reaction& reactionAt(qint64 index) const;
    const Reaction& operator[](qint64 index) const { return reactionAt(index); }
    qint64 reactionIndexBy(qint64 userId) const;
    const Reaction& reactionBy(qint64 userId) const { return reactionAt(reactionIndexBy(userId)); }
    bool containsUserReaction(qint64 userId) const { return reactionIndexBy(userId) >= 0; }

    // Replaces the user's earlier reaction, and goes in front of others of the same time.
    void insertReaction(Reaction reaction);
    bool removeUserReaction(qint64 userId) { return !takeReactionAt(reactionIndexBy(userId)).isNull(); }
    Reaction takeReactionAt(qint64 index);
    void removeReactionAt(qint64 index) { takeReactionAt(index); }
    void clearReactions() { m_reactions.clear(); }

    QString toString() const;
    bool operator==(const TextMessageUserReactionList&) const = default;

private:
    bool isIndex(qint64 index) const { return index >= 0 && index < reactionCount(); }

    QList<Reaction> m_reactions;
};

QDebug operator<<(QDebug debug, const TextMessageUserReaction& reaction);
QDebug operator<<(QDebug debug, const TextMessageUserReactionList& group);
