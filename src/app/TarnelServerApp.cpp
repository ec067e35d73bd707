#include "app/TarnelServerApp.h"

#include "app/CommandLineArgsHandler.h"
#include "app/ServerStack.h"
#include "common/DataLayerException.h"
#include "common/Version.h"
#include "diagnostics/ApplicationLogger.h"
#include "diagnostics/EventLoopFreezeLogger.h"
#include "initial_data_filler/InitialDataFiller.h"
#include "network/tls/CaCertificateLoader.h"
#include "server/TarnelServer.h"
#include "server/TarnelServerIdleDetector.h"
#include "server_control/TarnelServerControlExecutor.h"
#include "storage/migration/V8ToV9DatabaseConvertor.h"
#include "storage/sqlite/Schema.h"

#include <QDebug>
#include <QDir>
#include <QTemporaryFile>
#include <QThread>
#include <QTimer>

#include <cstdlib>

namespace {

constexpr qint64 LogFileSizeInBytes = 100 * 1024 * 1024;
constexpr int LogFileCount = 50;

void configureLogger(const QString& logDir)
{
    ApplicationLoggerConfig config = ApplicationLoggerConfig::defaultConfiguration();
    config.m_writeLogEventsToLogFile = !logDir.isEmpty();
    config.m_logFileMaximumSizeInBytes = LogFileSizeInBytes;
    config.m_logFilesMaximumNumber = LogFileCount;
    config.m_logFilesDirectory = logDir;
    ApplicationLogger* const logger = ApplicationLogger::global();
    logger->setConfig(config);

    // Somebody else may have made the directory: often root, before the server became a service.
    if (config.m_writeLogEventsToLogFile && !QTemporaryFile(logger->logDir().filePath("probe")).open())
        qWarning() << "Cannot write log files into:" << logger->logDir().path();
}

// A new directory is for this user alone, as it will hold password hashes, session ids and the TLS key.
[[nodiscard]] bool ensureStorageDir(const QString& absolutePath)
{
    const QString parentPath = QFileInfo(absolutePath).absolutePath();
    if (!QDir().mkpath(parentPath)) {
        qCritical() << "Cannot create storage folder:" << parentPath;
        return false;
    }
    if (!QDir().mkdir(absolutePath, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner)
        && !QFileInfo(absolutePath).isDir()) {
        qCritical() << "Cannot create directory:" << absolutePath;
        return false;
    }
    return true;
}

// QLockFile keeps the reason to itself.
QString whyNotWritable(const QString& path)
{
    QFile existing(path);
    if (existing.exists() && !existing.open(QIODevice::ReadWrite))
        return path + ": " + existing.errorString();
    QTemporaryFile probe(path);
    const bool isWritten = probe.open() && probe.write("?") == 1 && probe.flush();
    return isWritten ? path : path + ": " + probe.errorString();
}

TarnelServerConfig serverConfig(const CommandLineArgs& args, const QString& storageDir)
{
    TarnelServerConfig config;
    config.m_listenHostPort = args.m_listenHostPort;
    config.m_sslArgs = args.m_sslArgs;
    config.m_isCloudModeEnabled = args.m_isCloudModeEnabled;
    config.m_attachmentsDir = QDir(storageDir).filePath("attachments");
    config.m_webRootDir = args.m_webRootDir;
    config.m_webApiUserSessionTimeoutInSeconds = args.m_webApiUserSessionTimeoutInSeconds;
    config.m_mobileUserSessionTimeoutInSeconds = args.m_mobileUserSessionTimeoutInSeconds;
    config.m_push.m_tokenServiceUrl = qEnvironmentVariable(PushConfig::TokenServiceUrlVariable);
    return config;
}

} // namespace

TarnelServerApp::TarnelServerApp(int& argc, char** argv, const Version& version)
    : QCoreApplication(argc, argv)
{
    QThread::currentThread()->setObjectName("MainThread");
    new EventLoopFreezeLogger(this);
    setOrganizationName("Tarnel");
    setApplicationName("Tarnel Server");
    setApplicationVersion(version.toMajorMinorPatchBuildString());

    const CommandLineArgs args = CommandLineArgs::parseOrExit(arguments());
    configureLogger(args.m_logDir);
    qInfo() << "Starting Tarnel Server...";
    qInfo().noquote() << "Version:" << applicationVersion();

    try {
        // exit() has no effect before the event loop runs.
        if (!start(args))
            QTimer::singleShot(0, this, [] { QCoreApplication::exit(EXIT_FAILURE); });
    } catch (const DataLayerException& exception) {
        // main reports it too, but only to the console: without this object nothing reaches the log files.
        qCritical().noquote() << "Cannot use the database:" << exception.what();
        throw;
    }
}

TarnelServerApp::~TarnelServerApp() = default;

bool TarnelServerApp::start(const CommandLineArgs& args)
{
    const QString storageDir = QDir::cleanPath(QFileInfo(args.m_storageDir).absoluteFilePath());
    const QString databasePath = QDir(storageDir).filePath(Schema::DatabaseFileName);
    if (!ensureStorageDir(storageDir) || !lockDatabase(databasePath))
        return false;

    // Under the lock, so that two servers that start together do not both convert.
    if (!V8ToV9DatabaseConvertor::tryToConvertIfNotExists(storageDir))
        return false;

    if (QFile::exists(databasePath))
        qInfo() << "Using existing database: " << databasePath;
    m_stack = std::make_unique<ServerStack>(databasePath);

    // The server starts whatever becomes of a command.
    CommandLineArgsHandler(args).executeCommands(m_stack->engine());
    m_stack->serve(serverConfig(args, storageDir));
    if (args.m_isCloudModeEnabled && args.m_idleTimeoutInSeconds != 0)
        new TarnelServerIdleDetector(args.m_idleTimeoutInSeconds, m_stack->server()->tcpConnectionPool(),
                                     this);

    // Only now, since a port that is taken ends the process on the spot.
    m_caCertificatesLoading = CaCertificateLoader::loadExtraCaCertificatesAside();

    if (args.m_isCloudModeEnabled)
        (new TarnelServerControlExecutor(args.m_controlServerHostPort, {}, m_stack->server()))->start();
    InitialDataFiller::start(args.m_testDataFillerConfigPathName, m_stack->engine(),
                             m_stack->attachmentFileStorage());
    return true;
}

bool TarnelServerApp::lockDatabase(const QString& databasePath)
{
    m_lockFile = std::make_unique<QLockFile>(databasePath + ".lock");
    m_lockFile->setStaleLockTime(0); // age alone never frees it
    // Succeeds only if no living process holds the file, whichever process number and host name it shows.
    m_lockFile->removeStaleLockFile();
    if (m_lockFile->tryLock(0))
        return true;

    // Even the file of a dead process stays if it is somebody else's, often root's, or in a directory that is
    // not writable.
    const QFileInfo file(m_lockFile->fileName());
    const bool isWritable = (file.isWritable() || !file.exists()) && QFileInfo(file.path()).isWritable();
    if (m_lockFile->error() == QLockFile::LockFailedError && isWritable)
        qCritical() << "Database is locked by another process.";
    else
        qCritical().noquote() << "Cannot write the lock file:" << whyNotWritable(m_lockFile->fileName());
    return false;
}

bool TarnelServerApp::notify(QObject* receiver, QEvent* event)
{
    try {
        return QCoreApplication::notify(receiver, event);
    } catch (const DataLayerException& exception) {
        qCritical() << exception.toString();
        // The database may have rolled back more than this one write, and the caches would go on showing it.
        if (m_stack)
            m_stack->engine()->clearStorageCache();
        return false;
    }
}
