// Where one push goes: what a session knows of its device.
#pragma once

#include "common/Secret.h"
#include "model/sessions/ClientType.h"

#include <functional>

struct TextMessage;

struct PushDeliveryContext
{
    QByteArray m_serverId;
    qint64 m_recipientUserId = 0;
    ClientType m_clientType;
    Secret<QString> m_clientDeviceToken;
    Secret<QString> m_voIpDeviceToken; // for calls to iOS
    bool m_isUseProductionAPNs = false;
    Secret<QByteArray> m_encryptionKey; // without one the payload travels in the clear
};

// A device whose tokens and key may change before a push leaves. Once it is logged out it gives an empty
// context.
using PushDevice = std::function<PushDeliveryContext()>;

// The same for a push about this message. The context is also empty when the message is not to be shown
// there, or not any more.
using TextMessagePushDevice = std::function<PushDeliveryContext(const TextMessage& textMessage)>;
