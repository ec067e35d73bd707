// The real server in a process of its own, and what that process costs.
//
//     ServerProgram server(data.folder(), writeTestCertificate(data.folder()));
//     TestClient client(server.port());
#pragma once

#include "common/SslArgs.h"
#include "support/Program.h"

class ServerProgram : public Program
{
public:
    ServerProgram(const QString& storageDir, const SslArgs& sslArgs, const QStringList& moreArguments = {},
                  quint16 port = 0);

    // Another program that announces its port in the server's words.
    ServerProgram(const QString& path, const QStringList& arguments) : Program(path, arguments) {}

    // Waits until it listens. 0, after printing its log, if it does not.
    quint16 port();

    // Stands for a full disk: from now on no write gets past that offset of a file.
    void limitFileSize(std::optional<qint64> byteCount);

    qint64 residentBytes() const { return memoryStatus("VmRSS"); }
    qint64 peakResidentBytes() const { return memoryStatus("VmHWM"); }

    // Processor time so far.
    double cpuSeconds() const;
    double mainThreadCpuSeconds() const;

private:
    qint64 memoryStatus(const QString& name) const;
    QString procFile(const QString& name) const;

    quint16 m_port = 0;
};
