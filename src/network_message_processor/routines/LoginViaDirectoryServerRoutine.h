// Has the directory judge a name and a password: finds the entry as the administrator, and binds as that
// entry. For a log-in it then brings the stored user up to date, the hash of this password included. It
// creates him only if the person has no account here under any name. It deletes itself when it is done.
#pragma once

#include "client_server_protocol/messages/Login.h"
#include "directory_sync/DirectoryServerUserSynchronizerUtil.h"
#include "ldap/LdapClient.h"
#include "model/settings/DirectoryServerOptions.h"
#include "network_message_processor/routines/LimitedPlaces.h"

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
    // other login. It is the name as given, unless the person has his account here under another that the
    // directory knows him by.
    void done(LoginResponseStatus status, const QString& userName);

private:
    using Step = void (LoginViaDirectoryServerRoutine::*)(const LdapResult&);

    void searchUser();
    void continueAfter(const LdapClient& client, Step step);
    void onUserSearched(const LdapResult& result);
    void bindAsUser(const LdapSearchResultEntry& entry);
    void onUserBound(const LdapResult& result);
    void onOtherAccountSearched(const LdapResult& result);
    void synchronize(const QString& accountName);
    void finish(LoginResponseStatus status);
    QString searchQuery() const;

    const QString m_userName;
    const Secret<QString> m_password;
    const AfterProof m_afterProof;
    const DirectoryServerOptions m_options;
    const LdapClientConfig m_adminConfig;
    const DirectoryServerUserSynchronizerUtil m_synchronizer;

    const std::unique_ptr<Place> m_place;
    std::optional<LdapClient> m_adminClient;
    std::optional<LdapClient> m_userClient;
    std::optional<LdapClient> m_otherAccountClient;
    LdapSearchResultEntry m_entry;
    QString m_otherAccountName;
    QTimer m_timeLimit;
    bool m_isDone = false;
};
