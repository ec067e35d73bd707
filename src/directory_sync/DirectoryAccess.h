// How the stored options become the connection to the directory and the search for users.
#pragma once

#include "ldap/LdapClientConfig.h"
#include "ldap/LdapSearch.h"
#include "model/settings/DirectoryServerOptions.h"

namespace DirectoryAccess {

// For a bind as the administrator.
LdapClientConfig clientConfig(const DirectoryServerOptions& options, const QString& caBundlePath);

// These return the attribute with the user name, and those that are mapped. Of all users they come in
// portions.
LdapSearchConfig searchForUser(const DirectoryServerOptions& options, const QString& userName);
LdapSearchConfig searchForAllUsers(const DirectoryServerOptions& options);

// These return the attribute with the user name alone: of all users, and of those whom a log-in would find.
LdapSearchConfig searchForAllNames(const DirectoryServerOptions& options);
LdapSearchConfig searchForNames(const DirectoryServerOptions& options, const QStringList& userNames);

} // namespace DirectoryAccess
