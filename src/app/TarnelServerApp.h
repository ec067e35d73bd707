// The application object. It builds the server from the command line, in a fixed order, and takes it down in
// the reverse one.
#pragma once

#include <QCoreApplication>
#include <QLockFile>

#include <future>
#include <memory>

class ServerStack;
class Version;
struct CommandLineArgs;

class TarnelServerApp : public QCoreApplication
{
public:
    // A wrong command line ends the process here. Any later failure is logged and makes exec() return 1.
    // A database that cannot be opened throws DataLayerException.
    TarnelServerApp(int& argc, char** argv, const Version& version);
    ~TarnelServerApp() override;

    // A failure of the database ends the handling of one event, not the server.
    bool notify(QObject* receiver, QEvent* event) override;

private:
    [[nodiscard]] bool start(const CommandLineArgs& args);
    [[nodiscard]] bool lockDatabase(const QString& databasePath);

    // First among the members, so that it is released only when all that uses the database has gone.
    std::unique_ptr<QLockFile> m_lockFile;
    std::unique_ptr<ServerStack> m_stack;
    std::future<void> m_caCertificatesLoading;
};
