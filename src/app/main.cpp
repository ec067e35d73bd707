#include "BuildVersion.h"
#include "app/TarnelServerApp.h"
#include "common/Version.h"
#include "diagnostics/CoreCrashReporter.h"
#include "diagnostics/ExecutionMonitor.h"
#include "network/EpollEventDispatcher.h"

#include <QThreadPool>
#include <QTimer>

#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <malloc.h>
#include <unistd.h>

namespace {

constexpr int MemoryReturnIntervalMs = 10'000;

// Whoever starts the server may have closed them. The first files to be opened would take their numbers, and
// the log would be written into those.
void openClosedStandardStreams()
{
    int descriptor = STDIN_FILENO;
    while (descriptor >= 0 && descriptor <= STDERR_FILENO)
        descriptor = open("/dev/null", O_RDWR);
    close(descriptor);
}

// The transfer of a file frees and takes a few megabytes for every chunk. Left to itself the allocator
// returns them to the system each time, which halves the speed.
void keepFreedMemoryForReuse()
{
    constexpr int Size = 16 * 1024 * 1024;
    mallopt(M_MMAP_THRESHOLD, Size);
    mallopt(M_TRIM_THRESHOLD, Size);
}

// What a crowd has needed must not stay with the process for ever all the same. The allocator gives back only
// what lies at the end of its heaps, unless it is asked to look between the blocks that are still in use.
void returnFreedMemory()
{
    QThreadPool::globalInstance()->tryStart([] { malloc_trim(0); });
}

} // namespace

int main(int argc, char** argv)
{
    openClosedStandardStreams();

    // A reader of the console that goes away, or a limit on the size of files, makes a write fail. No more.
    std::signal(SIGPIPE, SIG_IGN);
    std::signal(SIGXFSZ, SIG_IGN);

    keepFreedMemoryForReuse();
    ExecutionMonitor::setCrashReportCallbackFunction(CoreCrashReporter::onCrashReport);

    // The sockets of HTTP and WebSocket clients belong to this thread: idle ones must not slow it down.
    QCoreApplication::setEventDispatcher(new EpollEventDispatcher);

    int exitCode = EXIT_SUCCESS;
    const int result = ExecutionMonitor::execute([&] {
        TarnelServerApp application(argc, argv, Version::fromString(BuildVersion));
        QTimer timer;
        timer.callOnTimeout(returnFreedMemory);
        timer.start(MemoryReturnIntervalMs);
        exitCode = TarnelServerApp::exec();
    });
    return result == 0 ? exitCode : EXIT_FAILURE;
}
