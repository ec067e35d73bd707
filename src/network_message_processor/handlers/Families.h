// The rows of each family of messages. A family's source file holds its handlers and ends with its rows.
// A new family gets a line here and one in HandlerTable.cpp.
#pragma once

#include "network_message_processor/HandlerRow.h"

namespace handlers {

HandlerRows unservedRows();

HandlerRows connectionRows();
HandlerRows loginRows();
HandlerRows selfRegistrationRows();
HandlerRows mailRows();
HandlerRows sessionRows();
HandlerRows pushSettingRows();

HandlerRows callRows();
HandlerRows intercomRows();
HandlerRows screenSharingRows();

HandlerRows accountRows();
HandlerRows importRows();
HandlerRows userLookupRows();
HandlerRows thumbnailRows();
HandlerRows presenceRows();
HandlerRows settingRows();
HandlerRows diagnosticRows();

HandlerRows chartRows();
HandlerRows roomRows();
HandlerRows membershipRows();
HandlerRows pictureRows();
HandlerRows textMessageRows();
HandlerRows readMarkRows();
HandlerRows synchronisationRows();
HandlerRows historyRows();
HandlerRows attachmentRows();
HandlerRows attachmentTransferRows();

} // namespace handlers
