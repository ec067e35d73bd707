// Small operations on texts that Qt does not have. A "character" is one UTF-16 code unit throughout.
#pragma once

#include <QString>
#include <QStringList>

namespace StringUtil {

// The second-to-last "::" piece of a Q_FUNC_INFO. For a class outside any namespace the return type stays
// in front: "QString HostPort::toString() const" gives "QString HostPort".
QString shortClassNameFromFullMethodName(const QString& fullMethodName);

// Everything in front of the last "::" of a Q_FUNC_INFO.
QString fullClassNameFromFullMethodName(const QString& fullMethodName);

// These take off white space or the given characters. When nothing is left, the result is a null text.
QString trimmedLeft(const QString& text);
QString trimmedRight(const QString& text);
QString trimmedLeft(const QString& text, const QString& characters);
QString trimmedRight(const QString& text, const QString& characters);
QString trimmed(const QString& text, const QString& characters);

bool contains(const QString& text, char16_t character);
bool containsAnyOfChars(const QString& text, const QString& characters);
bool equalsCaseInsensitive(const QString& left, const QString& right);

// Unlike qHash, these are the same in every process.
qint32 hashCode(const QString& text);
qint64 int64HashCode(const QString& text);

// A line ends with CR LF, CR or LF.
QStringList splitTextToLines(const QString& text);
QStringList splitTextToTrimmedNonBlankLines(const QString& text);
QString joinLinesToText(const QStringList& lines);

QStringList toLowerAll(const QStringList& texts);
QStringList toUpperAll(const QStringList& texts);
QStringList trimmedAll(const QStringList& texts);
QStringList trimmedLeftAll(const QStringList& texts);
QStringList trimmedRightAll(const QStringList& texts);
QStringList removeEmptyStrings(const QStringList& texts);

QString reversed(const QString& text);

// Knows &lt; &gt; &amp; &quot; and &nbsp;.
QString fromHtmlEscaped(const QString& html);

// Every run of tags and white space becomes one blank. Entities stay, and the ends are not trimmed.
QString htmlToPlainText(const QString& html);

// Cuts where a capital follows a small letter: "userPictureId" is three words, "HTMLText" is one.
QStringList splitCamelCase(const QString& identifier);

// The fewest insertions, deletions, substitutions and swaps of neighbours that turn one text into the other.
// Takes time in proportion to the product of the lengths.
int damerauLevenshteinDistance(const QString& first, const QString& second);

// The distance between the pattern and the part of the text that is closest to it. Within maxDistance, that
// part and its position are given as well, otherwise a null text and -1; either pointer may be null.
// Takes time and memory in proportion to the product of the lengths.
int damerauLevenshteinDistanceSubstringMatch(const QString& text, const QString& pattern, QString* match,
                                             int* position, int maxDistance);

// Reads a Qt resource as UTF-8.
[[nodiscard]] bool loadFromResource(const QString& resourcePathName, QString* text);

} // namespace StringUtil
