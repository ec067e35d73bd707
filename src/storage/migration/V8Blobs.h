// Reads the blobs in which schema v8 kept profiles and the metadata of messages. What cannot be read is
// logged and skipped: one damaged blob must not stop a migration.
#pragma once

#include "model/messages/TextMessageProperties.h"
#include "model/messages/TextMessageType.h"
#include "model/users/UserProperties.h"

namespace V8Blobs {

UserProperties userPropsFromSerializedProfileFields(const QByteArray& profileFields);

// What the metadata does not name stays as it is.
void processSerializedTextMessageMetadata(const QByteArray& metadata, TextMessageType* type,
                                          TextMessageProperties* properties);

} // namespace V8Blobs
