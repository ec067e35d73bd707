#include "model/settings/DirectoryServerOptions.h"

namespace {

constexpr quint16 LdapOverTlsPort = 636;
constexpr qint64 DefaultSyncIntervalInMillis = 60 * 60 * 1000;

} // namespace

const DirectoryServerOptions& DirectoryServerOptions::defaultValue()
{
    static const DirectoryServerOptions defaults = [] {
        DirectoryServerOptions options;
        options.m_isNull = false;
        options.m_hostPort = HostPort(QString(), LdapOverTlsPort);
        options.m_isSslEnabled = true;
        options.m_isUserSyncEnabled = true;
        options.m_userSyncIntervalInMillis = DefaultSyncIntervalInMillis;
        options.m_fieldMapping = DirectoryFieldMapping::defaultValue();
        return options;
    }();
    return defaults;
}
