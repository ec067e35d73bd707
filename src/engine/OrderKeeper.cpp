#include "engine/OrderKeeper.h"

#include "common/DataLayerException.h"
#include "engine/DatabaseFailure.h"
#include "engine/Engine.h"
#include "engine/settings/LocalDataItemEngine.h"
#include "serialization/ArgList.h"
#include "serialization/ArgReader.h"
#include "storage/LocalDataItemDao.h"
#include "storage/Storage.h"
#include "tasks/LongWorkScheduler.h"

OrderKeeper::Order OrderKeeper::remember(LocalDataItemDataType type, const QList<qint64>& values)
{
    ArgList args;
    args.appendInt64List(values);
    return {type, values, m_engine->localDataItemEngine()->createLocalDataItem(type, args.data())};
}

QList<OrderKeeper::Order> OrderKeeper::interruptedOrders(LocalDataItemDataType type) const
{
    QList<Order> orders;
    for (const LocalDataItem& item :
         m_engine->localDataItemEngine()->localDataItemsByDataType(type, /*limit=*/-1))
        orders.append({type, ArgReader(item.m_data).nextInt64List(), item.m_localDataItemId});
    return orders;
}

void OrderKeeper::keep(const Order& order, int delayMs, const Report& report)
{
    m_engine->longWork()->start(keepAt(order, delayMs, report), {});
}

bool OrderKeeper::isRemembered(const Order& order) const
{
    return order.m_itemId == 0
           || !m_storage->localDataItemDao()->findLocalDataItemByLocalDataItemId(order.m_itemId).isNull();
}

LongWork<> OrderKeeper::keepAt(Order order, int delayMs, Report report)
{
    if (delayMs > 0)
        co_await pauseFor(delayMs);

    for (;;) {
        bool isDone = false;
        try {
            if (!isRemembered(order))
                co_return; // the writes of its giver are lost, and he knows
            LongWork<> work = carryOut(order);
            co_await work;
            if (order.m_itemId != 0)
                m_engine->localDataItemEngine()->deleteLocalDataItemByLocalDataItemId(order.m_itemId);
            co_await committed();
            isDone = true;
        } catch (const DataLayerException& exception) {
            qCritical().noquote() << exception.toString();
            m_engine->clearStorageCache();
        }
        if (isDone)
            break;

        // The order may have been written in the transaction that has failed, or is about to.
        try {
            co_await committed();
        } catch (const DataLayerException&) {
        }
        bool isCertain = true;
        catchDatabaseFailure(m_engine, [&] { isCertain = isRemembered(order); });
        if (!isCertain)
            co_return;
        if (report)
            std::exchange(report, nullptr)();
        co_await pauseFor(m_retryMs);
    }
    if (report)
        report();
}
