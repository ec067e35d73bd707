/*
 * Turns a mail into the bytes that go over the wire, and tells beforehand whether its header
 * fields can be written without breaking the header. toMime builds the header lines first, with
 * names and subject left plain where that is possible and otherwise as base64 words, and then the
 * body, either as one readable line or as base64. It checks nothing itself, so isSafeToSend has to
 * be asked before.
 */
#include "email_kit/EmailMessage.h"

#include "common/RandomUtil.h"

#include <QDateTime>
#include <QRegularExpression>

#include <algorithm>

namespace {

// 45 bytes become 60 characters of base64, and the frame around them takes 12 more.
constexpr qsizetype BytesPerEncodedWord = 45; // which makes 72 characters, of the 75 that RFC 2047 allows
constexpr qsizetype BytesPerBodyLine = 57;    // 76 characters
constexpr qsizetype MaxLineLength = 998;      // of RFC 5322
constexpr int MessageIdBytes = 16;

// NUL counts as a break too, since code that takes C strings would end the text there.
bool isOneLine(const QString& text)
{
    return !text.contains(u'\r') && !text.contains(u'\n') && !text.contains(QChar::Null);
}

bool isSafe(const EmailAddress& address)
{
    return isOneLine(address.m_address) && isOneLine(address.m_displayName);
}

// Each word on a line of its own, and none ending inside a character.
QByteArray encodedWords(const QString& text)
{
    const QByteArray utf8 = text.toUtf8();
    const auto continuesCharacter = [&](qsizetype at) {
        return at < utf8.size() && (utf8[at] & 0xC0) == 0x80;
    };

    QByteArrayList words;
    for (qsizetype begin = 0, end = 0; begin < utf8.size(); begin = end) {
        // A cut at 45 may fall inside a character, so the end moves back to where that character
        // begins. With 23 letters of two bytes each, 46 bytes in all, byte 45 continues the last
        // letter: the first word takes 44 bytes and the second 2.
        end = std::min(begin + BytesPerEncodedWord, utf8.size());
        while (continuesCharacter(end))
            --end;
        words.append("=?utf-8?B?" + utf8.sliced(begin, end - begin).toBase64() + "?=");
    }
    // The space after the line break marks the next line as a continuation of the same header. A
    // reader drops the white space between two encoded words, so the text comes out unbroken.
    return words.join("\r\n ");
}

// What can be read as it is, is left so: spam filters and people who look at the source prefer it.
QByteArray displayNameText(const QString& name)
{
    // Punctuation is left out on purpose: a bare comma in a name would end the address in a list
    // of recipients. Such a name is encoded instead.
    static const QRegularExpression words("^[A-Za-z0-9]+( [A-Za-z0-9]+)*$");
    return name.size() <= BytesPerEncodedWord && words.match(name).hasMatch() ? name.toLatin1()
                                                                              : encodedWords(name);
}

bool isReadableLine(const QByteArray& body)
{
    // A line break lies outside this range, so a body of several lines goes as base64, as does one
    // with a byte beyond ASCII. An empty body passes.
    return body.size() <= MaxLineLength
           && std::ranges::all_of(body, [](char byte) { return byte >= ' ' && byte <= '~'; });
}

QByteArrayList base64Lines(const QByteArray& body)
{
    QByteArrayList lines;
    // 57 is a multiple of 3, so only the last line can end in padding and the lines decode as one
    // stream. A body of 100 bytes gives lines of 76 and 60 characters.
    for (qsizetype at = 0; at < body.size(); at += BytesPerBodyLine)
        lines.append(body.mid(at, BytesPerBodyLine).toBase64());
    return lines;
}

QByteArray mailbox(const EmailAddress& address)
{
    const QByteArray bracketed = '<' + address.m_address.toUtf8() + '>';
    return address.m_displayName.isEmpty() ? bracketed
                                           : displayNameText(address.m_displayName) + ' ' + bracketed;
}

QByteArray subjectText(const QString& subject)
{
    const bool isAscii = std::ranges::all_of(subject, [](QChar unit) { return unit.unicode() < 128; });
    return isAscii ? subject.toLatin1() : encodedWords(subject);
}

QByteArray newMessageId(const EmailAddress& sender)
{
    // 16 random bytes give 32 hex digits. The part after the last @ of the sender follows, or the
    // whole address if it has none.
    return '<' + RandomUtil::randomByteArray(MessageIdBytes).toHex() + '@'
           + sender.m_address.section(u'@', -1).toUtf8() + '>';
}

} // namespace

bool EmailMessage::isSafeToSend() const
{
    // The body is not asked about, because a line break in it makes toMime choose base64. An empty
    // list of recipients passes here; SmtpDialogue::deliver refuses it.
    return isSafe(m_sender) && std::ranges::all_of(m_recipients, isSafe) && isOneLine(m_subject);
}

QByteArray EmailMessage::toMime() const
{
    QByteArrayList recipients;
    for (const EmailAddress& recipient : m_recipients)
        recipients.append(mailbox(recipient));

    const QByteArray body = m_body.toUtf8();
    const bool isReadable = isReadableLine(body);
    // The empty last element becomes the blank line that separates the headers from the body.
    QByteArrayList lines{
        "From: " + mailbox(m_sender),
        "To: " + recipients.join(",\r\n "),
        "Subject: " + subjectText(m_subject),
        "Date: " + QDateTime::currentDateTimeUtc().toString(Qt::RFC2822Date).toLatin1(),
        "Message-ID: " + newMessageId(m_sender),
        "MIME-Version: 1.0",
        "Content-Type: " + QByteArray(m_contentType == Html ? "text/html" : "text/plain") + "; charset=utf-8",
        "Content-Transfer-Encoding: " + QByteArray(isReadable ? "7bit" : "base64"),
        "",
    };
    lines.append(isReadable ? QByteArrayList{body} : base64Lines(body));
    return lines.join("\r\n") + "\r\n";
}
