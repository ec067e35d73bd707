// The calls of libldap. Each blocks until the directory answers or the connection is cut.
#pragma once

#include "ldap/LdapClientConfig.h"
#include "ldap/LdapSearch.h"
#include "tasks/ConnectionThread.h"

#include <ldap.h>

class LdapDialogue
{
public:
    LdapDialogue();
    ~LdapDialogue();

    // Once, and first.
    LdapResult connectAndBind(const LdapClientConfig& config, ConnectionThread::Link& link);

    // Called while the search goes on.
    struct Listener
    {
        std::function<void()> m_onPageRequested;
        std::function<void(const QList<LdapSearchResultEntry>&)> m_onPortion;
    };

    LdapResult search(const LdapSearchConfig& config, const Listener& listener);

private:
    Q_DISABLE_COPY_MOVE(LdapDialogue)

    using EntryReceiver = std::function<void(const LdapSearchResultEntry&)>;

    LdapResult searchAllPages(const LdapSearchConfig& config, const QByteArray& filterValue,
                              const Listener& listener);

    // These give a result code of LDAP, or a negative one of libldap's own.
    int startTls(const QString& caBundlePath);
    int bind(const QString& dn, const QString& password);
    int searchPage(const LdapSearchConfig& config, const QByteArray& filter, QByteArray* cookie,
                   const EntryReceiver& receiver);
    int readEntry(LDAPMessage* message, LdapSearchResultEntry* entry);
    int readEnd(LDAPMessage* message, QByteArray* cookie);

    LDAP* m_ldap = nullptr;
    int m_pageTimeoutMs = 0;
};
