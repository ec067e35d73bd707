#include "storage/ServerPropertyDao.h"

#include "storage/sqlite/dao/Daos.h"
#include "storage/sqlite/dao/SqlDao.h"

namespace storage_impl {

class ServerPropertyDaoImpl final : public ServerPropertyDao, SqlDao
{
public:
    using SqlDao::SqlDao;

    void insertOrReplaceServerProperty(const ServerProperty& property) override
    {
        store("INSERT OR REPLACE INTO SERVER_PROPERTY VALUES (?, ?)", property);
    }

    ServerProperty findServerPropertyByServerPropertyType(const ServerPropertyType& type) override
    {
        const auto stored = first<ServerProperty>("SELECT * FROM SERVER_PROPERTY WHERE TYPE = ?", type);
        return stored.isNull() ? stored : ServerProperty::fromTypeAndData(stored.m_type, stored.m_data);
    }
};

std::unique_ptr<ServerPropertyDao> createServerPropertyDao(DaoImplNeeds* needs)
{
    return std::make_unique<ServerPropertyDaoImpl>(needs);
}

} // namespace storage_impl
