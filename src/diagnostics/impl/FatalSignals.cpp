#include "diagnostics/impl/FatalSignals.h"

#include "diagnostics/StackWalker.h"

#include <QDebug>
#include <QThread>

#include <array>
#include <csignal>
#include <cstdlib>
#include <memory>
#include <mutex>

#include <ucontext.h>
#include <unistd.h>

namespace {

constexpr int ReportedDepth = 150;
constexpr unsigned SecondsForReport = 10;

struct FatalSignal
{
    int number;
    const char* name;
    std::array<const char*, 8> causes; // by si_code, from 1
};

constexpr FatalSignal fatalSignals[] = {
    {SIGSEGV, "SIGSEGV", {"address not mapped to object", "invalid permissions for mapped object"}},
    {SIGILL,
     "SIGILL",
     {"illegal opcode", "illegal operand", "illegal addressing mode", "illegal trap", "privileged opcode",
      "privileged register", "co-processor error", "internal stack error"}},
    {SIGFPE,
     "SIGFPE",
     {"integer divide by zero", "integer overflow", "floating point divide by zero",
      "floating point overflow", "floating point underflow", "floating point inexact result",
      "invalid floating point operation", "subscript out of range"}},
    {SIGBUS,
     "SIGBUS",
     {"invalid address alignment", "non-existent physical address", "object specific hardware error"}},
};

// Where the handler runs, so that it has room when the thread's own stack is used up.
class SignalStack
{
public:
    SignalStack()
    {
        const stack_t stack{.ss_sp = m_memory.get(), .ss_flags = 0, .ss_size = Size};
        sigaltstack(&stack, &m_previous);
    }

    ~SignalStack() { sigaltstack(&m_previous, nullptr); }

private:
    static constexpr size_t Size = 256 * 1024;

    const std::unique_ptr<char[]> m_memory = std::make_unique_for_overwrite<char[]>(Size);
    stack_t m_previous{}; // a sanitizer has one of its own there, and frees whichever it finds
};

// Never destroyed: a thread may fault while the process exits.
std::function<void(const QString&)>& reportCallback()
{
    static auto* const callback = new std::function<void(const QString&)>;
    return *callback;
}

// After a call through a wild pointer there is no code where the thread stands, and walking the stack from
// there would fault again. Taking the call back makes the caller the innermost frame.
void undoWildCall([[maybe_unused]] const siginfo_t& info, [[maybe_unused]] ucontext_t& context)
{
#ifdef __x86_64__
    greg_t* registers = context.uc_mcontext.gregs;
    if (info.si_signo != SIGSEGV || reinterpret_cast<greg_t>(info.si_addr) != registers[REG_RIP])
        return;
    registers[REG_RIP] = *reinterpret_cast<const greg_t*>(registers[REG_RSP]);
    registers[REG_RSP] += sizeof(greg_t);
#endif
}

QString reportOf(const QString& description, const QList<StackFrame>& frames)
{
    const QString threadName = gettid() == getpid() ? "Main Thread" : QThread::currentThread()->objectName();
    return QString("Unable to continue because of a hardware or system error:\n\n"
                   "\"%1\"\n\n"
                   "Thread: %2\n\n"
                   "Call stack:\n%3\n\n"
                   "Sorry, but this error is unrecoverable, application will be closed.")
        .arg(description, threadName, StackWalker::displayText(frames));
}

void onFatalSignal(int number, siginfo_t* info, void* context)
{
    // What follows allocates and logs, and the fault may have left either locked. The alarm then ends the
    // process, so that a supervisor can start a new one.
    alarm(SecondsForReport);
    undoWildCall(*info, *static_cast<ucontext_t*>(context));
    try {
        // A handler returns to the system's trampoline; the frame after that one is where the fault was.
        const QList<StackFrame> frames =
            StackWalker::walkStackFrom(__builtin_return_address(0), 1, ReportedDepth);
        const QString report = reportOf(FatalSignals::describe(number, info->si_code), frames);
        if (reportCallback())
            reportCallback()(report);
        else
            qCritical() << report;
    } catch (...) {
        // There is nobody left to tell.
    }
    std::abort();
}

void installHandlers()
{
    // The first walk loads the unwinder's library, which is better not left to a damaged process.
    StackWalker::walkStack(0, 1);

    struct sigaction action = {};
    action.sa_sigaction = onFatalSignal;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    sigemptyset(&action.sa_mask);
    for (const FatalSignal& fatal : fatalSignals)
        sigaction(fatal.number, &action, nullptr);
}

} // namespace

void FatalSignals::guardCurrentThread()
{
    static std::once_flag installed;
    std::call_once(installed, installHandlers);
    thread_local const SignalStack stack;
}

void FatalSignals::setReportCallback(const std::function<void(const QString&)>& callback)
{
    reportCallback() = callback;
}

QString FatalSignals::describe(int number, int causeCode)
{
    const char* name = "Undefined";
    const char* cause = nullptr;
    for (const FatalSignal& fatal : fatalSignals) {
        if (fatal.number != number)
            continue;
        name = fatal.name;
        if (causeCode >= 1 && causeCode <= std::ssize(fatal.causes))
            cause = fatal.causes[causeCode - 1];
    }
    return QString("Signal %1 emited. Cause: %2").arg(name, cause ? cause : "undefined");
}
