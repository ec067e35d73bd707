// The call stack of the current thread, innermost frame first. Names come from the dynamic symbol tables:
// a program must export its symbols (ENABLE_EXPORTS), and a function with internal linkage shows its address.
//
// `start` frames are skipped; `max` return addresses are captured, those of the walker itself among them.
#pragma once

#include <QList>

// One frame of a call stack. Names that are not known are empty.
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

namespace StackWalker {

// Frame 0 is the caller's.
[[gnu::noinline]] QList<StackFrame> walkStack(int start, int max);
[[gnu::noinline]] QString dumpStack(int start, int max);

// Frame 0 is the one with this return address. How many frames lie on top of it depends on the optimiser
// and on sanitizers, so counting them would not do.
QList<StackFrame> walkStackFrom(const void* returnAddress, int start, int max);

// A line a frame.
QString displayText(const QList<StackFrame>& frames);

} // namespace StackWalker
