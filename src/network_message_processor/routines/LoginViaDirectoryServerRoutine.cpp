#include "network_message_processor/routines/LoginViaDirectoryServerRoutine.h"

#include "directory_sync/DirectoryAccess.h"
#include "directory_sync/EntryNames.h"
#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/settings/ServerPropertyWatcher.h"
#include "engine/users/UserEngine.h"
#include "server/TarnelServerConfig.h"

#include <QScopeGuard>

namespace {

constexpr int MaxLoggedNameLength = 256;

} // namespace

LoginViaDirectoryServerRoutine::LoginViaDirectoryServerRoutine(const QString& userName,
                                                               const QString& password, AfterProof afterProof,
                                                               std::unique_ptr<Place> place, Engine* engine,
                                                               const TarnelServerConfig& config,
                                                               QObject* parent)
    : QObject(parent),
      m_userName(userName),
      m_password(password),
      m_users(engine->userEngine()),
      m_afterProof(afterProof),
      m_options(engine->serverPropertyEngine()->directoryServerOptions()),
      m_adminConfig(DirectoryAccess::clientConfig(m_options, config.m_caBundlePath)),
      m_synchronizer(engine, m_options.m_fieldMapping),
      m_place(std::move(place))
{
    connect(m_place.get(), &Place::given, this, &LoginViaDirectoryServerRoutine::searchUser);

    const auto giveUp = [this] { finish(LoginResponseStatus::DirectoryServerUnavailableError); };
    connect(new ServerPropertyWatcher(ServerPropertyType::DirectoryServerOptions, engine, this),
            &ServerPropertyWatcher::serverPropertyChanged, this, giveUp);
    connect(&m_timeLimit, &QTimer::timeout, this, giveUp);
    m_timeLimit.setTimerType(Qt::PreciseTimer);
    m_timeLimit.start(config.m_delays.directoryLoginMs);
}

void LoginViaDirectoryServerRoutine::searchUser()
{
    if (!m_isDone)
        continueAfter(
            m_adminClient.emplace(m_adminConfig, DirectoryAccess::searchForUser(m_options, m_userName)),
            &LoginViaDirectoryServerRoutine::onUserSearched);
}

void LoginViaDirectoryServerRoutine::continueAfter(const LdapClient& client, Step step)
{
    connect(&client, &LdapClient::finished, this, [this, step](const LdapResult& result) {
        if (m_isDone)
            return;
        auto onDatabaseFailure = qScopeGuard([this] { finish(LoginResponseStatus::UnknownError); });
        (this->*step)(result);
        onDatabaseFailure.dismiss();
    });
}

void LoginViaDirectoryServerRoutine::onUserSearched(const LdapResult& result)
{
    if (result.m_status == LdapResult::Unavailable) {
        qWarning() << "Directory Server is unavailable:" << result.m_reason;
        finish(LoginResponseStatus::DirectoryServerUnavailableError);
    } else if (result.m_status == LdapResult::BindFailed) {
        qWarning() << "Directory Server refuses the bind as" << m_options.m_adminDn << result.m_reason;
        finish(LoginResponseStatus::DirectoryServerMisconfigurationError);
    } else if (result.m_status == LdapResult::SearchFailed) {
        qDebug() << "Directory Server search failure, search query: " << searchQuery() << result.m_reason;
        finish(LoginResponseStatus::DirectoryServerUserSearchError);
    } else if (result.m_entries.isEmpty()) {
        qDebug() << "Directory Server search empty, search query: " << searchQuery();
        finish(LoginResponseStatus::NoSuchUserError);
    } else if (result.m_entries.size() > 1) {
        qDebug() << "Directory Server search found duplicates, search query: " << searchQuery();
        finish(LoginResponseStatus::DirectoryServerDuplicateUsersError);
    } else {
        bindAsUser(result.m_entries.first());
    }
}

void LoginViaDirectoryServerRoutine::bindAsUser(const LdapSearchResultEntry& entry)
{
    if (m_synchronizer.isNameOfLocalUser(m_userName.toLower()))
        return finish(LoginResponseStatus::NoSuchUserError);
    // Either would make it an anonymous bind, which succeeds and proves nothing.
    if (m_password.isEmpty() || entry.m_dn.isEmpty())
        return finish(LoginResponseStatus::DirectoryServerInvalidCredentialsError);

    LdapClientConfig config = m_adminConfig;
    config.m_bindDn = entry.m_dn;
    config.m_password = m_password;
    m_entry = entry;
    continueAfter(m_userClient.emplace(config), &LoginViaDirectoryServerRoutine::onUserBound);
}

void LoginViaDirectoryServerRoutine::onUserBound(const LdapResult& result)
{
    if (result.m_status == LdapResult::BindFailed)
        return finish(LoginResponseStatus::DirectoryServerInvalidCredentialsError);
    if (result.m_status != LdapResult::Success) {
        qWarning() << "Directory Server is unavailable:" << result.m_reason;
        return finish(LoginResponseStatus::DirectoryServerUnavailableError);
    }

    if (m_afterProof == KeepStoredUser)
        return finish(LoginResponseStatus::Success);

    const QString accountName = m_synchronizer.findAccountName(m_userName);
    if (!accountName.isEmpty())
        return synchronize(accountName);
    const EntryNames names(m_entry.m_attributes, m_options.m_attrNameForUserAuth);
    m_otherSpelling = m_synchronizer.findAccountName(names.foundBy(m_userName));
    synchronize(m_otherSpelling.isEmpty() ? m_userName.toLower() : m_otherSpelling);
}

void LoginViaDirectoryServerRoutine::synchronize(const QString& accountName)
{
    using Outcome = DirectoryServerUserSynchronizerUtil::Outcome;

    // Who is to be shut out changes nothing: the account may be that of somebody who had the name before.
    if (m_users->findUserByUserName(accountName).m_status != UserStatus::Active)
        return finish(LoginResponseStatus::Success);

    switch (m_synchronizer.sync(accountName, m_entry.m_attributes, User::passwordHash(m_password))) {
    case Outcome::Synchronized:
        return finish(LoginResponseStatus::Success);
    case Outcome::NameOfLocalUser: // who was created during the bind
        return finish(LoginResponseStatus::NoSuchUserError);
    case Outcome::InvalidUserName:
        qWarning() << "Directory Server has a user whose name cannot be used here:" << searchQuery();
        return finish(LoginResponseStatus::DirectoryServerUnsupportedUserNameError);
    }
}

void LoginViaDirectoryServerRoutine::finish(LoginResponseStatus status)
{
    if (std::exchange(m_isDone, true))
        return;
    deleteLater();
    emit done(status, m_otherSpelling.isEmpty() ? m_userName : m_otherSpelling);
}

QString LoginViaDirectoryServerRoutine::searchQuery() const
{
    return m_options.m_attrNameForUserAuth + u'=' + m_userName.left(MaxLoggedNameLength);
}
