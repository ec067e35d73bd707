// Values that only messages carry. Their byte forms are in impl/MessageItems.h, their log texts in
// impl/MessageTexts.h.
#pragma once

#include "common/FlatSet.h"
#include "model/health/PingStats.h"
#include "model/sessions/PresenceStatus.h"

#include <QMap>

// By user id
using PresenceStatuses = QMap<qint64, PresenceStatus>;
using PingScores = QMultiMap<qint64, PingScore>; // one for each session of the user
class UserThumbnails : public QMap<qint64, QByteArray>
{
public:
    using QMap::QMap;
};

// By room id
using RoomChecksums = QMap<qint64, QByteArray>;
class MinTextMessageIds : public QMap<qint64, qint64>
{
public:
    using QMap::QMap;
};

// By the id of the text message that is commented on
using CommentCounts = QMap<qint64, qint32>;

// Ids that are sent as their bare bytes, eight for each.
class PackedIdSet : public FlatSet<qint64>
{
public:
    using FlatSet::FlatSet;
    PackedIdSet(const FlatSet<qint64>& ids) : FlatSet(ids) {}
};

// The users who may control a shared screen.
class ControllingUserIds : public FlatSet<qint64>
{
public:
    using FlatSet::FlatSet;
    ControllingUserIds(const FlatSet<qint64>& userIds) : FlatSet(userIds) {}
};

// What such a user does with mouse and keyboard. Only clients know how to read it.
class RemoteInput : public QByteArray
{
public:
    using QByteArray::QByteArray;
    RemoteInput(const QByteArray& bytes) : QByteArray(bytes) {}
};

enum class MessageFetchDirection { Previous, Next };

enum class PushNotificationTarget : qint32 { SenderOnly, AllUsers };
