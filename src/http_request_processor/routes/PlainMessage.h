#pragma once

#include "client_server_protocol/messages/TextMessages.h"

namespace routes {

// For a message that is still to come: it takes fewer rights than one without a text.
inline const QString AnyText = QStringLiteral("?");

// The only kind of message that the web API writes.
inline client_server_protocol::CreateTextMessageRequest plainMessage(qint64 roomId, const QString& text,
                                                                     qint64 parentMessageId = 0)
{
    using namespace client_server_protocol;
    return CreateTextMessageRequest(Request::nextRequestId(), roomId, parentMessageId,
                                    TextMessageType::Regular, TextMarkupType::TextPlain, text,
                                    /*properties=*/QByteArray());
}

} // namespace routes
