// The guard under which every thread does its work. An exception ends one task and is logged; a fatal signal
// (SIGSEGV, SIGILL, SIGFPE, SIGBUS) leaves a report with the call stack before the process aborts.
//
//     void Worker::run() { ExecutionMonitor::execute([this] { exec(); }); }
#pragma once

#include <QString>

#include <functional>

class ExecutionMonitor
{
public:
    // 0 if the task returned, 1 if it threw. From the first call on, the fatal signals of all threads are
    // reported; a stack overflow only in the threads that have called this.
    static int execute(const std::function<void()>& task);

    // Gets the report, on the thread that faulted; without one the report is logged. To be set before there
    // is a second thread.
    static void setCrashReportCallbackFunction(const std::function<void(const QString&)>& callback);

    // The call stack as text, beginning with this function. See StackWalker for the arguments.
    static QString dumpStack(int start, int max);

    // End the process with a real fault, so that an administrator can see crash reports work.
    [[noreturn]] static void simulateCrashInCurrentThread();
    static void simulateCrashInNewThread();
};
