// The rows of each family of messages. A family's source file holds its handlers and ends with its rows.
#pragma once

#include "network_message_processor/HandlerRow.h"

namespace handlers {

HandlerRows connectionRows();
HandlerRows loginRows();
HandlerRows sessionRows();
HandlerRows pushSettingRows();

} // namespace handlers
