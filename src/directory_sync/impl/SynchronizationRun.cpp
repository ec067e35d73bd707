#include "directory_sync/impl/SynchronizationRun.h"

#include "common/CommitQueue.h"
#include "common/TimeUtil.h"
#include "directory_sync/DirectoryAccess.h"
#include "engine/DatabaseFailure.h"
#include "engine/Engine.h"
#include "engine/users/UserEngine.h"

#include <QDeadlineTimer>

namespace {

// A client waits for a slice and its commit, and with bad luck for two.
constexpr int SliceMs = 20;
constexpr int SkippedEntriesToName = 10;

bool isActiveDirectoryUser(const User& user)
{
    return user.m_properties.m_isUserFromDirectoryServer && user.m_status == UserStatus::Active;
}

QStringList activeDirectoryUserNames(const Engine* engine)
{
    QStringList names;
    for (const User& user : engine->userEngine()->allUsers()) {
        if (isActiveDirectoryUser(user))
            names.append(user.m_userName);
    }
    return names;
}

// The first is his name here; he can log in under the others too.
QStringList userNamesOf(const LdapSearchResultEntry& entry, const QString& attribute)
{
    QStringList names = entry.m_attributes.textsOfAllVariants(attribute);
    for (QString& name : names)
        name = name.toLower();
    names.removeDuplicates();
    return names;
}

} // namespace

SynchronizationRun::SynchronizationRun(Engine* engine, const DirectoryServerOptions& options,
                                       const QString& caBundlePath)
    : m_engine(engine),
      m_options(options),
      m_caBundlePath(caBundlePath),
      m_synchronizer(engine, options.m_fieldMapping),
      m_activeUserNames(activeDirectoryUserNames(engine)),
      m_client(DirectoryAccess::clientConfig(options, caBundlePath),
               DirectoryAccess::searchForAllUsers(options))
{
    m_sliceTimer.setSingleShot(true);
    connect(&m_sliceTimer, &QTimer::timeout, this, &SynchronizationRun::applySlice);
    connect(&m_client, &LdapClient::finished, this, &SynchronizationRun::onSearchFinished);
}

void SynchronizationRun::onSearchFinished(const LdapResult& result)
{
    m_isSearchComplete = result.m_status == LdapResult::Success;
    if (!m_isSearchComplete && result.m_status != LdapResult::SearchIncomplete)
        return fail(result.m_reason);
    if (!m_isSearchComplete)
        qWarning() << "The directory has cut the search short, so nobody is suspended:" << result.m_reason;

    m_entriesToApply = result.m_entries;
    for (const LdapSearchResultEntry& entry : result.m_entries) {
        for (const QString& name : userNamesOf(entry, m_options.m_attrNameForUserAuth))
            ++m_entryCountByName[name];
    }

    QStringList unseenNames;
    std::ranges::copy_if(m_activeUserNames, std::back_inserter(unseenNames), [this](const QString& name) {
        return !m_entryCountByName.contains(name.toLower());
    });
    if (unseenNames.isEmpty())
        return m_sliceTimer.start(0);

    m_clientForUnseenUsers.emplace(DirectoryAccess::clientConfig(m_options, m_caBundlePath),
                                   DirectoryAccess::searchForExistence(m_options, unseenNames));
    connect(&*m_clientForUnseenUsers, &LdapClient::finished, this,
            [this, unseenNames](const LdapResult& answer) { onUnseenUsersSearched(unseenNames, answer); });
}

void SynchronizationRun::onUnseenUsersSearched(const QStringList& unseenNames, const LdapResult& result)
{
    const bool isComplete = result.m_status == LdapResult::Success;
    if (!isComplete && result.m_status != LdapResult::SearchIncomplete)
        return fail(result.m_reason);

    QHash<QString, QStringList> dnsByName;
    for (const LdapSearchResultEntry& entry : result.m_entries)
        dnsByName[entry.m_foundBy].append(entry.m_dn);
    for (const auto& [name, dns] : dnsByName.asKeyValueRange()) {
        if (dns.size() == 1)
            m_unseenNameByDn.insert(dns.first(), name);
    }

    if (m_isSearchComplete && isComplete) {
        QStringList missingNames = unseenNames;
        missingNames.removeIf([&](const QString& name) { return dnsByName.contains(name); });
        suspendLater(missingNames);
    } else if (m_isSearchComplete) {
        qWarning() << "The directory has not looked for everybody, so nobody is suspended:"
                   << result.m_reason;
    }
    m_sliceTimer.start(0);
}

void SynchronizationRun::suspendLater(const QStringList& userNames)
{
    if (userNames.size() * 2 > m_activeUserNames.size())
        qWarning().noquote() << QString(
                                    "%1 of %2 active users are missing in the directory, which looks like a "
                                    "wrong setting; nobody is suspended")
                                    .arg(userNames.size())
                                    .arg(m_activeUserNames.size());
    else
        m_userNamesToSuspend = userNames;
}

void SynchronizationRun::applySlice()
{
    const auto giveUp = [this] { fail("the database does not take the changes"); };
    m_synchronizer.forgetKeptAnswers();
    bool isWritten = false;
    catchDatabaseFailure(m_engine, [&] {
        for (const QDeadlineTimer slice(SliceMs, Qt::PreciseTimer);
             hasChangesLeft() && !slice.hasExpired();) {
            if (!m_entriesToApply.isEmpty())
                applyEntry(m_entriesToApply.takeFirst());
            else
                suspend(m_userNamesToSuspend.takeFirst());
        }
        isWritten = true;
    });
    if (!isWritten)
        return giveUp();

    const auto goOn = [this] { hasChangesLeft() ? m_sliceTimer.start(0) : succeed(); };
    m_engine->commitQueue()->afterCommit(this, goOn, /*ifLost=*/giveUp);
}

bool SynchronizationRun::hasChangesLeft() const
{
    return !m_entriesToApply.isEmpty() || !m_userNamesToSuspend.isEmpty();
}

void SynchronizationRun::applyEntry(const LdapSearchResultEntry& entry)
{
    using Outcome = DirectoryServerUserSynchronizerUtil::Outcome;

    QStringList names = userNamesOf(entry, m_options.m_attrNameForUserAuth);
    const QString firstName = names.value(0);
    if (m_entryCountByName.value(firstName) > 1)
        return m_skippedEntries.append(entry.m_dn + ": another entry has the same name");

    // Nobody can log in by a name that two entries have, so it says nothing of whose account it is.
    names.removeIf([this](const QString& name) { return m_entryCountByName.value(name) > 1; });
    QString userName = m_synchronizer.findAccountName(names);
    if (userName.isEmpty())
        userName = m_unseenNameByDn.value(entry.m_dn, firstName);

    const Outcome outcome = m_synchronizer.sync(userName, entry.m_attributes);
    if (outcome == Outcome::InvalidUserName)
        m_skippedEntries.append(entry.m_dn + ": no valid user name");
    else if (outcome == Outcome::NameOfLocalUser)
        m_skippedEntries.append(entry.m_dn + ": a local user has the same name");
}

void SynchronizationRun::suspend(const QString& userName)
{
    User user = m_engine->userEngine()->findUserByUserName(userName);
    if (!isActiveDirectoryUser(user))
        return;
    user.m_status = UserStatus::Suspended;
    user.m_lastModifiedUtcMillis = TimeUtil::timeOfNextChange(user.m_lastModifiedUtcMillis);
    if (m_engine->userEngine()->updateUser(user))
        qInfo() << "Suspended" << userName << "who is no longer in the directory.";
}

void SynchronizationRun::succeed()
{
    if (!m_skippedEntries.isEmpty())
        qWarning() << "Directory synchronisation has skipped" << m_skippedEntries.size()
                   << "entries, among them" << m_skippedEntries.mid(0, SkippedEntriesToName);
    qInfo() << "Directory synchronisation finished," << m_entryCountByName.size() << "names found.";
    emit finished();
}

void SynchronizationRun::fail(const QString& reason)
{
    qWarning() << "Directory synchronisation failed:" << reason;
    emit finished();
}
