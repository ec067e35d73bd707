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

    LdapResult search(const LdapSearchConfig& config, const std::function<void()>& onPageRequested);

private:
    Q_DISABLE_COPY_MOVE(LdapDialogue)

    LdapResult searchAllPages(const LdapSearchConfig& config, const QByteArray& filterValue,
                              const std::function<void()>& onPageRequested);

    // These give a result code of LDAP, or a negative one of libldap's own.
    int startTls(const QString& caBundlePath);
    int bind(const QString& dn, const QString& password);
    int searchPage(const LdapSearchConfig& config, const QByteArray& filter, QByteArray* cookie,
                   QList<LdapSearchResultEntry>* entries);
    int readEntry(LDAPMessage* message, LdapSearchResultEntry* entry);
    int readCookie(LDAPMessage* answer, QByteArray* cookie);

    LDAP* m_ldap = nullptr;
};
