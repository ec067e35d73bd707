// Reads the JSON that a request brings. The step gets its object, which is empty if the document is an array.
// What does not parse, or is larger than any valid request could be, is answered here.
#pragma once

#include "http_request_processor/api/ApiCall.h"
#include "http_server_core/SpooledBytes.h"
#include "model/messages/TextMessage.h"

namespace JsonBody {

inline constexpr qsizetype MaxSize = 1024 * 1024;

// Each byte of a text may be escaped into six.
inline constexpr qsizetype MaxSizeWithMessageText = 6 * TextMessage::MaxAcceptedSize;

// The body of the request, of up to MaxSize.
void read(const ApiCall& call, ApiCall::Step<QJsonObject> then);

// The member "content" of these bytes, empty unless it is a string.
void readMessageText(const ApiCall& call, const std::shared_ptr<SpooledBytes>& bytes,
                     ApiCall::Step<QString> then);

JsonResponse tooLargeError();

} // namespace JsonBody
