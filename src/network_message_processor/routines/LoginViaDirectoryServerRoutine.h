// Has the directory judge a name and a password: finds the entry as the administrator, binds as that entry,
// and then brings the stored user up to date, the hash of this password included. It deletes itself when it
// is done.
#pragma once

#include "client_server_protocol/messages/Login.h"
#include "directory_sync/DirectoryServerUserSynchronizerUtil.h"
#include "ldap/LdapClient.h"
#include "model/settings/DirectoryServerOptions.h"

struct TarnelServerConfig;

class LoginViaDirectoryServerRoutine : public QObject
{
    Q_OBJECT

public:
    LoginViaDirectoryServerRoutine(const QString& userName, const QString& password, Engine* engine,
                                   const TarnelServerConfig& config, QObject* parent);

signals:
    // Once, and later than the construction. After Success, the stored user decides as in any other login.
    void done(LoginResponseStatus status);

private:
    using Step = void (LoginViaDirectoryServerRoutine::*)(const LdapResult&);

    void continueAfter(const LdapClient& client, Step step);
    void onUserSearched(const LdapResult& result);
    void bindAsUser(const LdapSearchResultEntry& entry);
    void onUserBound(const LdapResult& result);
    void finish(LoginResponseStatus status);
    QString searchQuery() const;

    const QString m_userName;
    const Secret<QString> m_password;
    const DirectoryServerOptions m_options;
    const LdapClientConfig m_adminConfig;
    const DirectoryServerUserSynchronizerUtil m_synchronizer;

    LdapClient m_adminClient;
    std::optional<LdapClient> m_userClient;
    LdapAttributes m_attributes;
    QTimer m_timeLimit;
    bool m_isDone = false;
};
