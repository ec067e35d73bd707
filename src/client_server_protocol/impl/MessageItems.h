// How the values that only messages carry lie in a message.
#pragma once

#include "client_server_protocol/MessageValues.h"
#include "common/TimeRange.h"
#include "model/health/PingStats.h"
#include "model/health/TarnelServerHealth.h"
#include "model/sessions/UserIntercomSummary.h"
#include "model/settings/ServerPushNotificationOptions.h"
#include "serialization/HostPortItem.h"
#include "serialization/WireItem.h"

// clang-format off
#define OWN_WIRE_ITEM(T)                                                                                     \
    template<>                                                                                               \
    struct WireItem<T>                                                                                       \
    {                                                                                                        \
        static void write(ArgList& args, const T& value);                                                    \
        static T read(ArgReader& reader);                                                                    \
    }

// Small records lie open: their fields are items of the message itself.
template<> struct WireItem<TimeRange> : OpenRecordItem<TimeRange> {};
template<> struct WireItem<FirebaseOptions> : OpenRecordItem<FirebaseOptions> {};
template<> struct WireItem<UserIntercomSummary> : OpenRecordItem<UserIntercomSummary> {};

// These go on to the end of the message.
OWN_WIRE_ITEM(QList<UserIntercomSummary>);
OWN_WIRE_ITEM(PingTimes);

// Maps, each in a form of its own
OWN_WIRE_ITEM(UserThumbnails);
OWN_WIRE_ITEM(MinTextMessageIds);
OWN_WIRE_ITEM(RoomChecksums);
OWN_WIRE_ITEM(CommentCounts);

// A form of the protocol that no message has at present. It is only ever written.
template<> struct WireItem<QMap<qint64, QStringList>>
{
    static void write(ArgList& args, const QMap<qint64, QStringList>& listsById);
};

// Bare numbers in one ByteArray. A rest that makes no whole entry is ignored.
OWN_WIRE_ITEM(PackedIdSet);
OWN_WIRE_ITEM(PresenceStatuses);
OWN_WIRE_ITEM(PingScores);

// Enumerations that are not sent as an Int8 or Int16
OWN_WIRE_ITEM(MessageFetchDirection);
OWN_WIRE_ITEM(PushNotificationTarget);

// What cannot be read gives the null sample, which its message then refuses in words of its own.
OWN_WIRE_ITEM(TarnelServerHealth);

// These differ from their bases in the log text only.
template<> struct WireItem<ControllingUserIds> : WireItem<FlatSet<qint64>> {};
template<> struct WireItem<RemoteInput> : WireItem<QByteArray> {};

#undef OWN_WIRE_ITEM
// clang-format on
