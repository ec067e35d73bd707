// What a mobile client tells the server, so that push notifications reach it.
#pragma once

#include "client_server_protocol/Message.h"
#include "model/sessions/UserPushNotificationOptions.h"
#include "model/settings/ServerPushNotificationOptions.h"

namespace client_server_protocol {

// Far above any real one. Each session keeps them, in memory and in the database.
inline constexpr SizeLimit DeviceTokenLimit(4096, "Device token is too long.");
inline constexpr SizeLimit EncryptionKeyLimit(4096, "Encryption key is too long.");

REQUEST(SetClientDeviceTokenRequest, (Secret<QString>, clientDeviceToken, .limit = DeviceTokenLimit));
RESPONSE(SetClientDeviceTokenResponse);

REQUEST(SetVoIPDeviceTokenRequest, (Secret<QString>, voIPDeviceToken, .limit = DeviceTokenLimit));
RESPONSE(SetVoIPDeviceTokenResponse);

REQUEST(SetPushNotificationEncryptionKeyRequest,
        (Secret<QByteArray>, encryptionKey, .limit = EncryptionKeyLimit));
RESPONSE(SetPushNotificationEncryptionKeyResponse);

REQUEST(SetUserPushNotificationOptionsRequest, (UserPushNotificationOptions, userPushNotificationOptions));
RESPONSE(SetUserPushNotificationOptionsResponse);

REQUEST(FirebaseOptionsRequest);
BARE_RESPONSE(FirebaseOptionsResponse, (FirebaseOptions, firebaseOptions));
EVENT(FirebaseOptionsChangedEvent, (FirebaseOptions, firebaseOptions));

} // namespace client_server_protocol
