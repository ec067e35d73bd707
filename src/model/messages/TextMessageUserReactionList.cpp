#include "model/messages/TextMessageUserReactionList.h"

#include "common/LogText.h"

#include <QDebug>

#include <algorithm>

namespace {

bool isEarlier(const TextMessageUserReaction& a, const TextMessageUserReaction& b)
{
    return a.m_reactionTimestampUtc < b.m_reactionTimestampUtc;
}

} // namespace

bool TextMessageUserReaction::operator==(const TextMessageUserReaction& other) const
{
    if (isNull() && other.isNull())
        return true;
    return m_emoticonUnicodeText == other.m_emoticonUnicodeText && m_userId == other.m_userId
           && m_reactionTimestampUtc == other.m_reactionTimestampUtc;
}

QString TextMessageUserReaction::toString() const
{
    if (isNull())
        return "TextMessageReaction[Null]";
    const QList<uint> numbers = m_emoticonUnicodeText.left(MaxLoggedValueLength).toUcs4();
    const QString codePoints = logTextOfEach(
        numbers.begin(), numbers.end(), [](uint number) { return QString::asprintf("U%08x", number); }, "");
    return QString(R"(TextMessageReaction[emoticonUnicodeText="%1", userId=%2, m_reactionTimestampUtc=%3])")
        .arg(codePoints)
        .arg(m_userId)
        .arg(m_reactionTimestampUtc);
}

TextMessageUserReactionList::TextMessageUserReactionList(QList<Reaction> reactions)
    : m_reactions(std::move(reactions))
{
    m_reactions.removeIf([](const Reaction& reaction) { return reaction.isNull(); });
    if (!std::is_sorted(begin(), end(), isEarlier))
        std::stable_sort(m_reactions.begin(), m_reactions.end(), isEarlier);
}

const TextMessageUserReaction& TextMessageUserReactionList::reactionAt(qint64 index) const
{
    static const Reaction null;
    return isIndex(index) ? m_reactions.at(index) : null;
}

qint64 TextMessageUserReactionList::reactionIndexBy(qint64 userId) const
{
    const auto found = std::find_if(
        begin(), end(), [userId](const Reaction& reaction) { return reaction.m_userId == userId; });
    return found != end() ? found - begin() : -1;
}

void TextMessageUserReactionList::insertReaction(Reaction reaction)
{
    if (reaction.isNull())
        return;
    removeUserReaction(reaction.m_userId);
    const qsizetype index = std::lower_bound(begin(), end(), reaction, isEarlier) - begin();
    m_reactions.insert(index, std::move(reaction));
}

TextMessageUserReaction TextMessageUserReactionList::takeReactionAt(qint64 index)
{
    return isIndex(index) ? m_reactions.takeAt(index) : Reaction();
}

QString TextMessageUserReactionList::toString() const
{
    const QString texts = logTextOfEach(begin(), end(), std::mem_fn(&Reaction::toString), ",");
    return "TextMessageUserReactionList[" + (isEmpty() ? "empty" : texts) + "]";
}

QDebug operator<<(QDebug debug, const TextMessageUserReaction& reaction)
{
    return debug << qUtf8Printable(reaction.toString());
}

QDebug operator<<(QDebug debug, const TextMessageUserReactionList& group)
{
    return debug << qUtf8Printable(group.toString());
}
