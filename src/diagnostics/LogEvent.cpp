/*
 * Turns a message of Qt's logging into a record and renders the record as a plain line or as HTML.
 * fromMessage copies what it needs, so a record can outlive the message. Both renderings take the
 * time, the look of the severity and the short function name from the same helpers and differ in
 * how they treat the text. The only state that changes between calls is a clock text kept per
 * thread, so threads do not disturb each other here.
 */
#include "diagnostics/LogEvent.h"

#include <QDateTime>
#include <QStringBuilder>

#include <string>
#include <string_view>

using namespace Qt::StringLiterals;

namespace {

// The views point to string literals, which last as long as the program.
struct SeverityLook
{
    QByteArrayView label;
    QByteArrayView htmlStyle;
};

// clang-format off
constexpr SeverityLook severityLooks[] = { // by value
    {"FATAL",    "color: yellow; background-color: red"},
    {"CRITICAL", "color: yellow; background-color: red"},
    {"WARNING",  "color: red; background-color: yellow;"},
    {"INFO",     "color: blue;"},
    {"DEBUG",    "color: green;"},
};
// clang-format on
constexpr SeverityLook unnamedSeverityLook = {"UNKNOWN", "color: red;"};

// The severity's number is the row's index: Warning is 2 and takes the third row. The rows must
// therefore keep the order of LogSeverity::Value. A negative number becomes a huge index and gets
// the look for unknown values, as one past the end does.
const SeverityLook& lookOf(LogSeverity severity)
{
    const auto index = size_t(severity.value());
    return index < std::size(severityLooks) ? severityLooks[index] : unnamedSeverityLook;
}

// Qt does not number its message types by severity, so they are mapped one by one and not
// converted.
LogSeverity severityOf(QtMsgType type)
{
    switch (type) {
    case QtFatalMsg:
        return LogSeverity::Fatal;
    case QtCriticalMsg:
        return LogSeverity::Critical;
    case QtWarningMsg:
        return LogSeverity::Warning;
    case QtInfoMsg:
        return LogSeverity::Info;
    default:
        return LogSeverity::Debug;
    }
}

QString unescaped(QString text)
{
    if (!text.contains(u'\\'))
        return text;
    // The pair must go first. Otherwise an escaped "\r\n" would match the next two steps
    // separately and give two line breaks instead of one. What a step inserts has no backslash, so
    // the later steps leave it alone.
    return text.replace("\\r\\n"_L1, "\r\n"_L1)
        .replace("\\r"_L1, "\r\n"_L1)
        .replace("\\n"_L1, "\r\n"_L1)
        .replace("\\t"_L1, "\t"_L1)
        .replace("\\\""_L1, "\""_L1);
}

// "hh:mm:ss:zzz", valid until this thread asks again. Asking for the local time costs more than all the rest
// of a line, so each thread does it once a second.
QByteArrayView localClockText(qint64 utcMillis)
{
    struct Clock
    {
        qint64 second = -1;
        char text[13] = {};
    };
    thread_local Clock clock;

    // Within the same second only the three digits of the milliseconds are written anew.
    if (const qint64 second = utcMillis / 1000; second != clock.second) {
        const QByteArray text =
            QDateTime::fromSecsSinceEpoch(second).time().toString(u"hh:mm:ss:").toLatin1();
        // Fills the first nine characters. The digits go to indexes 9 to 11: 42 millis give '0',
        // '4', '2'. Index 12 stays zero and ends the view.
        std::copy(text.begin(), text.end(), clock.text);
        clock.second = second;
    }
    const int millis = int(utcMillis % 1000);
    clock.text[9] = '0' + millis / 100;
    clock.text[10] = '0' + millis / 10 % 10;
    clock.text[11] = '0' + millis % 10;
    return clock.text;
}

// The result is a view into the signature, which must outlive it. "int a::B::c(int)" is cut at the
// last parenthesis to "int a::B::c", and the second "::" from the end leaves "B::c". With fewer
// than two separators the whole rest is returned, so "int main()" gives "int main".
QByteArrayView shortNameOf(const QByteArray& signature)
{
    std::string_view name(signature.constData(), signature.size());
    name = name.substr(0, name.rfind('('));
    if (name.starts_with("void "))
        name.remove_prefix(5);

    int separatorCount = 0;
    for (size_t end = name.size(); end >= 2; --end) {
        if (name[end - 1] == ':' && name[end - 2] == ':' && ++separatorCount == 2)
            return name.substr(end);
    }
    return name;
}

QString htmlBodyOf(const QString& text)
{
    constexpr auto networkError = "NETWORK_ERROR:"_L1;
    // Escaping comes first, or it would also escape the tags that are added below. It leaves
    // square brackets alone, so the markers are still found.
    QString body = text.toHtmlEscaped();
    if (body.startsWith(networkError)) {
        // The closing tag goes in before the opening one is prepended, while the prefix still ends
        // at this index.
        body.insert(networkError.size(), "</span>");
        body.prepend(R"(<span style="color:#800060; font-weight: bold;">)");
    }
    body.replace("[pre]", R"(<pre style="color: #700000; font-family: courier, serif; font-size: 9pt;">)");
    return body.replace("[/pre]", "</pre>");
}

} // namespace

LogEvent LogEvent::fromMessage(QtMsgType type, const QMessageLogContext& context, const QString& text)
{
    // The context holds plain pointers, whose texts are copied here. Null ones, as in a build
    // without message context, become empty arrays.
    return {.m_severity = severityOf(type),
            .m_category = context.category,
            .m_file = context.file,
            .m_function = context.function,
            .m_line = context.line,
            .m_version = context.version,
            .m_text = unescaped(text),
            .m_timeInUtcMillis = QDateTime::currentMSecsSinceEpoch()};
}

QString LogEvent::shortFunctionName() const
{
    return QString::fromUtf8(shortNameOf(m_function));
}

QByteArray LogEvent::toUtf8PlainText(QByteArrayView lineEnd) const
{
    QByteArray line = localClockText(m_timeInUtcMillis) % ' ' % lookOf(m_severity).label % ' '
                      % shortNameOf(m_function) % ':' % QByteArrayView(std::to_string(m_line)) % " - "
                      % m_text.toUtf8() % lineEnd;
    if (line.contains('['))
        line.replace("[pre]", "").replace("[/pre]", "");
    return line;
}

QString LogEvent::toHtml() const
{
    const SeverityLook& look = lookOf(m_severity);
    // One call fills all the places in a single pass, so a "%1" inside the logged text stays as it
    // is.
    return uR"(<font style="color: #204080;">%1</font> <span style="%2">&#160;%3&#160;</span>  <b>%4:%5</b> - %6)"_s
        .arg(QLatin1String(localClockText(m_timeInUtcMillis)), QLatin1String(look.htmlStyle),
             QLatin1String(look.label), shortFunctionName(), QString::number(m_line), htmlBodyOf(m_text));
}
