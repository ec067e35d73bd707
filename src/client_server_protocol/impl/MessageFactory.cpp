// Makes objects of all message classes: from a list, and as copies.
#include "client_server_protocol/messages/All.h"

#include <QDebug>

namespace client_server_protocol {

// Not make_unique: that would be a unique_ptr of its own to compile for each of the classes.
// clang-format off
#define DEFINE_CLONE(code, Name)                                                                             \
    std::unique_ptr<NetworkMessage> Name::clone() const                                                      \
    {                                                                                                        \
        return std::unique_ptr<NetworkMessage>(static_cast<NetworkMessage*>(new Name(*this)));               \
    }
// clang-format on

NETWORK_MESSAGE_TYPES(DEFINE_CLONE)

namespace {

NetworkMessage* newNullMessage(NetworkMessageType type)
{
#define NEW_NULL_MESSAGE(code, Name)                                                                         \
    case code:                                                                                               \
        return new Name;

    switch (type.value()) {
        NETWORK_MESSAGE_TYPES(NEW_NULL_MESSAGE)
    default:
        return nullptr;
    }
}

} // namespace

std::unique_ptr<NetworkMessage> NetworkMessage::createFromArgs(NetworkMessageType type, const ArgList& args)
{
    std::unique_ptr<NetworkMessage> message(newNullMessage(type));
    if (message && message->read(args))
        return message;
    qCritical().noquote() << "Cannot create" << type.name() << "from QByteArray";
    return nullptr;
}

} // namespace client_server_protocol
