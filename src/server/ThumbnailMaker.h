// Gets the thumbnails of users without the main thread decoding a picture. Those that the engine does not
// have yet are made a few at a time on threads of their own. Orders take turns at these: neither a long one
// nor large pictures hold up a short one, and no picture is decoded twice however many clients ask for it.
#pragma once

#include "common/FlatSet.h"

#include <QHash>
#include <QThreadPool>
#include <QTimer>

#include <deque>
#include <functional>
#include <memory>

class UserPictureEngine;
struct UserPicture;

class ThumbnailMaker : public QObject
{
public:
    using Thumbnails = QHash<qint64, QByteArray>; // by user id; empty bytes without a usable picture
    using Receiver = std::function<void(const Thumbnails&)>;

    explicit ThumbnailMaker(UserPictureEngine* pictures, QObject* parent = nullptr);

    // The receiver is called once, at once if all are at hand. If the database fails, it is dropped instead.
    void order(const FlatSet<qint64>& userIds, Receiver receiver);

private:
    struct Order
    {
        QList<qint64> m_userIds;
        QList<qint64> m_missingUserIds;
        Receiver m_receiver;
        Thumbnails m_made = {};
        int m_picturesAtWork = 0;
        int m_roundCount = 0;
    };
    using OrderPointer = std::shared_ptr<Order>;

    void takeTurn();
    UserPicture loadNextPicture(const OrderPointer& order);
    void onThumbnailMade(const UserPicture& picture, const QByteArray& thumbnail);
    void deliverOrRequeue(const OrderPointer& order);

    UserPictureEngine* const m_pictures;
    std::deque<OrderPointer> m_waitingOrders;
    QHash<qint64, QList<OrderPointer>> m_ordersByUserIdAtWork;
    QTimer m_nextTurn;
    QThreadPool m_threads; // last, so that it waits for its threads before the rest goes
};
