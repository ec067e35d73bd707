// A message on its way to one client or to thousands. Copies are cheap and share everything: whichever thread
// first needs the plain or the compressed frame makes it, and all others get the same bytes.
//
//     const OutgoingMessage outgoing = TextMessageCreatedEvent(textMessage);     // main thread
//     socket->write(outgoing.frame(m_compression));                              // each receiver's thread
#pragma once

#include "client_server_protocol/NetworkMessage.h"

namespace client_server_protocol {

class OutgoingMessage
{
public:
    OutgoingMessage(const NetworkMessage& message);
    explicit OutgoingMessage(std::shared_ptr<const NetworkMessage> message);

    // For an event that is never compressed and begins with an Int64, which each receiver counts for himself.
    // The frame is a copy of this one's with that number in it; message() stays this one.
    OutgoingMessage renumbered(qint64 number) const;

    const NetworkMessage& message() const;

    // The bytes of the finished DataFrame. They live as long as any copy of this object.
    const QByteArray& frame(Compression compression) const;

    // Whether that frame is still to be made, and would take about a millisecond or more.
    bool isSlowToEncode(Compression compression) const;

private:
    struct Shared;

    std::shared_ptr<Shared> m_shared;
};

} // namespace client_server_protocol
