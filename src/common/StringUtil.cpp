#include "common/StringUtil.h"

#include <QDebug>
#include <QResource>

#include <algorithm>

namespace {

QStringList classPiecesOf(const QString& fullMethodName)
{
    if (fullMethodName.isEmpty()) {
        qCritical() << "fullMethodName is empty";
        return {};
    }
    QStringList pieces = fullMethodName.split(QStringLiteral("::"), Qt::SkipEmptyParts);
    if (pieces.size() < 2) {
        qCritical() << "Wrong fullMethodName:" << fullMethodName;
        return {};
    }
    pieces.removeLast();
    return pieces;
}

template<class Predicate>
QString withoutLeading(const QString& text, Predicate isDropped)
{
    const auto first = std::find_if_not(text.begin(), text.end(), isDropped);
    return first == text.end() ? QString() : text.mid(first - text.begin());
}

template<class Predicate>
QString withoutTrailing(const QString& text, Predicate isDropped)
{
    const auto last = std::find_if_not(text.rbegin(), text.rend(), isDropped);
    return last == text.rend() ? QString() : text.left(text.rend() - last);
}

template<class Function>
QStringList transformed(const QStringList& texts, Function function)
{
    QStringList result;
    result.reserve(texts.size());
    for (const QString& text : texts)
        result.append(function(text));
    return result;
}

bool isSpace(QChar character)
{
    return character.isSpace();
}

bool isAsciiSpace(QChar character)
{
    return character.unicode() < 128 && character.isSpace();
}

} // namespace

QString StringUtil::shortClassNameFromFullMethodName(const QString& fullMethodName)
{
    const QStringList pieces = classPiecesOf(fullMethodName);
    return pieces.isEmpty() ? QString() : pieces.last();
}

QString StringUtil::fullClassNameFromFullMethodName(const QString& fullMethodName)
{
    return classPiecesOf(fullMethodName).join(QStringLiteral("::"));
}

QString StringUtil::trimmedLeft(const QString& text)
{
    return withoutLeading(text, isSpace);
}

QString StringUtil::trimmedRight(const QString& text)
{
    return withoutTrailing(text, isSpace);
}

QString StringUtil::trimmedLeft(const QString& text, const QString& characters)
{
    return withoutLeading(text, [&](QChar character) { return characters.contains(character); });
}

QString StringUtil::trimmedRight(const QString& text, const QString& characters)
{
    return withoutTrailing(text, [&](QChar character) { return characters.contains(character); });
}

QString StringUtil::trimmed(const QString& text, const QString& characters)
{
    return trimmedRight(trimmedLeft(text, characters), characters);
}

bool StringUtil::contains(const QString& text, char16_t character)
{
    return text.contains(QChar(character));
}

bool StringUtil::containsAnyOfChars(const QString& text, const QString& characters)
{
    return std::ranges::any_of(characters, [&](QChar character) { return text.contains(character); });
}

bool StringUtil::equalsCaseInsensitive(const QString& left, const QString& right)
{
    return left.compare(right, Qt::CaseInsensitive) == 0;
}

qint32 StringUtil::hashCode(const QString& text)
{
    return static_cast<qint32>(int64HashCode(text));
}

qint64 StringUtil::int64HashCode(const QString& text)
{
    quint64 hash = 0;
    for (const QChar character : text)
        hash = hash * 31 + character.unicode();
    return static_cast<qint64>(hash);
}

QStringList StringUtil::splitTextToLines(const QString& text)
{
    return QString(text).replace("\r\n", "\n").replace(u'\r', u'\n').split(u'\n');
}

QStringList StringUtil::splitTextToTrimmedNonBlankLines(const QString& text)
{
    return removeEmptyStrings(trimmedAll(splitTextToLines(text)));
}

QString StringUtil::joinLinesToText(const QStringList& lines)
{
    return lines.join(u'\n');
}

QStringList StringUtil::toLowerAll(const QStringList& texts)
{
    return transformed(texts, [](const QString& text) { return text.toLower(); });
}

QStringList StringUtil::toUpperAll(const QStringList& texts)
{
    return transformed(texts, [](const QString& text) { return text.toUpper(); });
}

QStringList StringUtil::trimmedAll(const QStringList& texts)
{
    return transformed(texts, [](const QString& text) { return text.trimmed(); });
}

QStringList StringUtil::trimmedLeftAll(const QStringList& texts)
{
    return transformed(texts, [](const QString& text) { return trimmedLeft(text); });
}

QStringList StringUtil::trimmedRightAll(const QStringList& texts)
{
    return transformed(texts, [](const QString& text) { return trimmedRight(text); });
}

QStringList StringUtil::removeEmptyStrings(const QStringList& texts)
{
    QStringList result = texts;
    result.removeIf([](const QString& text) { return text.isEmpty(); });
    return result;
}

QString StringUtil::reversed(const QString& text)
{
    QString result = text;
    std::reverse(result.begin(), result.end());
    return result;
}

QString StringUtil::fromHtmlEscaped(const QString& html)
{
    return QString(html)
        .replace("&lt;", "<")
        .replace("&gt;", ">")
        .replace("&amp;", "&")
        .replace("&quot;", "\"")
        .replace("&nbsp;", " ");
}

// One pass, because the texts are users' messages: the pattern "<[^>]*>" would search to the end from each
// of a million "<" that no ">" follows.
QString StringUtil::htmlToPlainText(const QString& html)
{
    const qsizetype lastTagEnd = html.lastIndexOf(u'>');
    QString text;
    text.reserve(html.size());
    for (qsizetype i = 0; i < html.size(); ++i) {
        const bool isTag = html[i] == u'<' && i < lastTagEnd;
        if (isTag)
            i = html.indexOf(u'>', i);

        if (!isTag && !isAsciiSpace(html[i]))
            text += html[i];
        else if (!text.endsWith(u' '))
            text += u' ';
    }
    return text;
}

QStringList StringUtil::splitCamelCase(const QString& identifier)
{
    QStringList words;
    for (const QChar character : identifier) {
        if (words.isEmpty() || (words.last().back().isLower() && character.isUpper()))
            words.append(QString());
        words.last() += character;
    }
    return words;
}

bool StringUtil::loadFromResource(const QString& resourcePathName, QString* text)
{
    const QResource resource(resourcePathName);
    if (!resource.isValid()) {
        qCritical() << "Cannot load QString by resourcePathName=" << resourcePathName;
        return false;
    }
    *text = QString::fromUtf8(resource.uncompressedData());
    return true;
}
