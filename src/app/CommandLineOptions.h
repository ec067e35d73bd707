// The options that the server knows, and the help that explains them.
#pragma once

#include <QString>

class QCommandLineParser;

namespace Option {

inline constexpr char Listen[] = "listen";
inline constexpr char StorageDir[] = "storage-dir";
inline constexpr char SslCertificate[] = "ssl-certificate";
inline constexpr char SslPrivateKey[] = "ssl-private-key";
inline constexpr char SslPrivateKeyPassword[] = "ssl-private-key-password";
inline constexpr char CreateAdmin[] = "create-admin";
inline constexpr char ChangePassword[] = "change-password";
inline constexpr char UserName[] = "username";
inline constexpr char Password[] = "password";
inline constexpr char ControlServer[] = "control-server";
inline constexpr char IdleTimeout[] = "idle-timeout-in-sec";
inline constexpr char WebApiSessionTimeout[] = "web-api-session-timeout";
inline constexpr char MobileSessionTimeout[] = "mobile-session-timeout";
inline constexpr char TestDataFillerConfig[] = "test-data-filler-config";
inline constexpr char WebRootDir[] = "web-root-dir";
inline constexpr char LogDir[] = "log-dir";

} // namespace Option

namespace CommandLineOptions {

inline constexpr int DefaultWebApiSessionTimeoutInSeconds = 30 * 60;
inline constexpr int DefaultMobileSessionTimeoutInSeconds = 7 * 24 * 60 * 60;

// Gives the parser the options of this mode, and a description whose examples call the program by this path.
void setUp(QCommandLineParser& parser, const QString& programPath, bool isCloudMode);

// An option as messages name it: '--listen'
QString quote(const char* option);

} // namespace CommandLineOptions
