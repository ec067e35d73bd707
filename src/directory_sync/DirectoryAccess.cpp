#include "directory_sync/DirectoryAccess.h"

namespace DirectoryAccess {
namespace {

constexpr int UserSearchTimeLimitSeconds = 8;
constexpr int PageSize = 500;
constexpr qsizetype PortionSize = 1024 * 1024;

QStringList directoryAttributeNamesToSynchronize(const DirectoryServerOptions& options)
{
    QStringList names{options.m_attrNameForUserAuth};
    for (const UserPropertyKey key : DirectoryFieldMapping::userPropertyKeys()) {
        if (const QString name = options.m_fieldMapping.value(key); isLdapAttributeName(name))
            names.append(name);
    }
    return names;
}

LdapSearchConfig searchOf(const DirectoryServerOptions& options)
{
    LdapSearchConfig search;
    search.m_baseDn = options.m_baseDnForUserAuth;
    search.m_filterAttribute = options.m_attrNameForUserAuth;
    search.m_attributeNames = directoryAttributeNamesToSynchronize(options);
    return search;
}

} // namespace

LdapClientConfig clientConfig(const DirectoryServerOptions& options, const QString& caBundlePath)
{
    return {.m_hostPort = options.m_hostPort,
            .m_isTlsEnabled = options.m_isSslEnabled,
            .m_caBundlePath = caBundlePath,
            .m_bindDn = options.m_adminDn,
            .m_password = options.m_adminPassword};
}

LdapSearchConfig searchForUser(const DirectoryServerOptions& options, const QString& userName)
{
    LdapSearchConfig search = searchOf(options);
    search.m_filterValues = {userName};
    search.m_timeLimitSeconds = UserSearchTimeLimitSeconds;
    return search;
}

LdapSearchConfig searchForAllUsers(const DirectoryServerOptions& options)
{
    LdapSearchConfig search = searchOf(options);
    search.m_pageSize = PageSize;
    search.m_portionSize = PortionSize;
    return search;
}

LdapSearchConfig searchForAllNames(const DirectoryServerOptions& options)
{
    LdapSearchConfig search = searchOf(options);
    search.m_attributeNames = {options.m_attrNameForUserAuth};
    search.m_pageSize = PageSize;
    return search;
}

LdapSearchConfig searchForNames(const DirectoryServerOptions& options, const QStringList& userNames)
{
    LdapSearchConfig search = searchForUser(options, QString());
    search.m_filterValues = userNames;
    search.m_attributeNames = {options.m_attrNameForUserAuth};
    return search;
}

} // namespace DirectoryAccess
