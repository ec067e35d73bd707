#include "server/ThumbnailMaker.h"

#include "diagnostics/ExecutionMonitor.h"
#include "engine/users/Thumbnail.h"
#include "engine/users/UserPictureEngine.h"

#include <QThread>

namespace {

// More would often wait for memory, which makeThumbnail takes in turns.
constexpr int MaxThreadCount = 4;

// Of a picture that changes again and again, the last thumbnail that was made has to do.
constexpr int MaxRounds = 3;

// Each is a read of the database, also for a user without a picture.
constexpr int MaxLookupsInTurn = 256;

} // namespace

ThumbnailMaker::ThumbnailMaker(UserPictureEngine* pictures, QObject* parent)
    : QObject(parent),
      m_pictures(pictures)
{
    m_threads.setObjectName("Thumbnails");
    m_threads.setMaxThreadCount(std::clamp(QThread::idealThreadCount() / 2, 1, MaxThreadCount));
    m_nextTurn.setSingleShot(true);
    connect(&m_nextTurn, &QTimer::timeout, this, &ThumbnailMaker::takeTurn);
}

void ThumbnailMaker::order(const FlatSet<qint64>& userIds, Receiver receiver)
{
    deliverOrRequeue(std::make_shared<Order>(Order{userIds.toList(), {}, std::move(receiver)}));
    takeTurn();
}

void ThumbnailMaker::takeTurn()
{
    if (m_waitingOrders.empty() || m_ordersByUserIdAtWork.size() == m_threads.maxThreadCount())
        return;

    m_nextTurn.start(); // first, so that the others go on if this order fails
    const OrderPointer order = std::move(m_waitingOrders.front());
    m_waitingOrders.pop_front();
    if (const UserPicture picture = loadNextPicture(order); !picture.isNull()) {
        m_threads.start([this, picture] {
            QByteArray thumbnail;
            ExecutionMonitor::execute([&] { thumbnail = makeThumbnail(picture.m_imageData); });
            QMetaObject::invokeMethod(
                this, [=, this] { onThumbnailMade(picture, thumbnail); }, Qt::QueuedConnection);
        });
    }
    if (!order->m_missingUserIds.isEmpty())
        m_waitingOrders.push_back(order);
    else if (order->m_picturesAtWork == 0)
        deliverOrRequeue(order);
}

// Null if none has to be made for the next users. One that is being made for another order is waited for.
UserPicture ThumbnailMaker::loadNextPicture(const OrderPointer& order)
{
    for (int lookups = 0; lookups < MaxLookupsInTurn && !order->m_missingUserIds.isEmpty(); ++lookups) {
        const qint64 userId = order->m_missingUserIds.takeFirst();
        UserPicture picture;
        if (!m_ordersByUserIdAtWork.contains(userId)) {
            picture = m_pictures->pictureAwaitingThumbnail(userId);
            if (picture.isNull()) {
                if (!m_pictures->isThumbnailKept(userId))
                    order->m_userIds.removeOne(userId); // he has gone
                continue;
            }
        }
        m_ordersByUserIdAtWork[userId].append(order);
        ++order->m_picturesAtWork;
        if (!picture.isNull())
            return picture;
    }
    return {};
}

void ThumbnailMaker::onThumbnailMade(const UserPicture& picture, const QByteArray& thumbnail)
{
    m_nextTurn.start();
    const QList<OrderPointer> orders = m_ordersByUserIdAtWork.take(picture.m_userId);
    for (const OrderPointer& order : orders) {
        order->m_made.insert(picture.m_userId, thumbnail);
        if (--order->m_picturesAtWork == 0 && order->m_missingUserIds.isEmpty())
            m_waitingOrders.push_back(order);
    }
    m_pictures->keepThumbnail(picture, thumbnail); // last, as it may throw
}

// A picture may have changed since its thumbnail was made. Then that has been forgotten, and is made anew.
void ThumbnailMaker::deliverOrRequeue(const OrderPointer& order)
{
    for (const qint64 userId : std::as_const(order->m_userIds)) {
        if (!m_pictures->isThumbnailKept(userId))
            order->m_missingUserIds.append(userId);
    }
    if (!order->m_missingUserIds.isEmpty() && order->m_roundCount++ < MaxRounds)
        return m_waitingOrders.push_back(order);

    Thumbnails thumbnails;
    for (const qint64 userId : std::as_const(order->m_userIds)) {
        const bool isKept = m_pictures->isThumbnailKept(userId);
        thumbnails.insert(userId, isKept ? m_pictures->findUserThumbnailByUserId(userId)
                                         : order->m_made.value(userId));
    }
    order->m_receiver(thumbnails);
}
