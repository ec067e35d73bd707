#include "model/messages/TextMessageUserReactions.h"

#include "common/LogText.h"
#include "common/ReadBudget.h"
#include "serialization/ArgReader.h"

#include <QDateTime>
#include <QDebug>

#include <algorithm>

namespace {

// No count is believed: reading ends where the bytes do.
TextMessageUserReactionList readGroup(ArgReader& reader)
{
    const QString text = reader.nextString();
    QList<TextMessageUserReaction> reactions;
    for (qint32 left = reader.nextInt32(); left > 0 && reader.afford(sizeof(TextMessageUserReaction)); --left)
        reactions.append({text, reader.nextInt64(), reader.nextInt64()});
    return TextMessageUserReactionList(std::move(reactions));
}

} // namespace

void TextMessageUserReactions::toggleUserReaction(qint64 userId, const QString& emoticonUnicodeText)
{
    if (userId < 0 || emoticonUnicodeText.size() > MaxEmoticonLength)
        return;
    if (emoticonUnicodeText.isEmpty()) {
        removeUserReaction(userId);
        return;
    }
    if (takeReactionBy(userId).m_emoticonUnicodeText != emoticonUnicodeText)
        insertReaction({emoticonUnicodeText, userId, QDateTime::currentMSecsSinceEpoch()});
    adjust();
}

bool TextMessageUserReactions::removeUserReaction(qint64 userId)
{
    if (takeReactionBy(userId).isNull())
        return false;
    adjust();
    return true;
}

void TextMessageUserReactions::insertReaction(const Reaction& reaction)
{
    const qint64 index = indexOfGroupWithText(reaction.m_emoticonUnicodeText);
    Group& group = index >= 0 ? m_groups[index] : m_groups.emplaceBack();
    group.insertReaction(reaction);
}

TextMessageUserReaction TextMessageUserReactions::takeReactionBy(qint64 userId)
{
    const qint64 index = indexOfGroupWithUser(userId);
    if (index < 0)
        return {};
    Group& group = m_groups[index];
    return group.takeReactionAt(group.reactionIndexBy(userId));
}

void TextMessageUserReactions::adjust()
{
    m_groups.removeIf([](const Group& group) { return group.isEmpty(); });
    std::stable_sort(m_groups.begin(), m_groups.end(),
                     [](const Group& a, const Group& b) { return a.reactionCount() > b.reactionCount(); });
}

const TextMessageUserReactionList& TextMessageUserReactions::reactionGroupAt(qint64 index) const
{
    static const Group empty;
    return index >= 0 && index < reactionGroupCount() ? m_groups.at(index) : empty;
}

const QString& TextMessageUserReactions::emoticonUnicodeTextOfGroupAt(qint64 index) const
{
    return reactionGroupAt(index).emoticonUnicodeText();
}

const TextMessageUserReactionList&
TextMessageUserReactions::reactionGroupBy(const QString& emoticonUnicodeText) const
{
    return reactionGroupAt(emoticonUnicodeText.isEmpty() ? -1 : indexOfGroupWithText(emoticonUnicodeText));
}

const TextMessageUserReaction& TextMessageUserReactions::reactionBy(qint64 userId) const
{
    return reactionGroupAt(indexOfGroupWithUser(userId)).reactionBy(userId);
}

QByteArray TextMessageUserReactions::toByteArray() const
{
    if (isEmpty())
        return {};
    ArgList args;
    args.appendInt32(qint32(reactionGroupCount()));
    for (const Group& group : m_groups) {
        args.appendString(group.emoticonUnicodeText());
        args.appendInt32(qint32(group.reactionCount()));
        for (const Reaction& reaction : group) {
            args.appendInt64(reaction.m_userId);
            args.appendInt64(reaction.m_reactionTimestampUtc);
        }
    }
    return args.data();
}

TextMessageUserReactions TextMessageUserReactions::fromByteArray(QByteArrayView bytes)
{
    if (bytes.isEmpty())
        return {};
    TextMessageUserReactions reactions;
    ArgReader reader(bytes);
    for (qint32 left = reader.nextInt32(); left > 0 && reader.afford(sizeof(Group)); --left)
        reactions.m_groups.append(readGroup(reader));
    if (reader.hasError()) {
        if (ReadBudget::mayComplain())
            qCritical() << reader.errorText();
        return {};
    }
    return reactions;
}

QString TextMessageUserReactions::toString() const
{
    const QString texts = logTextOfEach(m_groups.begin(), m_groups.end(), std::mem_fn(&Group::toString), ",");
    return "TextMessageUserReactions[" + (isEmpty() ? "empty" : texts) + "]";
}

qint64 TextMessageUserReactions::indexOfGroupWithText(const QString& emoticonUnicodeText) const
{
    for (qint64 index = 0; index < reactionGroupCount(); ++index) {
        if (m_groups.at(index).emoticonUnicodeText() == emoticonUnicodeText)
            return index;
    }
    return -1;
}

qint64 TextMessageUserReactions::indexOfGroupWithUser(qint64 userId) const
{
    for (qint64 index = 0; index < reactionGroupCount(); ++index) {
        if (m_groups.at(index).containsUserReaction(userId))
            return index;
    }
    return -1;
}

QDebug operator<<(QDebug debug, const TextMessageUserReactions& reactions)
{
    return debug << qUtf8Printable(reactions.toString());
}
