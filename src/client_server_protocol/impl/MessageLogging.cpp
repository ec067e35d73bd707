// How every message class prints its fields. What stands in front of them is in MessageLogHeads.cpp.
#include "client_server_protocol/impl/MessageTexts.h"
#include "client_server_protocol/messages/All.h"
#include "common/FieldLogger.h"

namespace client_server_protocol {

QString NetworkMessage::toString() const
{
    FieldLogger logger(beginLogText());
    logFields(logger);
    return logger.toString();
}

#define DEFINE_LOGGING(code, Name)                                                                           \
    void Name::logFields(FieldLogger& logger) const                                                          \
    {                                                                                                        \
        eachField(*this, logger);                                                                            \
    }

NETWORK_MESSAGE_TYPES(DEFINE_LOGGING)

} // namespace client_server_protocol
