// Makes one user what his entry in the directory says. Only what differs is written. Fields that are not
// mapped, the status, the permissions and the flags stay as they are. People can often edit their own
// entry, so it has the bounds of what a client may set: a profile or picture beyond them is passed over.
#pragma once

#include "ldap/LdapSearch.h"
#include "model/settings/DirectoryFieldMapping.h"

#include <QHash>

class Engine;
struct User;

class DirectoryServerUserSynchronizerUtil
{
public:
    enum class Outcome { Synchronized, InvalidUserName, NameOfLocalUser };

    DirectoryServerUserSynchronizerUtil(Engine* engine, const DirectoryFieldMapping& mapping);

    // Whoever can make an entry in the directory must not get a local account by giving it the same name.
    bool isNameOfLocalUser(const QString& userName) const;

    // The name of the account that the directory's owner of this name has here, in whichever case an
    // administrator may have written it since. Empty if there is none.
    QString findAccountName(const QString& name) const;

    // To be called before it is used again after others may have renamed users.
    void forgetKeptAnswers() { m_namesWithCapitals.reset(); }

    // Without a hash the stored one stays, and a new user has none: no password matches that.
    [[nodiscard]] Outcome sync(const QString& userName, const LdapAttributes& attributes,
                               const std::optional<QString>& passwordHash = {}) const;

private:
    void syncPicture(const User& user, const LdapAttributes& attributes) const;

    Engine* const m_engine;
    DirectoryFieldMapping m_mapping; // a name that no attribute can have is empty here
    mutable std::optional<QHash<QString, QString>> m_namesWithCapitals;
};
