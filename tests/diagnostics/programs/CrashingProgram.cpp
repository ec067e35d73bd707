// Sets diagnostics up as the server does, then commits the fault that its first argument names: on the main
// thread, or on a worker if the second argument is "worker".
#include "diagnostics/ApplicationLogger.h"
#include "diagnostics/CoreCrashReporter.h"
#include "diagnostics/ExecutionMonitor.h"

#include <QCoreApplication>
#include <QTemporaryFile>
#include <QThread>

#include <map>

// Each fault stays a function of its own in an optimised build, and no sanitizer gets in before the signal.
#define FAULT [[gnu::noipa, gnu::no_sanitize("undefined")]]

namespace fault {

volatile int zero = 0;
volatile int sink = 0;

FAULT void readNull()
{
    sink = *reinterpret_cast<const int*>(quintptr(zero));
}

FAULT void callNull()
{
    reinterpret_cast<void (*)()>(quintptr(zero))();
    sink = 1; // or the call would be a jump, which leaves no frame
}

FAULT void divideByZero()
{
    sink = sink / zero;
}

FAULT void executeGarbage()
{
    if (zero == 0)
        asm volatile("ud2");
}

FAULT void readBehindFile()
{
    QTemporaryFile file("mapped");
    if (file.open() && file.resize(1)) {
        const uchar* bytes = file.map(0, 1);
        if (bytes && file.resize(0))
            sink = *bytes;
    }
}

FAULT void overflowStack()
{
    if (zero == 0)
        overflowStack();
    sink = 1;
}

FAULT void readNullWhileLogging()
{
    QObject::connect(ApplicationLogger::global(), &ApplicationLogger::logEvent, [](const LogEvent& event) {
        if (event.m_severity == LogSeverity::Warning)
            readNull();
    });
    qWarning() << "The last line";
}

} // namespace fault

int main(int argc, char** argv)
{
    const std::map<QString, void (*)()> faults = {
        {"readNull", fault::readNull},
        {"callNull", fault::callNull},
        {"divideByZero", fault::divideByZero},
        {"executeGarbage", fault::executeGarbage},
        {"readBehindFile", fault::readBehindFile},
        {"overflowStack", fault::overflowStack},
        {"readNullWhileLogging", fault::readNullWhileLogging},
        {"simulateCrashInCurrentThread", ExecutionMonitor::simulateCrashInCurrentThread},
        {"simulateCrashInNewThread", ExecutionMonitor::simulateCrashInNewThread},
    };

    ExecutionMonitor::setCrashReportCallbackFunction(CoreCrashReporter::onCrashReport);
    return ExecutionMonitor::execute([&] {
        const QCoreApplication application(argc, argv);
        QCoreApplication::setApplicationName("Crasher");
        QCoreApplication::setApplicationVersion("1.2.3.4");
        ApplicationLogger::global();
        qInfo() << "About to crash";
        qCritical() << "This is no crash report";

        const QStringList arguments = QCoreApplication::arguments();
        const auto commitFault = faults.at(arguments.value(1));
        if (arguments.value(2) == "worker") {
            QThread* worker = QThread::create([=] { ExecutionMonitor::execute(commitFault); });
            worker->setObjectName("Worker");
            worker->start();
        } else {
            commitFault();
        }
        QCoreApplication::exec();
    });
}
