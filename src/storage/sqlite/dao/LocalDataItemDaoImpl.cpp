#include "storage/LocalDataItemDao.h"

#include "storage/sqlite/dao/Daos.h"
#include "storage/sqlite/dao/EntityIdCounter.h"
#include "storage/sqlite/dao/SqlDao.h"

namespace storage_impl {

class LocalDataItemDaoImpl final : public LocalDataItemDao, SqlDao
{
public:
    using SqlDao::SqlDao;

    qint64 nextLocalDataItemId() override { return m_ids.nextEntityId(); }

    // The guards come first, so that no failure can leave a snapshot without them.
    void insertOrReplaceLocalDataItem(const LocalDataItem& item) override
    {
        if (item.m_dataType == LocalDataItemDataType::StorageCache) {
            execForEachTrigger(R"(CREATE TRIGGER IF NOT EXISTS "ON_%1_ROW_%2" AFTER %2 ON "%1" )"
                               "BEGIN DELETE FROM LOCAL_DATA_ITEM WHERE DATA_TYPE = 2;END");
        }
        store("INSERT OR REPLACE INTO LOCAL_DATA_ITEM VALUES (?, ?, ?)", item);
    }

    LocalDataItem findLocalDataItemByLocalDataItemId(qint64 itemId) override
    {
        return first<LocalDataItem>("SELECT * FROM LOCAL_DATA_ITEM WHERE LOCAL_DATA_ITEM_ID = ?", itemId);
    }

    QList<LocalDataItem> selectLocalDataItemsByDataType(const LocalDataItemDataType& type, int limit) override
    {
        return all<LocalDataItem>(
            "SELECT * FROM LOCAL_DATA_ITEM WHERE DATA_TYPE = ? ORDER BY LOCAL_DATA_ITEM_ID LIMIT ?", type,
            limit);
    }

    void deleteLocalDataItemByLocalDataItemId(qint64 itemId) override
    {
        exec("DELETE FROM LOCAL_DATA_ITEM WHERE LOCAL_DATA_ITEM_ID = ?", itemId);
    }

    void deleteLocalDataItemsByDataType(const LocalDataItemDataType& type) override
    {
        const auto deleteItems = [&] { exec("DELETE FROM LOCAL_DATA_ITEM WHERE DATA_TYPE = ?", type); };
        if (type != LocalDataItemDataType::StorageCache)
            return deleteItems();

        // Wiping would send the whole snapshot through the journal at every start, and it holds no secret.
        m_needs->m_database.withoutWiping(deleteItems);
        execForEachTrigger(R"(DROP TRIGGER IF EXISTS "ON_%1_ROW_%2")");
    }

private:
    static_assert(LocalDataItemDataType::StorageCache == 2, "The triggers name this type by its number");

    // Runs the text for each other table of the file (%1, between double quotes) and each operation (%2).
    // SQLite's own tables cannot have triggers.
    void execForEachTrigger(SqlLiteral sql)
    {
        QStringList tableNames = all<QString>("SELECT name FROM sqlite_schema WHERE type = 'table' "
                                              "AND name != 'LOCAL_DATA_ITEM' AND name NOT GLOB 'sqlite_*'");
        m_needs->m_transaction.ensureTransaction();
        for (const QString& tableName : tableNames.replaceInStrings("\"", "\"\"")) {
            for (const char* operation : {"INSERT", "DELETE", "UPDATE"})
                m_needs->m_database.exec(QString(sql.m_text).arg(tableName, operation));
        }
    }

    EntityIdCounter m_ids{m_needs, EntityType::LocalDataItem};
};

std::unique_ptr<LocalDataItemDao> createLocalDataItemDao(DaoImplNeeds* needs)
{
    return std::make_unique<LocalDataItemDaoImpl>(needs);
}

} // namespace storage_impl
