/*
 * Starts the process in the constructor and then follows it by waiting in the event loop, through
 * which QProcess learns of output and exit. Output is collected as it is read, so looking for one
 * part does not use it up for later calls.
 */
#include "support/Program.h"

#include "support/Wait.h"

#include <sys/resource.h>

Program::Program(const QString& path, const QStringList& arguments)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("XDG_DATA_HOME", pathOf("application-data"));
    environment.insert("LC_ALL", "C.UTF-8");
    m_process.setProcessEnvironment(environment);
    m_process.setWorkingDirectory(m_directory.path());
    // Runs in the child before the program is loaded, so the test's own limit stays. A crash
    // leaves no core file.
    m_process.setChildProcessModifier([] {
        const rlimit none{};
        setrlimit(RLIMIT_CORE, &none);
    });
    m_process.start(path, arguments);
}

Program::~Program()
{
    m_process.kill();
    m_process.waitForFinished();
}

std::optional<int> Program::waitForExit()
{
    if (!waitUntil([this] { return hasEnded(); }) || m_process.error() == QProcess::FailedToStart)
        return std::nullopt;
    // After a crash QProcess gives the signal as the exit code on Unix, so a SIGSEGV becomes -11.
    return m_process.exitStatus() == QProcess::NormalExit ? m_process.exitCode() : -m_process.exitCode();
}

bool Program::waitForOutput(const QString& part)
{
    // The wait also ends with the program, hence the second look at the output.
    return waitUntil([&] { return output().contains(part) || hasEnded(); }) && output().contains(part);
}

QString Program::output()
{
    return m_output += m_process.readAllStandardOutput();
}

QString Program::errorOutput()
{
    return m_errorOutput += m_process.readAllStandardError();
}
