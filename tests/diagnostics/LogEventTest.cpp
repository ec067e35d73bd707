#include "diagnostics/LogEvent.h"
#include "support/LogCapture.h"
#include "support/Test.h"

#include <QDateTime>

namespace {

LogEvent eventOf(QtMsgType type, const char* function, const QString& text)
{
    LogEvent event =
        LogEvent::fromMessage(type, QMessageLogContext("src/A.cpp", 31, function, "default"), text);
    event.m_timeInUtcMillis = QDateTime(QDate(2026, 3, 4), QTime(14, 3, 7, 42)).toMSecsSinceEpoch();
    return event;
}

} // namespace

TEST(LogEvent, isOneLineWithTheLocalTime)
{
    LogEvent event = eventOf(QtWarningMsg, "void Clock::tick()", "Grüße [pre]a[/pre] [b]");
    EXPECT_EQ(event.toUtf8PlainText(), "14:03:07:042 WARNING Clock::tick:31 - Grüße a [b]");

    event.m_timeInUtcMillis += 60'958;
    EXPECT_EQ(event.toUtf8PlainText().left(13), "14:04:08:000 ");
    EXPECT_EQ(eventOf(QtInfoMsg, nullptr, "x").toUtf8PlainText(), "14:03:07:042 INFO :31 - x");
}

TEST(LogEvent, takesItsSeverityFromTheMessageType)
{
    const std::pair<QtMsgType, const char*> cases[] = {{QtDebugMsg, "DEBUG"},     {QtInfoMsg, "INFO"},
                                                       {QtWarningMsg, "WARNING"}, {QtCriticalMsg, "CRITICAL"},
                                                       {QtFatalMsg, "FATAL"},     {QtMsgType(7), "DEBUG"}};
    for (const auto& [type, label] : cases) {
        const LogEvent event = eventOf(type, "f()", "");
        EXPECT_EQ(event.m_severity.name().toUpper(), label);
        EXPECT_EQ(event.toUtf8PlainText().split(' ')[1], label);
    }
}

TEST(LogEvent, undoesTheEscapesOfTheDebugStream)
{
    EXPECT_EQ(eventOf(QtDebugMsg, "", R"(a\r\nb\rc\nd\te\"f\x)").m_text, "a\r\nb\r\nc\r\nd\te\"f\\x");
}

TEST(LogEvent, shortensTheFunctionToItsLastTwoNames)
{
    const std::pair<const char*, const char*> cases[] = {
        {"virtual void space::Logger::setConfig(const other::Config&)", "Logger::setConfig"},
        {"void EventLoopFreezeLogger::onService()", "EventLoopFreezeLogger::onService"},
        {"static LogSeverity LogSeverity::fromInt(int)", "static LogSeverity LogSeverity::fromInt"},
        {"int main(int, char**)", "int main"},
        {"Server::start()::<lambda()>", "start()::<lambda"},
        {"", ""},
    };
    for (const auto& [signature, shortName] : cases)
        EXPECT_EQ(eventOf(QtDebugMsg, signature, "").shortFunctionName(), shortName);
}

TEST(LogEvent, isEscapedAndMarkedUpInHtml)
{
    EXPECT_EQ(
        eventOf(QtInfoMsg, "void A::b()", "NETWORK_ERROR: <%1> & [pre]\"c\"[/pre]").toHtml(),
        R"(<font style="color: #204080;">14:03:07:042</font> <span style="color: blue;">&#160;INFO&#160;</span>)"
        R"(  <b>A::b:31</b> - <span style="color:#800060; font-weight: bold;">NETWORK_ERROR:</span> &lt;%1&gt; )"
        R"(&amp; <pre style="color: #700000; font-family: courier, serif; font-size: 9pt;">&quot;c&quot;</pre>)");
}

TEST(LogSeverity, ofAnUnknownNumberIsDebug)
{
    LogCapture log;
    EXPECT_EQ(LogSeverity::fromInt(7).value(), LogSeverity::Debug);
    EXPECT_EQ(log.take(), QStringList{"Unexpected value: 7"});
}
