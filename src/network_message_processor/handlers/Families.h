// The rows of each family of messages. A family's source file holds its handlers and ends with its rows.
// A new family gets a line here and one in HandlerTable.cpp.
#pragma once

#include "network_message_processor/HandlerRow.h"

namespace handlers {

// sessions/
HandlerRows connectionRows();
HandlerRows loginRows();
HandlerRows sessionRows();
HandlerRows pushSettingRows();

// users/
HandlerRows accountRows();
HandlerRows importRows();
HandlerRows selfRegistrationRows();
HandlerRows userLookupRows();
HandlerRows pictureRows();
HandlerRows thumbnailRows();

// rooms/
HandlerRows chartRows();
HandlerRows roomRows();
HandlerRows membershipRows();

// messages/
HandlerRows textMessageRows();
HandlerRows readMarkRows();
HandlerRows synchronisationRows();
HandlerRows historyRows();

// attachments/
HandlerRows attachmentRows();
HandlerRows attachmentTransferRows();

// real_time/
HandlerRows presenceRows();
HandlerRows callRows();
HandlerRows intercomRows();
HandlerRows screenSharingRows();

// administration/
HandlerRows settingRows();
HandlerRows mailRows();
HandlerRows diagnosticRows();

HandlerRows unservedRows();

} // namespace handlers
