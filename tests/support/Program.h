// A program that a test runs as a process of its own. It gets a fresh working directory, which also holds its
// application data, and is killed if it outlives this object.
//
//     Program server(TARNEL_SERVER, {"--version"});
//     EXPECT_EQ(server.waitForExit(), 0);
#pragma once

#include <QProcess>
#include <QTemporaryDir>

#include <optional>

class Program
{
public:
    Program(const QString& path, const QStringList& arguments);
    ~Program();

    // The exit code, or minus the number of the signal that ended it. Nothing if it does not end.
    std::optional<int> waitForExit();

    [[nodiscard]] bool waitForOutput(const QString& part);

    // Everything so far.
    QString output();
    QString errorOutput();

    bool hasEnded() const { return m_process.state() == QProcess::NotRunning; }
    qint64 processId() const { return m_process.processId(); }
    QString pathOf(const QString& name) const { return m_directory.filePath(name); }

private:
    QTemporaryDir m_directory;
    QProcess m_process;
    QByteArray m_output;
    QByteArray m_errorOutput;
};
