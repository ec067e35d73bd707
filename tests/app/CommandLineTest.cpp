#include "app/CommandLineArgs.h"
#include "support/Program.h"
#include "support/Test.h"

#include <QDir>
#include <QRegularExpression>

using namespace testing;

namespace {

CommandLineArgs parsed(const QString& line)
{
    return CommandLineArgs::parseOrExit(("server " + line).split(' '));
}

QStringList optionsListedIn(const QString& help)
{
    QStringList names;
    for (const auto& match : QRegularExpression(R"(\n  (?:-., )?--([a-z-]+))").globalMatch(help))
        names.append(match.captured(1));
    return names;
}

struct Refusal
{
    const char* line;
    const char* message;
};

constexpr char OnlyOnWindows[] =
    "The options '--run-as-service', '--install-service', '--uninstall-service' and "
    "'--start-service' are available only on Windows.";

// Where a line has two faults, it shows which of them is checked first.
// clang-format off
const Refusal refusals[] = {
    {"--help --run-as-service", OnlyOnWindows},
    {"--install-service",       OnlyOnWindows},
    {"--uninstall-service",     OnlyOnWindows},
    {"--cloud --start-service", OnlyOnWindows},

    {"-start-service",          "Tarnel Server: Unknown option 'start-service'."},
    {"--CLOUD",                 "Tarnel Server: Unknown option 'CLOUD'."},
    {"--control-server a:1",    "Tarnel Server: Unknown option 'control-server'."},
    {"--idle-timeout-in-sec 1", "Tarnel Server: Unknown option 'idle-timeout-in-sec'."},
    {"--listen",                "Tarnel Server: Missing value after '--listen'."},

    {"--storage-dir=",   R"("The '--listen' option is required.")"},
    {"--listen a",       R"("Invalid '--listen' option. HOST:PORT format is expected.")"},
    {"--listen :1",      R"("Invalid '--listen' option. HOST:PORT format is expected.")"},
    {"--listen a:65536", R"("Invalid '--listen' option. HOST:PORT format is expected.")"},
    {"--listen a:1 --storage-dir= --ssl-certificate c",
     R"("The '--storage-dir' option is required.")"},
    {"--listen a:1 --ssl-certificate c --create-admin",
     R"("The '--ssl-private-key' option is required to enable SSL encryption.")"},
    {"--listen a:1 --create-admin --change-password --username u --password p",
     R"("The options '--create-admin' and '--change-password' can't be used simultaneously.")"},
    {"--listen a:1 --create-admin",
     R"("The '--username' option is required to create new user with admin rights.")"},
    {"--listen a:1 --create-admin --username u",
     R"("The '--password' option is required to create new user with admin rights.")"},
    {"--listen a:1 --change-password",
     R"("The '--username' option is required to change user password.")"},
    {"--listen a:1 --change-password --username u --cloud",
     R"("The '--password' option is required to update user password.")"},
    {"--listen a:1 --cloud --idle-timeout-in-sec x",
     R"("The '--control-server' option is required.")"},
    {"--listen a:1 --cloud --control-server b",
     R"("Invalid '--control-server' option. HOST:PORT format is expected.")"},
    {"--listen a:1 --cloud --control-server b:2 --idle-timeout-in-sec 1.5 --web-api-session-timeout x",
     R"("The '--idle-timeout-in-sec' option is invalid.")"},
    {"--listen a:1 --mobile-session-timeout x --web-api-session-timeout abc",
     R"("The '--web-api-session-timeout' option is invalid.")"},
    {"--listen a:1 --mobile-session-timeout 2147483648",
     R"("The '--mobile-session-timeout' option is invalid.")"},
};
// clang-format on

} // namespace

TEST(CommandLine, thatIsWrongEndsTheProgramBeforeAnythingIsCreated)
{
    for (const Refusal& refusal : refusals) {
        SCOPED_TRACE(refusal.line);
        Program server(TARNEL_SERVER, QString(refusal.line).split(' '));
        EXPECT_EQ(server.waitForExit(), 1);
        EXPECT_EQ(server.errorOutput(), QString(refusal.message) + '\n');
        EXPECT_EQ(server.output(), "");
        EXPECT_TRUE(QDir(server.pathOf(".")).isEmpty());
    }
}

TEST(CommandLine, showsTheVersionWithTheHourOfTheBuild)
{
    Program server(TARNEL_SERVER, {"--version"});
    EXPECT_EQ(server.waitForExit(), 0);
    EXPECT_THAT(server.output().toStdString(), MatchesRegex("Tarnel Server ([0-9]+\\.){3}[0-9]{8}\n"));
}

TEST(CommandLine, showsHelpWithExamples)
{
    Program server(TARNEL_SERVER, {"--listen", "wrong", "--help"});
    EXPECT_EQ(server.waitForExit(), 0);
    EXPECT_THAT(optionsListedIn(server.output()),
                ElementsAre("help", "help-all", "version", "listen", "storage-dir", "ssl-certificate",
                            "ssl-private-key", "ssl-private-key-password", "create-admin", "change-password",
                            "username", "password", "web-api-session-timeout", "mobile-session-timeout",
                            "web-root-dir", "log-dir"));

    const std::string call = "):\r\n  " TARNEL_SERVER " --listen 127.0.0.1:7777";
    EXPECT_THAT(
        server.output().toStdString(),
        HasSubstr(
            "\r\n\r\nExample (in minimal configuration" + call
            + "\r\n\r\nExample (set server storage directory" + call + " --storage-dir ./storage"
            + "\r\n\r\nExample (use regular (not self signed) SSL certificate" + call
            + " --ssl-certificate ./cert.pem --ssl-private-key ./key.pem --ssl-private-key-password zanvik"
            + "\r\n\r\nExample (create a new user with administrator rights" + call
            + " --create-admin --username admin --password zanvik"
            + "\r\n\r\nExample (change the password of an existing user" + call
            + " --change-password --username admin --password zanvik\n"));
}

TEST(CommandLine, withoutOptionsShowsHelpAndFails)
{
    for (const QStringList& arguments : {QStringList(), QStringList{"--cloud"}}) {
        Program server(TARNEL_SERVER, arguments);
        EXPECT_EQ(server.waitForExit(), 1);
        const QStringList options = optionsListedIn(server.output());
        EXPECT_THAT(options, AllOf(Contains("listen"), Not(Contains("cloud"))));
        EXPECT_EQ(options.contains("control-server"), !arguments.isEmpty());
        EXPECT_EQ(options.contains("idle-timeout-in-sec"), !arguments.isEmpty());
    }
}

TEST(CommandLine, needsOnlyAnAddress)
{
    CommandLineArgs expected;
    expected.m_listenHostPort = HostPort("0.0.0.0", 7777);
    expected.m_storageDir = "./storage";
    expected.m_webApiUserSessionTimeoutInSeconds = 1800;
    expected.m_mobileUserSessionTimeoutInSeconds = 604800;

    for (const char* line : {"--listen 0.0.0.0:7777", "-listen 0.0.0.0:7777 stray",
                             "--listen earlier:1 --listen=0.0.0.0:7777", // as from run.sh
                             "--listen 0.0.0.0:7777 --ssl-private-key k --ssl-private-key-password p",
                             "--listen 0.0.0.0:7777 --web-api-session-timeout= --mobile-session-timeout="})
        EXPECT_EQ(parsed(line), expected) << line;
}

TEST(CommandLine, keepsEveryValueAndShowsNoPassword)
{
    const CommandLineArgs args =
        parsed("--cloud --listen a:0 --storage-dir s --ssl-certificate c --ssl-private-key k --cloud "
               "--ssl-private-key-password secret1 --create-admin --username u --password secret2 "
               "--control-server b:2 --idle-timeout-in-sec 3 --web-api-session-timeout 0 "
               "--mobile-session-timeout -5 --test-data-filler-config t --web-root-dir w --log-dir l");

    EXPECT_EQ(args, CommandLineArgs::of(true, HostPort("a", 0), "s", SslArgs::of("c", "k", "secret1"), true,
                                        false, "u", "secret2", HostPort("b", 2), 3, 0, -5, "t", "w", "l"));
    EXPECT_THAT(
        args.toString().toStdString(),
        AllOf(StartsWith("QString CommandLineArgs[m_isCloudModeEnabled=true, "), Not(HasSubstr("secret"))));
    EXPECT_TRUE(parsed("--listen a:1 --change-password --username u --password p").m_changePassword);
}
