#include "BuildVersion.h"
#include "app/TarnelServerApp.h"
#include "common/Version.h"
#include "diagnostics/CoreCrashReporter.h"
#include "diagnostics/ExecutionMonitor.h"

#include <cstdlib>

int main(int argc, char** argv)
{
    ExecutionMonitor::setCrashReportCallbackFunction(CoreCrashReporter::onCrashReport);

    int exitCode = EXIT_SUCCESS;
    const int result = ExecutionMonitor::execute([&] {
        TarnelServerApp application(argc, argv, Version::fromString(BuildVersion));
        exitCode = TarnelServerApp::exec();
    });
    return result == 0 ? exitCode : EXIT_FAILURE;
}
