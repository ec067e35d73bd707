#include "directory_sync/impl/SynchronizationRun.h"

#include "common/CommitQueue.h"
#include "common/TimeUtil.h"
#include "directory_sync/DirectoryAccess.h"
#include "directory_sync/EntryNames.h"
#include "engine/DatabaseFailure.h"
#include "engine/Engine.h"
#include "engine/users/UserEngine.h"

#include <QDeadlineTimer>

namespace {

// A client waits for a slice and its commit, and with bad luck for two.
constexpr int SliceMs = 20;
constexpr int NamesToLog = 10;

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

} // namespace

SynchronizationRun::SynchronizationRun(Engine* engine, const DirectoryServerOptions& options,
                                       const QString& caBundlePath,
                                       const QHash<QString, QString>& dnByFirstName)
    : m_engine(engine),
      m_options(options),
      m_clientConfig(DirectoryAccess::clientConfig(options, caBundlePath)),
      m_synchronizer(engine, options.m_fieldMapping),
      m_activeUserNames(activeDirectoryUserNames(engine)),
      m_nameClient(m_clientConfig, DirectoryAccess::searchForAllNames(options)),
      m_dnByFirstName(dnByFirstName)
{
    m_sliceTimer.setSingleShot(true);
    connect(&m_sliceTimer, &QTimer::timeout, this, &SynchronizationRun::applySlice);
    connect(&m_nameClient, &LdapClient::finished, this, &SynchronizationRun::onNamesSearched);
}

void SynchronizationRun::onNamesSearched(const LdapResult& result)
{
    m_areNamesComplete = result.m_status == LdapResult::Success;
    if (!m_areNamesComplete && result.m_status != LdapResult::SearchIncomplete)
        return fail(result.m_reason);
    if (!m_areNamesComplete)
        qWarning() << "The directory has cut the search short, so nobody is suspended:" << result.m_reason;

    for (const LdapSearchResultEntry& entry : result.m_entries) {
        const EntryNames names(entry.m_attributes, m_options.m_attrNameForUserAuth);
        m_newDnByFirstName.insert(names.first(), entry.m_dn);
        for (const QString& name : names.all())
            ++m_entryCountByName[name];
    }

    QStringList unseenNames = m_activeUserNames;
    unseenNames.removeIf([this](const QString& name) { return m_newDnByFirstName.contains(name.toLower()); });
    if (unseenNames.isEmpty())
        return onUnseenUsersSearched({}, {LdapResult::Success});

    m_unseenUserClient.emplace(m_clientConfig, DirectoryAccess::searchForNames(m_options, unseenNames));
    connect(&*m_unseenUserClient, &LdapClient::finished, this,
            [this, unseenNames](const LdapResult& answer) { onUnseenUsersSearched(unseenNames, answer); });
}

void SynchronizationRun::onUnseenUsersSearched(const QStringList& unseenNames, const LdapResult& result)
{
    const bool isComplete = result.m_status == LdapResult::Success;
    if (!isComplete && result.m_status != LdapResult::SearchIncomplete)
        return fail(result.m_reason);

    QHash<QString, QList<LdapSearchResultEntry>> entriesByName;
    for (const LdapSearchResultEntry& entry : result.m_entries)
        entriesByName[entry.m_foundBy].append(entry);
    QStringList missingNames = unseenNames;
    missingNames.removeIf([&](const QString& name) { return isStillThere(name, entriesByName.value(name)); });

    if (m_areNamesComplete && isComplete)
        suspendLater(missingNames);
    else if (m_areNamesComplete)
        qWarning() << "The directory has not looked for everybody, so nobody is suspended:"
                   << result.m_reason;
    goOn();
}

// Of a user whose name is not the first of any entry, letter by letter. Several may be found: while
// somebody's entry is moved, it can exist twice.
bool SynchronizationRun::isStillThere(const QString& userName, const QList<LdapSearchResultEntry>& found)
{
    const QString formerDn = m_dnByFirstName.value(userName.toLower());
    bool isDoubtful = false;
    for (const LdapSearchResultEntry& entry : found) {
        const EntryNames names(entry.m_attributes, m_options.m_attrNameForUserAuth);
        if (names.foundBy(userName) == names.first()) {
            m_userNameByDn.insert(entry.m_dn, userName);
            return true;
        }
        // It is a further name of somebody, who may always have used it. But if he and the user had an entry
        // each, the name has passed from one to the other.
        if (formerDn.isEmpty() || formerDn == entry.m_dn || !m_dnByFirstName.contains(names.first()))
            isDoubtful = true;
    }
    if (isDoubtful)
        m_doubtfulUserNames.append(userName);
    return isDoubtful;
}

void SynchronizationRun::suspendLater(const QStringList& userNames)
{
    if (userNames.size() * 2 > m_activeUserNames.size()) {
        qWarning().noquote() << QString(
                                    "%1 of %2 active users are missing in the directory, which looks like a "
                                    "wrong setting; nobody is suspended")
                                    .arg(userNames.size())
                                    .arg(m_activeUserNames.size());
        return;
    }
    m_userNamesToSuspend = userNames;
    m_areLeaversKnown = true;
}

void SynchronizationRun::searchUsers()
{
    if (m_areLeaversKnown)
        m_dnByFirstName = m_newDnByFirstName;

    m_userClient.emplace(m_clientConfig, DirectoryAccess::searchForAllUsers(m_options));
    connect(&*m_userClient, &LdapClient::finished, this, &SynchronizationRun::onUsersSearched);
    connect(&*m_userClient, &LdapClient::portionFound, this,
            [this](const QList<LdapSearchResultEntry>& entries) {
                m_entriesToApply = entries;
                goOn();
            });
}

void SynchronizationRun::onUsersSearched(const LdapResult& result)
{
    if (result.m_status != LdapResult::Success && result.m_status != LdapResult::SearchIncomplete)
        return fail(result.m_reason);
    if (result.m_status == LdapResult::SearchIncomplete)
        qWarning() << "The directory has not given everybody's profile:" << result.m_reason;

    m_areUsersFound = true;
    m_entriesToApply = result.m_entries;
    goOn();
}

void SynchronizationRun::goOn()
{
    if (hasChangesLeft())
        m_sliceTimer.start(0);
    else if (!m_userClient)
        searchUsers();
    else if (!m_areUsersFound)
        m_userClient->goOn();
    else
        succeed();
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

    const auto proceed = [this] { goOn(); };
    m_engine->commitQueue()->afterCommit(this, proceed, /*ifLost=*/giveUp);
}

bool SynchronizationRun::hasChangesLeft() const
{
    return !m_entriesToApply.isEmpty() || !m_userNamesToSuspend.isEmpty();
}

void SynchronizationRun::applyEntry(const LdapSearchResultEntry& entry)
{
    using Outcome = DirectoryServerUserSynchronizerUtil::Outcome;

    const QString firstName = EntryNames(entry.m_attributes, m_options.m_attrNameForUserAuth).first();
    if (m_entryCountByName.value(firstName) > 1)
        return m_skippedEntries.append(entry.m_dn + ": another entry has the same name");

    QString userName = m_synchronizer.findAccountName(firstName);
    if (userName.isEmpty())
        userName = m_userNameByDn.value(entry.m_dn, firstName);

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
                   << "entries, among them" << m_skippedEntries.mid(0, NamesToLog);
    if (!m_doubtfulUserNames.isEmpty())
        qInfo() << "Active only by a further name of an entry, so perhaps gone:" << m_doubtfulUserNames.size()
                << "users, among them" << m_doubtfulUserNames.mid(0, NamesToLog);
    qInfo() << "Directory synchronisation finished," << m_entryCountByName.size() << "names found.";
    emit finished();
}

void SynchronizationRun::fail(const QString& reason)
{
    qWarning() << "Directory synchronisation failed:" << reason;
    emit finished();
}
