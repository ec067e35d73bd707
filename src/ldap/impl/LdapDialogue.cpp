/*
 * Holds one LDAP conversation through blocking calls of libldap, on a socket that is connected
 * beforehand: handshake, bind, then searches over the same handle. Each filter value has its own
 * search, which fetches page after page with the cookie of the page before; entries are decoded
 * one by one and passed to a collector that drops repeats and hands over portions. Negative codes
 * are libldap's own and mean that the conversation broke, while positive ones are the directory's
 * answer. The bind has to succeed before a search, which uses the handle and the page timeout set
 * there.
 */
#include "ldap/impl/LdapDialogue.h"

#include "ldap/impl/BlockingConnect.h"

#include <QDeadlineTimer>
#include <QScopeGuard>
#include <QSet>
#include <QUrl>

#include <openldap.h>
#include <unistd.h>

namespace {

// The result owns nothing: the bytes must outlive it and must not be changed meanwhile.
berval viewOf(QByteArray& bytes)
{
    return {.bv_len = ber_len_t(bytes.size()), .bv_val = bytes.data()};
}

QByteArray bytesOf(const berval& value)
{
    return QByteArray(value.bv_val, qsizetype(value.bv_len));
}

// As RFC 4515 allows for any byte: a backslash and two hexadecimal digits.
QByteArray escaped(const QString& value)
{
    // Letters, digits and "-._~" stay as they are; "a*b" becomes "a\2Ab", so the star is an
    // ordinary character and not a wildcard.
    return value.toUtf8().toPercentEncoding({}, {}, '\\');
}

} // namespace

LdapDialogue::LdapDialogue()
{
    // The first call sets libldap up, which two threads must not do at once.
    static std::once_flag once;
    std::call_once(once, [] {
        int version = 0;
        ldap_get_option(nullptr, LDAP_OPT_PROTOCOL_VERSION, &version);
    });
}

LdapDialogue::~LdapDialogue()
{
    // There is no handle if the connection was never made. Otherwise this also closes the socket,
    // which belongs to the handle since ldap_init_fd succeeded.
    if (m_ldap)
        ldap_unbind_ext(m_ldap, nullptr, nullptr);
}

LdapResult LdapDialogue::connectAndBind(const LdapClientConfig& config, ConnectionThread::Link& link)
{
    // QUrl checks the host and gives an international name its ASCII form. What it does not accept
    // leaves the host empty.
    QUrl url;
    url.setScheme(config.m_isTlsEnabled ? "ldaps" : "ldap");
    url.setPort(config.m_hostPort.m_port);
    url.setHost(config.m_hostPort.m_host);
    if (url.host().isEmpty())
        return {LdapResult::Unavailable, "not a host name"};

    m_pageTimeoutMs = config.m_pageTimeoutMs;
    QString reason;
    const int socket = connectBlocking(url.host(QUrl::FullyEncoded).toLatin1(), config.m_hostPort.m_port,
                                       config.m_bindTimeoutMs, link, &reason);
    if (socket < 0)
        return {LdapResult::Unavailable, reason};
    if (const int code = ldap_init_fd(socket, LDAP_PROTO_TCP, url.toEncoded(), &m_ldap);
        code != LDAP_SUCCESS) {
        close(socket);
        return {LdapResult::Unavailable, ldap_err2string(code)};
    }

    const int version = LDAP_VERSION3;
    const int dereference = LDAP_DEREF_ALWAYS;
    ldap_set_option(m_ldap, LDAP_OPT_PROTOCOL_VERSION, &version);
    ldap_set_option(m_ldap, LDAP_OPT_DEREF, &dereference);
    // Following a referral would make libldap open a connection of its own, which the link does
    // not watch.
    ldap_set_option(m_ldap, LDAP_OPT_REFERRALS, LDAP_OPT_OFF);
    // A system call that a signal interrupts is taken up again instead of failing.
    ldap_set_option(m_ldap, LDAP_OPT_RESTART, LDAP_OPT_ON);

    // ldap_init_fd makes no handshake, whatever the scheme of the URL. It must be done before the
    // bind, which sends the password as it is.
    if (config.m_isTlsEnabled && startTls(config.m_caBundlePath) != LDAP_SUCCESS)
        return {LdapResult::Unavailable, "the TLS handshake failed, or the certificate does not verify"};

    const int code = bind(config.m_bindDn, config.m_password);
    // For example, -1 (server down) gives Unavailable, and 49 (invalid credentials) gives
    // BindFailed.
    if (code != LDAP_SUCCESS)
        return {LDAP_API_ERROR(code) ? LdapResult::Unavailable : LdapResult::BindFailed,
                ldap_err2string(code)};
    return {LdapResult::Success};
}

int LdapDialogue::startTls(const QString& caBundlePath)
{
    const int verification = LDAP_OPT_X_TLS_HARD;
    const int isServer = 0;
    // The new context is made from the options set so far, so this option must be the last of the
    // three.
    const bool isReady =
        ldap_set_option(m_ldap, LDAP_OPT_X_TLS_REQUIRE_CERT, &verification) == 0
        && ldap_set_option(m_ldap, LDAP_OPT_X_TLS_CACERTFILE, qUtf8Printable(caBundlePath)) == 0
        && ldap_set_option(m_ldap, LDAP_OPT_X_TLS_NEWCTX, &isServer) == 0;
    return isReady ? ldap_install_tls(m_ldap) : LDAP_LOCAL_ERROR;
}

int LdapDialogue::bind(const QString& dn, const QString& password)
{
    QByteArray passwordBytes = password.toUtf8();
    berval credentials = viewOf(passwordBytes);
    return ldap_sasl_bind_s(m_ldap, qUtf8Printable(dn), LDAP_SASL_SIMPLE, &credentials, nullptr, nullptr,
                            nullptr);
}

LdapResult LdapDialogue::search(const LdapSearchConfig& config, const Listener& listener)
{
    // The name goes into the filter without escaping, so it is checked before anything is sent.
    if (!isLdapAttributeName(config.m_filterAttribute))
        return {LdapResult::SearchFailed, "not the name of an attribute: " + config.m_filterAttribute};

    // This star is not escaped and asks for presence: "(uid=*)" finds the entries that have any
    // uid.
    if (!config.m_filterValues)
        return searchAllPages(config, "*", listener);

    LdapResult result{LdapResult::Success};
    // An entry that matches two values appears twice, once for each. With an empty list nothing is
    // asked, and the result is a success without entries.
    for (const QString& value : *config.m_filterValues) {
        const LdapResult next = searchAllPages(config, escaped(value), listener);
        for (const LdapSearchResultEntry& entry : next.m_entries)
            result.m_entries.append({entry.m_dn, entry.m_attributes, value});
        // The entries of the values before this one are kept, along with what this one has
        // brought.
        if (next.m_status != LdapResult::Success)
            return {next.m_status, next.m_reason, result.m_entries};
    }
    return result;
}

LdapResult LdapDialogue::searchAllPages(const LdapSearchConfig& config, const QByteArray& filterValue,
                                        const Listener& listener)
{
    const QByteArray filter = '(' + config.m_filterAttribute.toLatin1() + '=' + filterValue + ')';
    QList<LdapSearchResultEntry> entries;
    qsizetype size = 0;
    QSet<QString> knownDns;
    QDeadlineTimer patience(m_pageTimeoutMs);

    const auto onEntry = [&](const LdapSearchResultEntry& entry) {
        // A repeated entry does not renew the patience below, so a directory that serves the same
        // page for ever is given up after the page timeout.
        if (knownDns.contains(entry.m_dn))
            return;
        knownDns.insert(entry.m_dn);
        entries.append(entry);
        size += entry.m_attributes.size();
        if (config.m_portionSize > 0 && size >= config.m_portionSize) {
            // The list is left empty, so that the entries returned at the end are only those not
            // yet handed over.
            listener.m_onPortion(std::exchange(entries, {}));
            size = 0;
        }
        // This comes after the portion, because the listener may block for long, and that time
        // must not count against the directory.
        patience.setRemainingTime(m_pageTimeoutMs);
    };

    QByteArray cookie;
    do {
        // Some directories have an empty page among the others. Some never come to an end.
        if (patience.hasExpired())
            return {LdapResult::SearchIncomplete, "page after page brings nobody new", entries};
        listener.m_onPageRequested();
        const int code = searchPage(config, filter, &cookie, onEntry);
        // When libldap itself fails, the entries collected here are dropped. With a code from the
        // directory, such as 4 for its size limit, they are returned as an incomplete result.
        if (LDAP_API_ERROR(code))
            return {LdapResult::SearchFailed, ldap_err2string(code)};
        if (code != LDAP_SUCCESS)
            return {LdapResult::SearchIncomplete, ldap_err2string(code), entries};
    } while (!cookie.isEmpty());
    return {.m_status = LdapResult::Success, .m_entries = entries};
}

int LdapDialogue::searchPage(const LdapSearchConfig& config, const QByteArray& filter, QByteArray* cookie,
                             const EntryReceiver& receiver)
{
    LDAPControl* controls[] = {nullptr, nullptr};
    const auto freeControl = qScopeGuard([&] { ldap_control_free(controls[0]); });
    // The first page is asked for with an empty cookie. As the control is not critical, a
    // directory that does not know it may ignore it and answer with everything at once.
    if (config.m_pageSize > 0) {
        berval position = viewOf(*cookie);
        if (ldap_create_page_control(m_ldap, config.m_pageSize, &position, /*iscritical=*/0, &controls[0])
            != 0)
            return LDAP_LOCAL_ERROR;
    }

    QByteArrayList names;
    for (const QString& name : config.m_attributeNames)
        names.append(name.toUtf8());
    // The pointers lead into the byte arrays of names, which must therefore be complete by now and
    // stay unchanged until the request is sent. The null pointer ends the list; if it stands
    // alone, the directory returns all user attributes.
    std::vector<char*> namePointers;
    for (QByteArray& name : names)
        namePointers.push_back(name.data());
    namePointers.push_back(nullptr);

    // As an option, because as an argument it would make libldap give up before the directory says so.
    ldap_set_option(m_ldap, LDAP_OPT_TIMELIMIT, &config.m_timeLimitSeconds);

    int id = 0;
    const int code = ldap_search_ext(m_ldap, qUtf8Printable(config.m_baseDn), LDAP_SCOPE_SUBTREE, filter,
                                     namePointers.data(), /*attrsonly=*/0, controls[0] ? controls : nullptr,
                                     nullptr, nullptr, LDAP_NO_LIMIT, &id);
    if (code != LDAP_SUCCESS)
        return code;

    // One message at a time, while the rest waits in the network: a page of photographs can have gigabytes.
    while (true) {
        LDAPMessage* message = nullptr;
        const auto freeMessage = qScopeGuard([&] { ldap_msgfree(message); });
        const int type = ldap_result(m_ldap, id, LDAP_MSG_ONE, /*timeout=*/nullptr, &message);
        // Without a timeout there is no result of 0 to wait on, so this means that the connection
        // is lost or was cut.
        if (type <= 0)
            return LDAP_SERVER_DOWN;
        if (type == LDAP_RES_SEARCH_RESULT)
            return readEnd(message, cookie);
        // Other messages, such as references to other servers, are passed over.
        if (type == LDAP_RES_SEARCH_ENTRY) {
            LdapSearchResultEntry entry;
            if (readEntry(message, &entry) != LDAP_SUCCESS)
                return LDAP_DECODING_ERROR;
            receiver(entry);
        }
    }
}

int LdapDialogue::readEntry(LDAPMessage* message, LdapSearchResultEntry* entry)
{
    BerElement* reader = nullptr;
    berval dn{};
    if (const int code = ldap_get_dn_ber(m_ldap, message, &reader, &dn); code != LDAP_SUCCESS)
        return code;
    // Only the reader is freed. The buffer that it reads, and in which the name of the entry lies,
    // belongs to the message.
    const auto freeReader = qScopeGuard([&] { ber_free(reader, /*freebuf=*/0); });
    entry->m_dn = QString::fromUtf8(bytesOf(dn));

    while (true) {
        berval name{};
        berval* values = nullptr;
        const int code = ldap_get_attribute_ber(m_ldap, message, reader, &name, &values);
        // After the last attribute the call succeeds without a name, so the code returned is then
        // LDAP_SUCCESS.
        if (code != LDAP_SUCCESS || !name.bv_val)
            return code;
        for (const berval* value = values; value && value->bv_val; ++value)
            entry->m_attributes.append(QString::fromUtf8(bytesOf(name)), bytesOf(*value));
        // Only the array was allocated; the values in it point into the message and have been
        // copied above.
        ber_memfree(values);
    }
}

// The cookie is empty after the last page, and from a directory that does not page.
int LdapDialogue::readEnd(LDAPMessage* message, QByteArray* cookie)
{
    // Cleared first, so that no path out of here leaves the old cookie behind and has the same
    // page fetched again.
    cookie->clear();
    int result = LDAP_SUCCESS;
    LDAPControl** controls = nullptr;
    const auto freeControls = qScopeGuard([&] { ldap_controls_free(controls); });
    if (ldap_parse_result(m_ldap, message, &result, nullptr, nullptr, nullptr, &controls, /*freeit=*/0) != 0)
        return LDAP_DECODING_ERROR;
    LDAPControl* paging = ldap_control_find(LDAP_CONTROL_PAGEDRESULTS, controls, nullptr);
    if (result != LDAP_SUCCESS || !paging)
        return result;

    ber_int_t estimatedCount = 0;
    berval position{};
    if (ldap_parse_pageresponse_control(m_ldap, paging, &estimatedCount, &position) != LDAP_SUCCESS)
        return LDAP_DECODING_ERROR;
    *cookie = bytesOf(position);
    // libldap allocated this cookie for the caller, who frees it once it is copied.
    ber_memfree(position.bv_val);
    return LDAP_SUCCESS;
}
