/*
 * Turns the command line into checked settings, or ends the process. parseOrExit() takes out the
 * cloud switch, lets QCommandLineParser sort the rest by the options of that mode, and then
 * fetches the values through small helpers. A helper that meets a bad value does not return, so
 * the code behind it needs no error branch.
 */
#include "app/CommandLineArgs.h"

#include "app/CommandLineOptions.h"

#include <QCommandLineParser>
#include <QDebug>

#include <cstdlib>

using namespace CommandLineOptions;
using namespace Option;

namespace {

[[noreturn]] void refuse(const QString& message)
{
    qCritical() << message;
    std::exit(EXIT_FAILURE);
}

// Has to run before the parser, which does not know these words and would report them as unknown
// options.
void refuseServiceWords(const QStringList& arguments)
{
    for (const char* word :
         {"--run-as-service", "--install-service", "--uninstall-service", "--start-service"}) {
        if (arguments.contains(word)) {
            qCritical() << "The options '--run-as-service', '--install-service', '--uninstall-service' and "
                           "'--start-service' are available only on Windows.";
            std::exit(EXIT_FAILURE);
        }
    }
}

// An absent option yields its default, so one with a default is refused only if it was given an
// empty value. The purpose continues the sentence, as in "is required to enable SSL encryption."
QString requiredText(const QCommandLineParser& parser, const char* option, const QString& purpose = {})
{
    QString text = parser.value(option);
    if (text.isEmpty())
        refuse("The " + quote(option) + " option is required" + (purpose.isEmpty() ? "" : " to ") + purpose
               + '.');
    return text;
}

HostPort requiredHostPort(const QCommandLineParser& parser, const char* option)
{
    HostPort hostPort = HostPort::fromHostPortString(requiredText(parser, option));
    if (hostPort.m_isNull)
        refuse("Invalid " + quote(option) + " option. HOST:PORT format is expected.");
    return hostPort;
}

// Absent and empty both give the default. "12s" and 3000000000, which does not fit an int, are
// refused, while 0 and negative numbers pass.
int numberOr(int defaultValue, const QCommandLineParser& parser, const char* option)
{
    const QString text = parser.value(option);
    if (text.isEmpty())
        return defaultValue;
    bool isNumber = false;
    const int number = text.toInt(&isNumber);
    if (!isNumber)
        refuse("The " + quote(option) + " option is invalid.");
    return number;
}

// A key or a password without a certificate is dropped.
SslArgs sslArgsOf(const QCommandLineParser& parser)
{
    const QString certificatePath = parser.value(SslCertificate);
    if (certificatePath.isEmpty())
        return {};
    // A certificate makes the key mandatory, but the password may stay empty.
    return SslArgs::of(certificatePath, requiredText(parser, SslPrivateKey, "enable SSL encryption"),
                       parser.value(SslPrivateKeyPassword));
}

// Only checks: the texts are thrown away here, and parseOrExit() reads them again for the result.
void checkAccountCommand(const QCommandLineParser& parser)
{
    if (parser.isSet(CreateAdmin) && parser.isSet(ChangePassword))
        refuse("The options " + quote(CreateAdmin) + " and " + quote(ChangePassword)
               + " can't be used simultaneously.");

    if (parser.isSet(CreateAdmin)) {
        requiredText(parser, UserName, "create new user with admin rights");
        requiredText(parser, Password, "create new user with admin rights");
    } else if (parser.isSet(ChangePassword)) {
        requiredText(parser, UserName, "change user password");
        requiredText(parser, Password, "update user password");
    }
}

} // namespace

CommandLineArgs CommandLineArgs::parseOrExit(QStringList arguments)
{
    // The parser never sees this switch, since it decides which options the parser knows.
    CommandLineArgs args;
    // Removes every occurrence, since one left behind would be an unknown option to the parser.
    args.m_isCloudModeEnabled = arguments.removeAll("--cloud") > 0;
    refuseServiceWords(arguments);

    QCommandLineParser parser;
    setUp(parser, arguments.value(0), args.m_isCloudModeEnabled);
    // Only the program's path is left. This also holds for the cloud switch alone, as it has been
    // taken out already.
    if (arguments.size() <= 1)
        parser.showHelp(EXIT_FAILURE);
    // Ends the process itself for help, version and unknown options.
    parser.process(arguments);

    // The order of these lines decides which of several errors is reported.
    args.m_listenHostPort = requiredHostPort(parser, Listen);
    args.m_storageDir = requiredText(parser, StorageDir);
    args.m_sslArgs = sslArgsOf(parser);
    checkAccountCommand(parser);
    if (args.m_isCloudModeEnabled) {
        // Outside cloud mode the parser does not know these two options, so asking for the address
        // would end in a refusal.
        args.m_controlServerHostPort = requiredHostPort(parser, ControlServer);
        args.m_idleTimeoutInSeconds = numberOr(0, parser, IdleTimeout);
    }
    args.m_webApiUserSessionTimeoutInSeconds =
        numberOr(DefaultWebApiSessionTimeoutInSeconds, parser, WebApiSessionTimeout);
    args.m_mobileUserSessionTimeoutInSeconds =
        numberOr(DefaultMobileSessionTimeoutInSeconds, parser, MobileSessionTimeout);

    // At most one of the two is true after checkAccountCommand(), and then the name and the
    // password are not empty.
    args.m_createAdmin = parser.isSet(CreateAdmin);
    args.m_changePassword = parser.isSet(ChangePassword);
    args.m_userName = parser.value(UserName);
    args.m_userPassword = parser.value(Password);
    args.m_testDataFillerConfigPathName = parser.value(TestDataFillerConfig);
    args.m_webRootDir = parser.value(WebRootDir);
    args.m_logDir = parser.value(LogDir);
    return args;
}
