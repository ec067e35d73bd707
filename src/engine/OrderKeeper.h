// Keeps orders for work that takes long. Each stays in the database until it has been carried out: a kill, a
// full disk or any other failure only delays it.
//
//     const Order order = store(LocalDataItemDataType::RoomToDelete, {roomId});
//     keep(order, /*delayMs=*/0, report);                          // calls carryOut(order)
#pragma once

#include "engine/SubEngine.h"
#include "model/settings/LocalDataItem.h"
#include "tasks/LongWork.h"

class OrderKeeper : public SubEngine
{
public:
    // Called when all is done, or after a failure as soon as it is certain that it will be. It is dropped
    // uncalled if nothing has been done and nothing will.
    using Report = std::function<void()>;

    OrderKeeper(const EngineContext& context, int retryMs);

protected:
    struct Order
    {
        LocalDataItemDataType m_type;
        QList<qint64> m_values;
        qint64 m_itemId = 0;    // none if something else in the database stands for it
        QByteArray m_details{}; // for what is no number
    };

    ~OrderKeeper() = default;

    Order store(LocalDataItemDataType type, const QList<qint64>& values, const QByteArray& details = {});
    QList<Order> interruptedOrders(LocalDataItemDataType type) const;
    void keep(const Order& order, int delayMs, const Report& report);

    // Calls the function after the delay, and again later if the database fails meanwhile. So it may keep an
    // order twice.
    void lookForOrders(int delayMs, const std::function<void()>& look);

    // Once after the start, as lookForOrders does.
    virtual void takeUpWhatWasInterrupted() = 0;

    // In slices. After a failure it is called again, so it looks at what is left.
    virtual LongWork<> carryOut(Order order) = 0;

private:
    bool isStored(const Order& order) const;
    LongWork<> lookUntilDone(int delayMs, std::function<void()> look);
    LongWork<> carryOutUntilDone(Order order, int delayMs, Report report);

    const int m_retryMs;
};
