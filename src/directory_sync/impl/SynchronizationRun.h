// One comparison of the users with the directory. First come the names of all, which tell who has left; then
// everybody's profile and photograph, in portions that fit into memory. Changes are made in slices between
// which the clients are served. Destroying it abandons it.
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
    // The DNs are those that the run before has given.
    SynchronizationRun(Engine* engine, const DirectoryServerOptions& options, const QString& caBundlePath,
                       const QHash<QString, QString>& dnByFirstName);

    // The entries, as of the last time that those who had left were suspended.
    const QHash<QString, QString>& dnByFirstName() const { return m_dnByFirstName; }

signals:
    // However it went, also when the database has failed.
    void finished();

private:
    void onNamesSearched(const LdapResult& result);
    void onUnseenUsersSearched(const QStringList& unseenNames, const LdapResult& result);
    bool isStillThere(const QString& userName, const QList<LdapSearchResultEntry>& found);
    void suspendLater(const QStringList& userNames);
    void searchUsers();
    void onUsersSearched(const LdapResult& result);

    void goOn();
    void applySlice();
    bool hasChangesLeft() const;
    void applyEntry(const LdapSearchResultEntry& entry);
    void suspend(const QString& userName);
    void succeed();
    void fail(const QString& reason);

    Engine* const m_engine;
    const DirectoryServerOptions m_options;
    const LdapClientConfig m_clientConfig;
    DirectoryServerUserSynchronizerUtil m_synchronizer;

    // From before the search: one who is new to the directory, and logs in while it runs, is not missing.
    const QStringList m_activeUserNames;

    LdapClient m_nameClient;
    std::optional<LdapClient> m_unseenUserClient;
    std::optional<LdapClient> m_userClient;
    QTimer m_sliceTimer;

    QHash<QString, QString> m_dnByFirstName;
    QHash<QString, QString> m_newDnByFirstName;
    QHash<QString, int> m_entryCountByName;
    QHash<QString, QString> m_userNameByDn; // where it differs from the first name by its spelling
    bool m_areNamesComplete = false;
    bool m_areLeaversKnown = false;
    bool m_areUsersFound = false;

    QStringList m_userNamesToSuspend;
    QList<LdapSearchResultEntry> m_entriesToApply;
    QStringList m_skippedEntries;
    QStringList m_doubtfulUserNames; // who stay active, though they may have left
};
