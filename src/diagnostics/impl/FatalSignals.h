// Turns SIGSEGV, SIGILL, SIGFPE and SIGBUS into a crash report, followed by an abort.
#pragma once

#include <QString>

#include <functional>

namespace FatalSignals {

// Installs the handlers of the process and gives this thread a stack to run them on, each only once.
void guardCurrentThread();

void setReportCallback(const std::function<void(const QString&)>& callback);

// "Signal SIGFPE emited. Cause: integer divide by zero"
QString describe(int number, int causeCode);

} // namespace FatalSignals
