// A message goes with its replies, which are found in the chart of the room. There can be tens of thousands,
// and each is announced to every member: they go in slices. Should the server be stopped meanwhile, the
// message is left with the rest of them, and can be deleted again.
#pragma once

#include "network_message_processor/RequestContext.h"

#include <functional>

namespace handlers {

void deleteMessageInSlices(qint64 textMessageId, const RequestContext& context, std::function<void()> then);

} // namespace handlers
