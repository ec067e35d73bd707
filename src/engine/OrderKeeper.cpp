/*
 * Runs orders as coroutines on the engine's long work scheduler and tries again after each
 * database failure. An order passes from store, which writes it as a local data item, to keep,
 * which has carryOut do the work and then deletes the item. The item is the proof that the order
 * still stands: once it is gone, the work ends. After a start, interruptedOrders turns the items
 * left behind into orders again.
 */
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

#include <QTimer>

#include <optional>

OrderKeeper::OrderKeeper(const EngineContext& context, int retryMs) : SubEngine(context), m_retryMs(retryMs)
{
    // Waits for the event loop, because the derived class is not constructed yet and its
    // takeUpWhatWasInterrupted cannot be called from here.
    QTimer::singleShot(0, m_engine,
                       [this] { lookForOrders(/*delayMs=*/0, [this] { takeUpWhatWasInterrupted(); }); });
}

void OrderKeeper::lookForOrders(int delayMs, const std::function<void()>& look)
{
    m_engine->longWork()->start(lookUntilDone(delayMs, look), {.m_account = std::make_shared<TimeAccount>()});
}

OrderKeeper::Order OrderKeeper::store(LocalDataItemDataType type, const QList<qint64>& values,
                                      const QByteArray& details)
{
    ArgList args;
    args.appendInt64List(values);
    // Details come last and only if there are any. interruptedOrders reads in this same order, so
    // both must change together.
    if (!details.isEmpty())
        args.appendByteArray(details);
    return {type, values, m_engine->localDataItemEngine()->createLocalDataItem(type, args.data()), details};
}

QList<OrderKeeper::Order> OrderKeeper::interruptedOrders(LocalDataItemDataType type) const
{
    QList<Order> orders;
    for (const LocalDataItem& item :
         m_engine->localDataItemEngine()->localDataItemsByDataType(type, /*limit=*/-1)) {
        ArgReader args(item.m_data);
        const QList<qint64> values = args.nextInt64List();
        orders.append({type, values, item.m_localDataItemId, args.nextByteArray()});
    }
    return orders;
}

void OrderKeeper::keep(const Order& order, int delayMs, const Report& report)
{
    m_engine->longWork()->start(carryOutUntilDone(order, delayMs, report),
                                {.m_account = std::make_shared<TimeAccount>()});
}

bool OrderKeeper::isStored(const Order& order) const
{
    return order.m_itemId == 0
           || !m_storage->localDataItemDao()->findLocalDataItemByLocalDataItemId(order.m_itemId).isNull();
}

// A disk that is still full may fail even this.
LongWork<> OrderKeeper::lookUntilDone(int delayMs, std::function<void()> look)
{
    // Only the first round uses the delay of the caller. With delayMs 0 and m_retryMs 5000 the
    // rounds start at once, then 5000 ms after each failure.
    for (;; delayMs = m_retryMs) {
        try {
            if (delayMs > 0)
                co_await pauseFor(delayMs);
            look();
            co_return;
        } catch (const DataLayerException& exception) {
            qCritical().noquote() << exception.toString();
            m_engine->clearStorageCache();
        }
    }
}

// Takes its parameters by value: the coroutine outlives the call of keep, and references would
// dangle.
LongWork<> OrderKeeper::carryOutUntilDone(Order order, int delayMs, Report report)
{
    for (;; delayMs = m_retryMs) {
        bool isDone = false;
        try {
            if (delayMs > 0)
                co_await pauseFor(delayMs);
            if (!isStored(order))
                co_return; // the writes of its giver are lost, and he knows
            LongWork<> work = carryOut(order);
            co_await work;
            // The item goes only after the work, so a kill before this leaves the order to be
            // found at the next start.
            if (order.m_itemId != 0)
                m_engine->localDataItemEngine()->deleteLocalDataItemByLocalDataItemId(order.m_itemId);
            co_await committed();
            isDone = true;
        } catch (const DataLayerException& exception) {
            qCritical().noquote() << exception.toString();
            m_engine->clearStorageCache();
        }
        // The rest of the failure handling stands down here because co_await is not allowed inside
        // a catch block.
        if (isDone)
            break;

        // The order may have been written in the transaction that has failed, or is about to.
        try {
            co_await committed();
        } catch (const DataLayerException&) {
        }
        std::optional<bool> isStillStored; // unknown as long as the database cannot be read
        catchDatabaseFailure(m_engine, [&] { isStillStored = isStored(order); });
        // Ends only on a certain no. An empty optional does not equal false, so an unreadable
        // database leads to another round.
        if (isStillStored == false)
            co_return;
        // The order is known to be stored, so it will be carried out. The exchange empties report,
        // which keeps the end of the method from calling it a second time.
        if (isStillStored && report)
            std::exchange(report, nullptr)();
    }
    if (report)
        report();
}
