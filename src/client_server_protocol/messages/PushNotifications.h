// What a mobile client tells the server, so that push notifications reach it.
#pragma once

#include "client_server_protocol/Message.h"
#include "model/sessions/UserPushNotificationOptions.h"
#include "model/settings/ServerPushNotificationOptions.h"

namespace client_server_protocol {

REQUEST(SetClientDeviceTokenRequest, (Secret<QString>, clientDeviceToken));
RESPONSE(SetClientDeviceTokenResponse);

REQUEST(SetVoIPDeviceTokenRequest, (Secret<QString>, voIPDeviceToken));
RESPONSE(SetVoIPDeviceTokenResponse);

REQUEST(SetPushNotificationEncryptionKeyRequest, (Secret<QByteArray>, encryptionKey));
RESPONSE(SetPushNotificationEncryptionKeyResponse);

REQUEST(SetUserPushNotificationOptionsRequest, (UserPushNotificationOptions, userPushNotificationOptions));
RESPONSE(SetUserPushNotificationOptionsResponse);

REQUEST(FirebaseOptionsRequest);
BARE_RESPONSE(FirebaseOptionsResponse, (FirebaseOptions, firebaseOptions));
EVENT(FirebaseOptionsChangedEvent, (FirebaseOptions, firebaseOptions));

} // namespace client_server_protocol
