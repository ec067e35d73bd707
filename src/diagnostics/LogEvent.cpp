#include "diagnostics/LogEvent.h"

#include <QDateTime>
#include <QStringBuilder>

using namespace Qt::StringLiterals;

namespace {

struct SeverityLook
{
    QStringView label;
    QStringView htmlStyle;
};

// clang-format off
constexpr SeverityLook severityLooks[] = { // by value
    {u"FATAL",    u"color: yellow; background-color: red"},
    {u"CRITICAL", u"color: yellow; background-color: red"},
    {u"WARNING",  u"color: red; background-color: yellow;"},
    {u"INFO",     u"color: blue;"},
    {u"DEBUG",    u"color: green;"},
};
// clang-format on
constexpr SeverityLook unnamedSeverityLook = {u"UNKNOWN", u"color: red;"};

const SeverityLook& lookOf(LogSeverity severity)
{
    const auto index = size_t(severity.value());
    return index < std::size(severityLooks) ? severityLooks[index] : unnamedSeverityLook;
}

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
    return text.replace("\\r\\n"_L1, "\r\n"_L1)
        .replace("\\r"_L1, "\r\n"_L1)
        .replace("\\n"_L1, "\r\n"_L1)
        .replace("\\t"_L1, "\t"_L1)
        .replace("\\\""_L1, "\""_L1);
}

// "hh:mm:ss:zzz". Asking for the local time costs more than all the rest of a line, so each thread does it
// once a second.
QString localClockText(qint64 utcMillis)
{
    struct Clock
    {
        qint64 second = -1;
        char16_t text[13] = {};
    };
    thread_local Clock clock;

    if (const qint64 second = utcMillis / 1000; second != clock.second) {
        const QString text = QDateTime::fromSecsSinceEpoch(second).time().toString(u"hh:mm:ss:");
        std::copy_n(text.utf16(), text.size(), clock.text);
        clock.second = second;
    }
    const int millis = int(utcMillis % 1000);
    clock.text[9] = u'0' + millis / 100;
    clock.text[10] = u'0' + millis / 10 % 10;
    clock.text[11] = u'0' + millis % 10;
    return QString::fromUtf16(clock.text);
}

QStringView shortNameOf(QStringView signature)
{
    if (const qsizetype parenthesis = signature.lastIndexOf(u'('); parenthesis >= 0)
        signature.truncate(parenthesis);
    if (signature.startsWith(u"void "))
        signature = signature.sliced(5);

    int separatorCount = 0;
    for (qsizetype end = signature.size(); end >= 2; --end) {
        if (signature[end - 1] == u':' && signature[end - 2] == u':' && ++separatorCount == 2)
            return signature.sliced(end);
    }
    return signature;
}

QString htmlBodyOf(const QString& text)
{
    constexpr auto networkError = "NETWORK_ERROR:"_L1;
    QString body = text.toHtmlEscaped();
    if (body.startsWith(networkError)) {
        body.insert(networkError.size(), "</span>");
        body.prepend(R"(<span style="color:#800060; font-weight: bold;">)");
    }
    body.replace("[pre]", R"(<pre style="color: #700000; font-family: courier, serif; font-size: 9pt;">)");
    return body.replace("[/pre]", "</pre>");
}

} // namespace

LogEvent LogEvent::fromMessage(QtMsgType type, const QMessageLogContext& context, const QString& text)
{
    return {.m_severity = severityOf(type),
            .m_category = QString::fromUtf8(context.category),
            .m_file = QString::fromUtf8(context.file),
            .m_function = QString::fromUtf8(context.function),
            .m_line = context.line,
            .m_version = context.version,
            .m_text = unescaped(text),
            .m_timeInUtcMillis = QDateTime::currentMSecsSinceEpoch()};
}

QString LogEvent::shortFunctionName() const
{
    return shortNameOf(m_function).toString();
}

QByteArray LogEvent::toUtf8PlainText() const
{
    QString line = localClockText(m_timeInUtcMillis) % u' ' % lookOf(m_severity).label % u' '
                   % shortNameOf(m_function) % u':' % QString::number(m_line) % u" - " % m_text;
    if (line.contains(u'['))
        line.remove("[pre]"_L1).remove("[/pre]"_L1);
    return line.toUtf8();
}

QString LogEvent::toHtml() const
{
    const SeverityLook& look = lookOf(m_severity);
    return uR"(<font style="color: #204080;">%1</font> <span style="%2">&#160;%3&#160;</span>  <b>%4:%5</b> - %6)"_s
        .arg(localClockText(m_timeInUtcMillis), look.htmlStyle, look.label, shortNameOf(m_function),
             QString::number(m_line), htmlBodyOf(m_text));
}
