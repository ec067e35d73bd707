#include "storage/sqlite/dao/SqlDao.h"

namespace storage_impl {

SQLiteStatementWrapper SqlDao::open(Query sql) const
{
    if (m_late == LateWritesOfTable::Some)
        m_needs->m_transaction.writeWhatIsLate();
    m_needs->m_readLock.beforeQuery();
    if (!sql.m_ids)
        return SQLiteStatementWrapper(m_needs->m_pool.preparedStatement(sql.m_text));

    QString idList;
    for (const qint64 id : *sql.m_ids)
        idList.append(QString::number(id)).append(',');
    idList.chop(1);
    return SQLiteStatementWrapper(QString(sql.m_text.m_text).arg(idList), &m_needs->m_database);
}

} // namespace storage_impl
