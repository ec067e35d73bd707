// How the values that only messages carry print, where that differs from others of their kind.
#pragma once

#include "client_server_protocol/MessageValues.h"
#include "client_server_protocol/messages/Login.h"
#include "common/LogText.h"

template<>
inline QString logText(const MinTextMessageIds& minIds)
{
    return "[" + logTextOfEntries(minIds, "=") + "]";
}

template<>
inline QString logText(const PingScores& scores)
{
    return logTextOfEntries(scores, "=");
}

template<>
inline QString logText(const ControllingUserIds& userIds)
{
    return "[" + logTextOfElements(userIds) + "]";
}

template<>
inline QString logText(const RemoteInput& input)
{
    return "QByteArray[size=" + QString::number(input.size()) + "]";
}

template<>
inline QString logText(const MessageFetchDirection& direction)
{
    return direction == MessageFetchDirection::Next ? "Next" : "Previous";
}

template<>
inline QString logText(const PushNotificationTarget& target)
{
    switch (target) {
    case PushNotificationTarget::SenderOnly:
        return "SenderOnly";
    case PushNotificationTarget::AllUsers:
        return "AllUsers";
    }
    return "Unknown";
}

template<>
inline QString logText(const client_server_protocol::InitConnectionStatus& status)
{
    return QString::number(status.value());
}

template<>
inline constexpr const char* logSuffix<client_server_protocol::InitConnectionStatus> = "";
