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
    deliverOrRequeue({userIds.toList(), {}, std::move(receiver)});
    takeTurn();
}

void ThumbnailMaker::takeTurn()
{
    if (m_orderAtWork || m_waitingOrders.empty())
        return;

    m_nextTurn.start(); // first, so that the others go on if this order fails
    Order order = std::move(m_waitingOrders.front());
    m_waitingOrders.pop_front();
    const QList<UserPicture> pictures = loadNextPictures(&order);
    if (pictures.isEmpty() && order.m_missingUserIds.isEmpty())
        return deliverOrRequeue(std::move(order));
    if (pictures.isEmpty())
        return m_waitingOrders.push_back(std::move(order));

    m_orderAtWork = std::move(order);
    m_picturesAtWork = pictures.size();
    for (const UserPicture& picture : pictures) {
        m_threads.start([this, picture] {
            QByteArray thumbnail;
            ExecutionMonitor::execute([&] { thumbnail = makeThumbnail(picture.m_imageData); });
            QMetaObject::invokeMethod(
                this, [=, this] { onThumbnailMade(picture, thumbnail); }, Qt::QueuedConnection);
        });
    }
}

// One for each thread.
QList<UserPicture> ThumbnailMaker::loadNextPictures(Order* order) const
{
    QList<UserPicture> pictures;
    for (int lookups = 0; lookups < MaxLookupsInTurn; ++lookups) {
        if (order->m_missingUserIds.isEmpty() || pictures.size() == m_threads.maxThreadCount())
            break;
        const qint64 userId = order->m_missingUserIds.takeFirst();
        if (const UserPicture picture = m_pictures->pictureAwaitingThumbnail(userId); !picture.isNull())
            pictures.append(picture);
        else if (!m_pictures->isThumbnailKept(userId))
            order->m_userIds.removeOne(userId); // he has gone
    }
    return pictures;
}

void ThumbnailMaker::onThumbnailMade(const UserPicture& picture, const QByteArray& thumbnail)
{
    m_orderAtWork->m_made.insert(picture.m_userId, thumbnail);
    if (--m_picturesAtWork == 0) {
        m_nextTurn.start();
        m_waitingOrders.push_back(*std::exchange(m_orderAtWork, std::nullopt));
    }
    m_pictures->keepThumbnail(picture, thumbnail); // last, as it may throw
}

// A picture may have changed since its thumbnail was made. Then that has been forgotten, and is made anew.
void ThumbnailMaker::deliverOrRequeue(Order order)
{
    for (const qint64 userId : std::as_const(order.m_userIds)) {
        if (!m_pictures->isThumbnailKept(userId))
            order.m_missingUserIds.append(userId);
    }
    if (!order.m_missingUserIds.isEmpty() && order.m_roundCount++ < MaxRounds)
        return m_waitingOrders.push_back(std::move(order));

    Thumbnails thumbnails;
    for (const qint64 userId : std::as_const(order.m_userIds)) {
        const bool isKept = m_pictures->isThumbnailKept(userId);
        thumbnails.insert(userId, isKept ? m_pictures->findUserThumbnailByUserId(userId)
                                         : order.m_made.value(userId));
    }
    order.m_receiver(thumbnails);
}
