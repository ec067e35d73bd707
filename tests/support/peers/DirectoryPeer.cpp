/*
 * Runs slapd as a child process with its configuration and its database in one temporary folder,
 * and edits the directory with the ldapadd tool. The constructor writes the configuration once,
 * tries pairs of ports until the server listens, and then adds the first entries. Every later edit
 * is put together as LDIF text and goes through `change`, which needs the server to be running,
 * since it connects to the plain port as the root.
 */
#include "support/peers/DirectoryPeer.h"

#include "common/files/FileUtil.h"
#include "support/Require.h"
#include "support/Wait.h"
#include "support/peers/FaultyPeer.h"

#include <QFileInfo>

namespace {

constexpr int StartAttempts = 5;

// `writeConfiguration` fills the placeholders. The soft and the hard limit share %4, so a client
// cannot ask for more than the soft one gives; %5 limits the total over all pages.
constexpr char Configuration[] = R"(
include %1/etc/ldap/schema/core.schema
include %1/etc/ldap/schema/cosine.schema
include %1/etc/ldap/schema/inetorgperson.schema
modulepath %1/usr/lib/ldap
moduleload back_mdb
allow bind_anon_dn
TLSCertificateFile %2
TLSCertificateKeyFile %3
sizelimit size.soft=%4 size.hard=%4 size.prtotal=%5
database mdb
directory %6
maxsize 1000000000
dbnosync
suffix dc=example,dc=org
rootdn cn=root,dc=example,dc=org
rootpw root-secret
)";

// The server binds as the reader, since no limit holds for the root.
constexpr char FirstEntries[] = R"(dn: dc=example,dc=org
objectClass: domain

dn: cn=reader,dc=example,dc=org
objectClass: person
sn: reader
userPassword: reader-secret
)";

// Where the machine has no slapd, scripts/build.sh unpacks one.
QString slapdRoot()
{
    return QFileInfo::exists(UNPACKED_SLAPD) ? UNPACKED_SLAPD : "";
}

QString urlOf(const char* scheme, quint16 port)
{
    return QString("%1://127.0.0.1:%2").arg(scheme).arg(port);
}

} // namespace

DirectoryPeer::DirectoryPeer(const Setup& setup) : m_certificate(setup.m_certifiedAddress)
{
    writeConfiguration(setup);
    // It cannot choose its ports itself, and another test may take a free one first.
    for (int attempt = 1; !tryToStart(); ++attempt) {
        // Checked only after a failed attempt, so the fifth failure ends the test, and `m_slapd`
        // then holds the last process, whose output tells why.
        if (attempt == StartAttempts)
            failTest("slapd does not start. If it is missing, run scripts/build.sh debug. "
                     + m_slapd->errorOutput());
    }
    // The suffix entry must exist before `addPeople` can put anybody below it.
    change(FirstEntries);
}

void DirectoryPeer::writeConfiguration(const Setup& setup) const
{
    // One call with all the arguments replaces them in a single pass, so a percent sign in a path
    // is not taken for a placeholder.
    const QString text =
        QString(Configuration)
            .arg(slapdRoot(), m_certificate.certificatePath(), m_certificate.keyPath(),
                 QString::number(MaxEntriesAtOnce), setup.m_entriesPerSearch, m_folder.path());
    require(FileUtil::writeAll(m_folder.filePath("slapd.conf"), text.toUtf8()),
            "The configuration of slapd cannot be written.");
}

bool DirectoryPeer::tryToStart()
{
    // The temporary object holds the port only until the end of the statement, so slapd can bind
    // it afterwards.
    m_port = ClosedPort().port();
    m_tlsPort = ClosedPort().port();
    // One that is only unpacked brings a library with it that the system does not know of.
    m_slapd.emplace("env", QStringList{"LD_LIBRARY_PATH=" + slapdRoot() + LIBRARY_FOLDER,
                                       slapdRoot() + "/usr/sbin/slapd", "-d", "none", "-f",
                                       m_folder.filePath("slapd.conf"), "-h",
                                       urlOf("ldap", m_port) + ' ' + urlOf("ldaps", m_tlsPort)});
    // A connection alone could lead to another process that has taken the port, so slapd's own
    // message is required too.
    const auto isListening = [this] {
        QTcpSocket socket;
        socket.connectToHost(QHostAddress::LocalHost, m_tlsPort);
        return m_slapd->errorOutput().contains("slapd starting") && socket.waitForConnected();
    };
    // A slapd that ends, for instance because a port is taken, stops the wait at once, and the
    // next attempt need not wait for the time to run out.
    return waitUntil([&] { return m_slapd->hasEnded() || isListening(); }) && !m_slapd->hasEnded();
}

DirectoryServerOptions DirectoryPeer::options() const
{
    DirectoryServerOptions options = DirectoryServerOptions::defaultValue();
    options.m_isDirectoryServerEnabled = true;
    options.m_hostPort = HostPort("127.0.0.1", m_port);
    options.m_isSslEnabled = false;
    options.m_adminDn = dnOf("reader");
    options.m_adminPassword = "reader-secret";
    options.m_baseDnForUserAuth = "dc=example,dc=org";
    options.m_attrNameForUserAuth = "uid";
    options.m_isUserSyncEnabled = false;
    options.m_fieldMapping.insert(UserPropertyKey::UserAvatar, "jpegPhoto");
    return options;
}

// The extra lines go into every person's entry, before the blank line that ends it. All entries
// are added in one run of the tool.
void DirectoryPeer::addPeople(const QStringList& names, const QString& moreLdifLines)
{
    QString ldif;
    for (const QString& name : names) {
        ldif += QString("dn: %1\nobjectClass: inetOrgPerson\nuid: %2\nsn: Doe\nstreet: Main Street 1\n"
                        "userPassword: %2-secret\n%3\n\n")
                    .arg(dnOf(name), name, moreLdifLines);
    }
    change(ldif);
}

QStringList DirectoryPeer::addPeopleWithOtherSpellings()
{
    const QStringList names{"capital", "blank", "wide", "language", "second"};
    // Only "uid" is changed afterwards. The "cn" keeps the plain name, so `dnOf` still finds each
    // entry.
    addPeople(names);
    replace("capital", "uid", {"CAPITAL"});
    replace("blank", "uid", {"blank "});
    replace("wide", "uid", {"ｗｉｄｅ"});
    replace("language", "uid", {});
    replace("language", "uid;lang-en", {"language"});
    replace("second", "uid", {"first", "second"});
    return names;
}

void DirectoryPeer::remove(const QString& name)
{
    change(QString("dn: %1\nchangetype: delete\n").arg(dnOf(name)));
}

void DirectoryPeer::replace(const QString& name, const QString& attribute, const QByteArrayList& values)
{
    QString ldif = QString("dn: %1\nchangetype: modify\nreplace: %2\n").arg(dnOf(name), attribute);
    // The double colon marks a Base64 value, which keeps trailing blanks and characters beyond
    // ASCII: "blank " is sent as "uid:: Ymxhbmsg".
    for (const QByteArray& value : values)
        ldif += attribute + ":: " + value.toBase64() + '\n';
    change(ldif);
}

// The tool adds an entry that has no "changetype" and obeys the line where there is one, so
// additions, modifications and deletions can all pass through here.
void DirectoryPeer::change(const QString& ldif) const
{
    QProcess tool;
    tool.setStandardOutputFile(QProcess::nullDevice());
    tool.start("ldapadd", {"-x", "-H", urlOf("ldap", m_port), "-D", dnOf("root"), "-w", "root-secret"});
    tool.write(ldif.toUtf8());
    // The tool reads to the end of its input; without this, the wait below, which has no time
    // limit, would not end.
    tool.closeWriteChannel();
    require(tool.waitForFinished(-1) && tool.exitCode() == 0,
            "The directory refuses a change: " + tool.readAllStandardError());
}
