// The call stack of the current thread, innermost frame first. Names come from the dynamic symbol tables:
// a program must export its symbols (ENABLE_EXPORTS), and a function with internal linkage shows its address.
//
// `start` frames are skipped; `max` return addresses are captured, those of the walker itself among them.
#pragma once

#include "diagnostics/StackFrame.h"

#include <QList>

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
