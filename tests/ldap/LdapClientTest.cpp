#include "ldap/LdapClient.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/peers/DirectoryPeer.h"
#include "support/peers/FaultyPeer.h"

#include <QtEndian>

using namespace testing;

namespace {

const QByteArray BindSuccess = hex("300c 020101 6107 0a0100 0400 0400");

LdapClientConfig configFor(quint16 port, const QString& tlsAuthority = {})
{
    return {HostPort("127.0.0.1", port), !tlsAuthority.isEmpty(), tlsAuthority, DirectoryPeer::dnOf("reader"),
            "reader-secret"};
}

LdapClientConfig configFor(const DirectoryPeer& peer)
{
    return configFor(peer.options().m_hostPort.m_port);
}

LdapSearchConfig searchFor(const std::optional<QStringList>& uids, int pageSize = 0)
{
    return {"dc=example,dc=org", "uid", uids, {"uid", "MAIL", "jpegPhoto"}, /*timeLimitSeconds=*/8, pageSize};
}

LdapSearchConfig searchFor(const char* uid)
{
    return searchFor(QStringList{uid});
}

LdapResult visit(const LdapClientConfig& config, const std::optional<LdapSearchConfig>& search = {})
{
    QList<LdapResult> results;
    LdapClient client(config, search);
    QObject::connect(&client, &LdapClient::finished,
                     [&](const LdapResult& result) { results.append(result); });
    EXPECT_TRUE(waitUntil([&] { return !results.isEmpty(); }));
    runPendingEvents();
    EXPECT_EQ(results.size(), 1);
    return results.value(0);
}

QByteArray ber(char tag, const QByteArray& content)
{
    return tag + (QByteArray(1, char(content.size())) + content);
}

// Has another page for whoever asks for the next, always with the same people.
class EndlessDirectory
{
public:
    explicit EndlessDirectory(const QByteArray& entry) : m_entry(entry)
    {
        EXPECT_TRUE(m_server.listen(QHostAddress::LocalHost));
        QObject::connect(&m_server, &QTcpServer::newConnection, [this] {
            QTcpSocket* socket = m_server.nextPendingConnection();
            QObject::connect(socket, &QTcpSocket::readyRead, [=, this, id = 0]() mutable {
                socket->readAll();
                socket->write(++id == 1 ? BindSuccess : pageFor(id));
            });
        });
    }

    quint16 port() const { return m_server.serverPort(); }

private:
    // libldap numbers its requests, and sends the next when it has the answer.
    QByteArray pageFor(qint32 id) const
    {
        QByteArray number(4, 0);
        qToBigEndian(id, number.data());
        const QByteArray idField = ber(2, number);
        const QByteArray paging =
            ber(0x30, ber(4, "1.2.840.113556.1.4.319") + ber(4, hex("3006 020100 0401 2a")));
        return (m_entry.isEmpty() ? m_entry : ber(0x30, idField + m_entry))
               + ber(0x30, idField + hex("6507 0a0100 0400 0400") + ber(char(0xa0), paging));
    }

    const QByteArray m_entry;
    QTcpServer m_server;
};

} // namespace

TEST(LdapClient, bindsOnlyWithTheRightPassword)
{
    const DirectoryPeer peer;
    LdapClientConfig config = configFor(peer);
    config.m_hostPort.m_host = "localhost"; // which may have an IPv6 address first
    EXPECT_EQ(visit(config).m_status, LdapResult::Success);
    config.m_password = "wrong";
    EXPECT_EQ(visit(config, searchFor("ann")).m_status, LdapResult::BindFailed);
}

TEST(LdapClient, speaksTlsOnlyToADirectoryThatProvesWhoItIs)
{
    const DirectoryPeer peer, misnamed({.m_certifiedAddress = "192.0.2.1"});
    const auto statusOf = [](quint16 port, const QString& authority) {
        return visit(configFor(port, authority), searchFor("ann")).m_status;
    };
    EXPECT_EQ(statusOf(peer.tlsPort(), peer.caBundlePath()), LdapResult::Success);
    EXPECT_EQ(statusOf(peer.tlsPort(), misnamed.caBundlePath()), LdapResult::Unavailable);
    EXPECT_EQ(statusOf(peer.tlsPort(), "/no/such/bundle"), LdapResult::Unavailable);
    EXPECT_EQ(statusOf(misnamed.tlsPort(), misnamed.caBundlePath()), LdapResult::Unavailable);
    EXPECT_EQ(statusOf(peer.options().m_hostPort.m_port, peer.caBundlePath()), LdapResult::Unavailable);
}

TEST(LdapClient, givesTheAttributesAskedForWithAllTheirBytes)
{
    DirectoryPeer peer;
    peer.addPeople({"ann", "bob"}, "mail: a@example.org\nmail: b@example.org");
    peer.replace("ann", "jpegPhoto", {hex("ffd8 00 ff")});

    const LdapResult result = visit(configFor(peer), searchFor("ANN"));
    ASSERT_EQ(result.m_entries.size(), 1);
    const LdapSearchResultEntry& ann = result.m_entries[0];
    EXPECT_EQ(ann.m_dn, DirectoryPeer::dnOf("ann"));
    EXPECT_THAT(ann.m_attributes.texts("Mail"), ElementsAre("a@example.org", "b@example.org"));
    EXPECT_THAT(ann.m_attributes.values("jpegphoto"), ElementsAre(hex("ffd8 00 ff")));
    EXPECT_THAT(ann.m_attributes.values("sn"), IsEmpty());
}

TEST(LdapClient, findsAnAttributeUnderItsOtherNamesAndInItsVariants)
{
    DirectoryPeer peer;
    peer.addPeople({"ann"}, "givenName;lang-de: Anna\ntitle: Chief\ntitle;lang-de: Leiterin");

    LdapSearchConfig search = searchFor("ann");
    search.m_attributeNames = {"userid", "streetAddress", "gn", "title", "surname;lang-de"};
    const LdapResult result = visit(configFor(peer), search);
    ASSERT_EQ(result.m_entries.size(), 1);
    const LdapAttributes& attributes = result.m_entries[0].m_attributes;
    EXPECT_THAT(attributes.texts("userid"), ElementsAre("ann"));
    EXPECT_THAT(attributes.texts("streetAddress"), ElementsAre("Main Street 1"));
    EXPECT_THAT(attributes.texts("gn"), ElementsAre("Anna"));
    EXPECT_THAT(attributes.texts("title"), ElementsAre("Chief"));
    EXPECT_THAT(attributes.textsOfAllVariants("title"), ElementsAre("Chief", "Leiterin"));
    EXPECT_THAT(attributes.texts("surname;lang-de"), IsEmpty());
}

TEST(LdapClient, tellsForWhichOfSeveralValuesItHasFoundAnEntry)
{
    DirectoryPeer peer;
    peer.addPeople({"ann", "bob"});
    const LdapResult result = visit(configFor(peer), searchFor(QStringList{"Ann ", "carol", "bob"}));
    ASSERT_EQ(result.m_entries.size(), 2);
    EXPECT_EQ(result.m_entries[0].m_foundBy, "Ann ");
    EXPECT_EQ(result.m_entries[1].m_dn, DirectoryPeer::dnOf("bob"));
}

TEST(LdapClient, letsNoValueAndNoNameChangeTheFilter)
{
    DirectoryPeer peer;
    peer.addPeople({"ann", "odd"});
    const QString odd = "(ö*\\41)%";
    peer.replace("odd", "uid", {odd.toUtf8()});

    EXPECT_EQ(visit(configFor(peer), searchFor(QStringList{odd})).m_entries.size(), 1);
    for (const QString& value :
         QStringList{"*", "a*", "ann)(uid=*", "\\61nn", "", QString("ann") + QChar::Null}) {
        const LdapResult result = visit(configFor(peer), searchFor(QStringList{value}));
        EXPECT_EQ(result.m_status, LdapResult::Success) << value.toStdString();
        EXPECT_EQ(result.m_entries.size(), 0) << value.toStdString();
    }

    LdapSearchConfig search = searchFor("ann");
    search.m_filterAttribute = "uid~";
    EXPECT_EQ(visit(configFor(peer), search).m_status, LdapResult::SearchFailed);
}

TEST(LdapClient, pagesPastALimitAndTellsWhenItCouldNot)
{
    DirectoryPeer peer;
    peer.addPeople({"a", "b", "c", "d", "e"});

    const LdapResult paged = visit(configFor(peer), searchFor(std::nullopt, /*pageSize=*/2));
    EXPECT_EQ(paged.m_status, LdapResult::Success);
    EXPECT_EQ(paged.m_entries.size(), 5);

    const LdapResult atOnce = visit(configFor(peer), searchFor(std::nullopt));
    EXPECT_EQ(atOnce.m_status, LdapResult::SearchIncomplete);
    EXPECT_EQ(atOnce.m_entries.size(), DirectoryPeer::MaxEntriesAtOnce);
}

TEST(LdapClient, givesUpOnADirectoryWhosePagesBringNobodyNew)
{
    for (const char* entry : {"", "6407 0403 636e3d 3000"}) {
        SCOPED_TRACE(entry);
        const EndlessDirectory peer(hex(entry));
        LdapClientConfig config = configFor(peer.port());
        config.m_pageTimeoutMs = 200;
        const LdapResult result = visit(config, searchFor(std::nullopt, /*pageSize=*/2));
        EXPECT_EQ(result.m_status, LdapResult::SearchIncomplete);
        EXPECT_EQ(result.m_entries.size(), *entry ? 1 : 0);
    }
}

TEST(LdapClient, waitsAfterEachPortionUntilItsOwnerIsDoneWithIt)
{
    DirectoryPeer peer;
    peer.addPeople({"a", "b", "c"}, "jpegPhoto: " + QString(1000, u'x'));
    LdapSearchConfig search = searchFor(std::nullopt, /*pageSize=*/2);
    search.m_portionSize = 1500;

    QStringList dns;
    bool isFinished = false;
    LdapClient client(configFor(peer), search);
    const auto keepDns = [&](const QList<LdapSearchResultEntry>& entries) {
        for (const LdapSearchResultEntry& entry : entries)
            dns.append(entry.m_dn);
    };
    QObject::connect(&client, &LdapClient::portionFound, keepDns);
    QObject::connect(&client, &LdapClient::finished, [&](const LdapResult& result) {
        EXPECT_EQ(result.m_status, LdapResult::Success);
        keepDns(result.m_entries);
        isFinished = true;
    });
    ASSERT_TRUE(waitUntil([&] { return !dns.isEmpty(); }));
    std::ignore = waitUntil([&] { return isFinished; }, /*timeoutMs=*/50);
    EXPECT_THAT(dns, ElementsAre(DirectoryPeer::dnOf("a"), DirectoryPeer::dnOf("b")));

    client.goOn();
    ASSERT_TRUE(waitUntil([&] { return isFinished; }));
    EXPECT_EQ(dns.size(), 3);
}

TEST(LdapClient, getsOverAPeerThatFailsAtAnyPoint)
{
    const PeerCertificate authority;
    const struct
    {
        const char* when;
        bool isTls;
        QByteArrayList answers;
        LdapResult::Status expected;
    } cases[] = {
        {"before the handshake", true, {}, LdapResult::Unavailable},
        {"within the handshake", true, {hex("16 0303 0100 02")}, LdapResult::Unavailable},
        {"before the bind", false, {}, LdapResult::Unavailable},
        {"within the bind", false, {BindSuccess.first(5)}, LdapResult::Unavailable},
        {"in another protocol", false, {"220 Mail server ready\r\n"}, LdapResult::Unavailable},
        {"before the search", false, {BindSuccess}, LdapResult::SearchFailed},
    };
    for (const auto& row : cases) {
        for (const FaultyPeer::Fault fault : {FaultyPeer::FallsSilent, FaultyPeer::HangsUp}) {
            SCOPED_TRACE(row.when);
            const FaultyPeer peer(fault, row.answers);
            LdapClientConfig config =
                configFor(peer.port(), row.isTls ? authority.certificatePath() : QString());
            (row.expected == LdapResult::Unavailable ? config.m_bindTimeoutMs : config.m_pageTimeoutMs) = 200;

            EXPECT_EQ(visit(config, searchFor("ann")).m_status, row.expected);
            EXPECT_TRUE(waitUntil([&] { return peer.openCount() == 0; }));
        }
    }

    const ClosedPort closed;
    LdapClientConfig config = configFor(closed.port());
    EXPECT_EQ(visit(config).m_reason, "Connection refused");
    config.m_hostPort.m_host.clear();
    EXPECT_EQ(visit(config).m_reason, "not a host name");
}
