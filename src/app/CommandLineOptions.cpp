/*
 * Describes the options once, in a table, and builds from it what QCommandLineParser needs for
 * parsing and for its help. setUp() registers the rows that fit the mode and adds the program's
 * description with its examples. The option names are shared constants, by which the parsing code
 * later asks for the values, so a renamed option stays the same in the table, the examples and the
 * error messages.
 */
#include "app/CommandLineOptions.h"

#include "common/validators/PasswordInputValidator.h"
#include "common/validators/UserNameInputValidator.h"

#include <QCommandLineParser>

using namespace CommandLineOptions;
using namespace Option;

namespace {

// Serves as the option's default and in the example of the help, so the two agree.
constexpr char DefaultStorageDir[] = "./storage";

// A CloudOnly option is unknown outside cloud mode, so typing it there is an error. A Hidden one
// is parsed like the others and is only left out of the help.
enum Presence { Always, CloudOnly, Hidden };

// The last two fields have defaults, so a row names them only where it differs. A row with a
// default value must spell out its presence too, as the storage directory does.
struct OptionRow
{
    const char* name;
    const char* valueName; // empty for a switch
    QString description;
    Presence presence = Always;
    // Empty means no default: the parser then returns an empty text for an absent option, which
    // the parsing code takes as not given.
    const char* defaultValue = "";
};

// The order of the rows is the order in the help.
QList<OptionRow> optionRows()
{
    const QString commands = quote(CreateAdmin) + " or " + quote(ChangePassword);
    // Each arg() fills the lowest marker left, so the text for %1 must be passed first and the
    // number of seconds second.
    const QString sessionTimeout =
        "Specifies the time, in seconds, between %1 before the server will invalidate "
        "the user session. Default value is %2.";
    // clang-format off
    return {
        {Listen, "HOST:PORT",
         "Causes the Tarnel Server to listen on the interface specified by HOST:PORT."},
        {StorageDir, "STORAGE_DIR",
         "The directory where Tarnel Server will keep database and attachments.", Always, DefaultStorageDir},
        {SslCertificate, "SSL_CERT_FILE",
         "Pathname to SSL certificate file (PEM encoding)."},
        {SslPrivateKey, "SSL_PKEY_FILE",
         "Pathname to SSL private key file (RSA algorithm, PEM encoding). "},
        {SslPrivateKeyPassword, "PASSWORD",
         "When using password-protected SSL private key sets the password. See the " + quote(SslPrivateKey)
             + " option."},
        {CreateAdmin, "",
         "Create a new user with administrator rights."},
        {ChangePassword, "",
         "Change the password of an existing user."},
        {UserName, "USER_NAME",
         "Specifies username for " + commands + " option. " + UserNameInputValidator().requirements()},
        {Password, "USER_PASSWORD",
         "Specifies password for " + commands + " option "
             + PasswordInputValidator(PasswordInputValidator::Strict).requirements()},
        {ControlServer, "HOST:PORT",
         "Causes the Tarnel Server to connect to Control Server on HOST:PORT when run in daemon mode.", CloudOnly},
        {IdleTimeout, "IDLE_TIMEOUT",
         "Causes the Tarnel Server to quit if not connections for specified seconds.", CloudOnly},
        {WebApiSessionTimeout, "T",
         sessionTimeout.arg("web-api client requests").arg(DefaultWebApiSessionTimeoutInSeconds)},
        {MobileSessionTimeout, "T",
         sessionTimeout.arg("mobile client logins").arg(DefaultMobileSessionTimeoutInSeconds)},
        {TestDataFillerConfig, "TEST_DATA_DIR",
         "Specifies the path to the configuration file for filling the database with test data.", Hidden},
        {WebRootDir, "WEB_ROOT_DIR",
         "Specifies the path to the directory containing static web resources."},
        {LogDir, "LOGS_DIR",
         "The directory where Tarnel Server will keep logs. Specifying this option enables log write to a file."},
    };
    // clang-format on
}

QString description(const QString& programPath)
{
    struct Example
    {
        const char* title;
        QList<std::pair<const char*, const char*>> options; // behind the listen address, which all have
    };
    const Example examples[] = {
        {"in minimal configuration", {}},
        {"set server storage directory", {{StorageDir, DefaultStorageDir}}},
        {"use regular (not self signed) SSL certificate",
         {{SslCertificate, "./cert.pem"}, {SslPrivateKey, "./key.pem"}, {SslPrivateKeyPassword, "zanvik"}}},
        {"create a new user with administrator rights",
         {{CreateAdmin, ""}, {UserName, "admin"}, {Password, "zanvik"}}},
        {"change the password of an existing user",
         {{ChangePassword, ""}, {UserName, "admin"}, {Password, "zanvik"}}},
    };

    QString text = "\r\nTarnel Server is the server side of the Tarnel corporate messenger.";
    for (const Example& example : examples) {
        // All three are filled in one pass, so a program path that itself contains "%3" stays as
        // it is.
        text += QString("\r\n\r\nExample (%1):\r\n  %2 --%3 127.0.0.1:7777")
                    .arg(example.title, programPath, Listen);
        // A switch has an empty value, and trimming removes the blank that would follow its name.
        for (const auto& [name, value] : example.options)
            text += ' ' + QString("--%1 %2").arg(name, value).trimmed();
    }
    return text;
}

} // namespace

void CommandLineOptions::setUp(QCommandLineParser& parser, const QString& programPath, bool isCloudMode)
{
    // Makes "-name" mean the same as "--name"; by default Qt would read it as a bundle of
    // one-letter options.
    parser.setSingleDashWordOptionMode(QCommandLineParser::ParseAsLongOptions);
    parser.setApplicationDescription(description(programPath));
    parser.addHelpOption();
    parser.addVersionOption();
    for (const OptionRow& row : optionRows()) {
        // The row is not registered at all, so the option is missing from the help as well.
        if (row.presence == CloudOnly && !isCloudMode)
            continue;
        // An empty value name tells Qt that the option takes no value.
        QCommandLineOption option(row.name, row.description, row.valueName, row.defaultValue);
        if (row.presence == Hidden)
            option.setFlags(QCommandLineOption::HiddenFromHelp);
        parser.addOption(option);
    }
}

// Expects the bare name and adds the dashes itself: "cloud" becomes '--cloud' in single quotes.
QString CommandLineOptions::quote(const char* option)
{
    return QString("'--%1'").arg(option);
}
