// The settings of the whole server, which administrators read and change.
#pragma once

#include "client_server_protocol/Message.h"
#include "client_server_protocol/MessageValues.h"
#include "model/settings/DirectoryServerOptions.h"
#include "model/settings/ServerPushNotificationOptions.h"
#include "model/settings/SmtpServerOptions.h"
#include "model/settings/UserSelfRegistrationOptions.h"
#include "model/settings/WebClientOptions.h"

namespace client_server_protocol {

// Room for several keys. Settings are read at every start, and sent to all administrators.
inline constexpr SizeLimit SettingsLimit(100'000, "Settings are too large.");

REQUEST(DirectoryServerOptionsRequest);
RESPONSE(DirectoryServerOptionsResponse, (DirectoryServerOptions, directoryServerOptions));
REQUEST(SetDirectoryServerOptionsRequest,
        (DirectoryServerOptions, directoryServerOptions, .limit = SettingsLimit),
        (bool, changeAdminPassword));
RESPONSE(SetDirectoryServerOptionsResponse);
EVENT(DirectoryServerOptionsChangedEvent, (DirectoryServerOptions, directoryServerOptions));

REQUEST(SmtpServerOptionsRequest);
RESPONSE(SmtpServerOptionsResponse, (SmtpServerOptions, smtpServerOptions));
REQUEST(SetSmtpServerOptionsRequest, (SmtpServerOptions, smtpServerOptions, .limit = SettingsLimit));
RESPONSE(SetSmtpServerOptionsResponse);
EVENT(SmtpServerOptionsChangedEvent, (SmtpServerOptions, smtpServerOptions));

REQUEST(SendTestEmailRequest, (QString, recipientEmailAddress, .limit = SizeLimit::JudgedByHandler));
BARE_RESPONSE(SendTestEmailResponse, (QString, errorText));

REQUEST(ServerPushNotificationOptionsRequest);
RESPONSE(ServerPushNotificationOptionsResponse,
         (ServerPushNotificationOptions, serverPushNotificationOptions));
REQUEST(SetServerPushNotificationOptionsRequest,
        (ServerPushNotificationOptions, serverPushNotificationOptions, .limit = SettingsLimit));
RESPONSE(SetServerPushNotificationOptionsResponse);
EVENT(ServerPushNotificationOptionsChangedEvent,
      (ServerPushNotificationOptions, serverPushNotificationOptions));

REQUEST(TestPushNotificationRequest, (PushNotificationTarget, target, .label = "target"));
RESPONSE(TestPushNotificationResponse);

REQUEST(UserSelfRegistrationOptionsRequest);
RESPONSE(UserSelfRegistrationOptionsResponse, (UserSelfRegistrationOptions, userSelfRegistrationOptions));
REQUEST(SetUserSelfRegistrationOptionsRequest, (UserSelfRegistrationOptions, userSelfRegistrationOptions));
RESPONSE(SetUserSelfRegistrationOptionsResponse);
EVENT(UserSelfRegistrationOptionsChangedEvent, (UserSelfRegistrationOptions, userSelfRegistrationOptions));

REQUEST(WebClientOptionsRequest);
RESPONSE(WebClientOptionsResponse, (WebClientOptions, webClientOptions, .label = "webClientOptions()"));
REQUEST(SetWebClientOptionsRequest, (WebClientOptions, webClientOptions, .label = "webClientOptions()"));
RESPONSE(SetWebClientOptionsResponse);
EVENT(WebClientOptionsChangedEvent, (WebClientOptions, webClientOptions, .label = "webClientOptions()"));

} // namespace client_server_protocol
