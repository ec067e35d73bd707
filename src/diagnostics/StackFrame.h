// One frame of a call stack. Names that are not known are empty.
#pragma once

#include <QString>

struct StackFrame
{
    const void* m_address = nullptr;
    quintptr m_offsetInModule = 0; // what addr2line takes; 0 if it is not known
    QString m_functionName;
    QString m_moduleName;
    QString m_sourceFileName;
    int m_sourceLineNumber = 0;
    bool m_isNull = true;

    StackFrame() = default;
    StackFrame(const void* address, const QString& functionName, const QString& moduleName,
               const QString& sourceFileName = {}, int sourceLineNumber = 0);

    // Its line in a crash report: "tarnel-server - Engine::start()", or without a name "tarnel-server -
    // +0x1a2b()".
    QString displayText() const;
    QString toString() const;
};
