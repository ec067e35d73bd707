// How the stored options become the connection to the directory and the search for users.
#pragma once

#include "ldap/LdapClientConfig.h"
#include "ldap/LdapSearch.h"
#include "model/settings/DirectoryServerOptions.h"

namespace DirectoryAccess {

// For a bind as the administrator.
LdapClientConfig clientConfig(const DirectoryServerOptions& options, const QString& caBundlePath);

// Both return the attribute with the user name, and those that are mapped.
LdapSearchConfig searchForUser(const DirectoryServerOptions& options, const QString& userName);
LdapSearchConfig searchForAllUsers(const DirectoryServerOptions& options);

// The same search as for a log-in, for entries without any attributes.
LdapSearchConfig searchForExistence(const DirectoryServerOptions& options, const QStringList& userNames);

} // namespace DirectoryAccess
