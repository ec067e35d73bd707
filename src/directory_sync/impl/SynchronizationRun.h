// One comparison of the users with the directory: a search for all of them, and then the changes, in slices
// between which the clients are served. Destroying it abandons it.
//
// Users whom the directory no longer has are suspended, but only on the word of searches that were complete
// and are plausible. Directories have their own ideas of which names are the same: whoever is not found
// letter by letter is searched for once more, as in a log-in. Nobody is deleted, and nobody is made active
// again.
#pragma once

#include "directory_sync/DirectoryServerUserSynchronizerUtil.h"
#include "ldap/LdapClient.h"
#include "model/settings/DirectoryServerOptions.h"

class SynchronizationRun : public QObject
{
    Q_OBJECT

public:
    SynchronizationRun(Engine* engine, const DirectoryServerOptions& options, const QString& caBundlePath);

signals:
    // However it went, also when the database has failed.
    void finished();

private:
    void onSearchFinished(const LdapResult& result);
    void onUnseenUsersSearched(const QStringList& unseenNames, const LdapResult& result);
    void suspendLater(const QStringList& userNames);
    void applySlice();
    bool hasChangesLeft() const;
    void applyEntry(const LdapSearchResultEntry& entry);
    void suspend(const QString& userName);
    void succeed();
    void fail(const QString& reason);

    Engine* const m_engine;
    const DirectoryServerOptions m_options;
    const QString m_caBundlePath;
    DirectoryServerUserSynchronizerUtil m_synchronizer;

    // From before the search: one who is new to the directory, and logs in while it runs, is not missing.
    const QStringList m_activeUserNames;

    LdapClient m_client;
    std::optional<LdapClient> m_clientForUnseenUsers;
    QTimer m_sliceTimer;

    bool m_isSearchComplete = false;
    QHash<QString, int> m_entryCountByName;
    QHash<QString, QString> m_unseenNameByDn; // of users whom the directory knows all the same
    QList<LdapSearchResultEntry> m_entriesToApply;
    QStringList m_userNamesToSuspend;
    QStringList m_skippedEntries;
};
