// Has the directory judge a name and a password: finds the entry as the administrator, and binds as that
// entry. For a log-in it then brings the stored user up to date, the hash of this password included, or
// creates him. Other names of the entry lead to no account: one may be the address of somebody who has left.
// It deletes itself when it is done.
#pragma once

#include "client_server_protocol/messages/Login.h"
#include "directory_sync/DirectoryServerUserSynchronizerUtil.h"
#include "ldap/LdapClient.h"
#include "model/settings/DirectoryServerOptions.h"
#include "network_message_processor/routines/LimitedPlaces.h"

class UserEngine;
struct TarnelServerConfig;

class LoginViaDirectoryServerRoutine : public QObject
{
    Q_OBJECT

public:
    enum AfterProof { SynchronizeUser, KeepStoredUser };

    // The wait for the place counts for the time that a log-in may take.
    LoginViaDirectoryServerRoutine(const QString& userName, const QString& password, AfterProof afterProof,
                                   std::unique_ptr<Place> place, Engine* engine,
                                   const TarnelServerConfig& config, QObject* parent);

signals:
    // Once, and later than the construction. After Success, the stored user of that name decides as in any
    // other login. It is the name as given, unless the directory has another spelling of it, and the account
    // that one.
    void done(LoginResponseStatus status, const QString& userName);

private:
    using Step = void (LoginViaDirectoryServerRoutine::*)(const LdapResult&);

    void searchUser();
    void continueAfter(const LdapClient& client, Step step);
    void onUserSearched(const LdapResult& result);
    void bindAsUser(const LdapSearchResultEntry& entry);
    void onUserBound(const LdapResult& result);
    void synchronize(const QString& accountName);
    void finish(LoginResponseStatus status);
    QString searchQuery() const;

    const QString m_userName;
    const Secret<QString> m_password;
    const UserEngine* const m_users;
    const AfterProof m_afterProof;
    const DirectoryServerOptions m_options;
    const LdapClientConfig m_adminConfig;
    const DirectoryServerUserSynchronizerUtil m_synchronizer;

    const std::unique_ptr<Place> m_place;
    std::optional<LdapClient> m_adminClient;
    std::optional<LdapClient> m_userClient;
    LdapSearchResultEntry m_entry;
    QString m_otherSpelling;
    QTimer m_timeLimit;
    bool m_isDone = false;
};
