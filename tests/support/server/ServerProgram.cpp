/*
 * Starts the server's program with its address, storage and certificate, and then watches it from
 * outside. The port comes from what it prints, the costs from its processor clock and from /proc.
 * If the system gives no figures for the process, the measuring methods end the whole test program
 * through qFatal().
 */
#include "support/server/ServerProgram.h"

#include "diagnostics/impl/ProcFile.h"
#include "support/Wait.h"

#include <QRegularExpression>

#include <cstdio>
#include <ctime>
#include <sys/resource.h>

ServerProgram::ServerProgram(const QString& storageDir, const SslArgs& sslArgs,
                             const QStringList& moreArguments, quint16 port)
    : Program(TARNEL_SERVER, QStringList{"--listen", QString("127.0.0.1:%1").arg(port), "--storage-dir",
                                         storageDir, "--ssl-certificate", sslArgs.m_sslCertificatePath,
                                         "--ssl-private-key", sslArgs.m_sslPrivateKeyPath}
                                 + moreArguments)
{
}

quint16 ServerProgram::port()
{
    // With port 0 the system picks one, so the real number is known only from this line. The dot
    // at the end keeps a number that is only half received from matching.
    const QRegularExpression listening(R"(waiting for incoming connections, address: 127.0.0.1:(\d+)\.)");
    const auto isKnown = [&] {
        // No match gives an empty text and so 0, which means waiting on. Once found, the port is
        // kept and the output is not searched again.
        if (m_port == 0)
            m_port = listening.match(output()).captured(1).toUShort();
        return m_port != 0;
    };
    if (!waitUntil(isKnown))
        std::fprintf(stderr, "The server does not listen:\n%s", qPrintable(output() + errorOutput()));
    return m_port;
}

void ServerProgram::limitFileSize(std::optional<qint64> byteCount)
{
    // Only the soft limit is lowered. The hard one stays infinite, so a later call without a count
    // can lift the limit again.
    const rlimit limit{byteCount ? rlim_t(*byteCount) : RLIM_INFINITY, RLIM_INFINITY};
    if (prlimit(pid_t(processId()), RLIMIT_FSIZE, &limit, nullptr) != 0)
        qFatal("Cannot limit the size of the server's files.");
}

double ServerProgram::cpuSeconds() const
{
    clockid_t clock{};
    timespec time{};
    if (clock_getcpuclockid(pid_t(processId()), &clock) != 0 || clock_gettime(clock, &time) != 0)
        qFatal("The server has ended.");
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

double ServerProgram::mainThreadCpuSeconds() const
{
    // The first field is the time spent on a processor, in nanoseconds, and the file directly
    // under the process covers its main thread only.
    return procFile("schedstat").section(' ', 0, 0).toDouble() / 1e9;
}

qint64 ServerProgram::memoryStatus(const QString& name) const
{
    // "VmRSS:   2048 kB" gives 2048 * 1024 = 2097152 bytes. A name that is not in the file gives
    // 0.
    return QRegularExpression(name + R"(:\s*(\d+) kB)").match(procFile("status")).captured(1).toLongLong()
           * 1024;
}

QString ServerProgram::procFile(const QString& name) const
{
    const std::optional<QByteArray> text = ProcFile::read(QString("/proc/%1/%2").arg(processId()).arg(name));
    if (!text)
        qFatal("The server has ended.");
    return *text;
}
