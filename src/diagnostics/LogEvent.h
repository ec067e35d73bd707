// One log record and its renderings. The plain one is the line of the console and the log files:
//
//     14:03:07:042 WARNING EventLoopFreezeLogger::onService:31 - Freeze for 250 millis in "MainThread"
#pragma once

#include "diagnostics/LogSeverity.h"

struct LogEvent
{
    LogSeverity m_severity;
    QByteArray m_category;
    QByteArray m_file;
    QByteArray m_function; // the whole signature
    int m_line = 0;
    int m_version = 0; // of Qt's message context
    QString m_text;
    qint64 m_timeInUtcMillis = 0;

    // The record of a message that is being logged now. Line breaks, tabs and quotes that Qt's debug
    // stream has escaped become characters again.
    static LogEvent fromMessage(QtMsgType type, const QMessageLogContext& context, const QString& text);

    // "Class::method" of "void space::Class::method(int)".
    QString shortFunctionName() const;

    // Both show the local time. What a text puts between "[pre]" and "[/pre]" is preformatted in HTML.
    QByteArray toUtf8PlainText(QByteArrayView lineEnd = {}) const;
    QString toHtml() const;
};
