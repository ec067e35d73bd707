// The server-wide settings, each held from its first use; so is the knowledge that one is not stored.
#pragma once

#include "storage/ServerPropertyDao.h"

#include <QHash>

namespace storage_cache_impl {

class ServerPropertyCache final : public ServerPropertyDao
{
public:
    explicit ServerPropertyCache(ServerPropertyDao* dao) : m_dao(dao) {}

    // The written value is not kept: reading it may put it into another form.
    void insertOrReplaceServerProperty(const ServerProperty& property) override
    {
        m_dao->insertOrReplaceServerProperty(property);
        clear();
    }

    ServerProperty findServerPropertyByServerPropertyType(const ServerPropertyType& type) override
    {
        auto property = m_hash.find(type);
        if (property == m_hash.end())
            property = m_hash.insert(type, m_dao->findServerPropertyByServerPropertyType(type));
        return *property;
    }

    void clear() { m_hash.clear(); }
    QString toString() const
    {
        return ToStringHelper("ServerPropertyCache").append(LOG_PAIR(m_hash.size())).toString();
    }

private:
    ServerPropertyDao* m_dao;
    QHash<ServerPropertyType, ServerProperty> m_hash;
};

} // namespace storage_cache_impl
