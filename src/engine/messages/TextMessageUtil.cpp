/*
 * Replaces the user tags in a message text with names, and finds where a text can be cut without
 * splitting a tag. Both jobs share the same tests: whether the at sign is escaped, and which
 * digits follow the prefix.
 */
#include "engine/messages/TextMessageUtil.h"

#include "engine/Engine.h"
#include "engine/users/UserEngine.h"

namespace {

constexpr QStringView TagPrefix = u"@user#";

// An odd number of at signs directly before this one escapes it. In "@@user#4" the second sign has
// one before it and is plain text; in "@@@user#4" the third has two, so an "@" is followed by a
// real tag.
bool isEscaped(QStringView text, qsizetype atSign)
{
    qsizetype start = atSign;
    while (start > 0 && text[start - 1] == u'@')
        --start;
    return (atSign - start) % 2 == 1;
}

QStringView leadingDigits(QStringView text)
{
    const auto isDigit = [](QChar unit) { return u'0' <= unit && unit <= u'9'; };
    return {text.begin(), std::find_if_not(text.begin(), text.end(), isDigit)};
}

QString unescaped(QString text)
{
    return text.replace("@@", "@");
}

} // namespace

// No regular expression: it would match nothing in a text that was cut within a surrogate pair.
QString TextMessageUtil::convertUserTagsToUserNames(const QString& text) const
{
    QString readable;
    qsizetype copied = 0;
    for (qsizetype tag = text.indexOf(TagPrefix); tag >= 0; tag = text.indexOf(TagPrefix, tag + 1)) {
        const QStringView digits = leadingDigits(QStringView(text).sliced(tag + TagPrefix.size()));
        bool isNumber = false;
        const qint64 userId = digits.toLongLong(&isNumber);
        // Fails without digits and also when the number overflows. Such text is copied later as it
        // stands, since the copied position does not move.
        if (!isNumber || isEscaped(text, tag))
            continue;

        const User user = m_engine->userEngine()->findUserByUserId(userId);
        // Only the text between tags is unescaped, so a user name containing "@@" stays intact.
        readable += unescaped(text.sliced(copied, tag - copied)) + '@';
        readable += user.isNull() ? "unknown" + digits.toString() : user.m_userName;
        copied = tag + TagPrefix.size() + digits.size();
    }
    return readable + unescaped(text.sliced(copied));
}

qsizetype TextMessageUtil::cutBetweenUserTags(QStringView text, qsizetype maxLength)
{
    if (text.size() <= maxLength)
        return text.size();

    const qsizetype tag = text.first(maxLength).lastIndexOf(u'@');
    if (tag < 0 || !text.sliced(tag).startsWith(TagPrefix) || isEscaped(text, tag))
        return maxLength;
    const qsizetype digitCount = leadingDigits(text.sliced(tag + TagPrefix.size())).size();
    // "hi @user#42" cut at 10 would leave user 4. The tag starts at 3 and ends at 3 + 6 + 2 = 11,
    // beyond 10, so the cut moves to 3.
    return digitCount > 0 && tag + TagPrefix.size() + digitCount > maxLength ? tag : maxLength;
}
