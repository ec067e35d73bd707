// The one form in which each entity is shown to browsers and scripts, by the routes and the WebSocket events
// alike. Ids and times are numbers, enumerations their names, checksums lower-case hex; no member is null.
#pragma once

#include <QJsonArray>
#include <QJsonObject>

class AttachmentSet;
class TextMessageReadTimestamps;
struct Attachment;
struct IdAndTime;
struct Room;
struct RoomPermissions;
struct TextMessage;
struct TextMessageProperties;
struct User;
struct UserToRoomRelation;

namespace JsonConverter {

// As the member sees it. The last message comes with the time of its creation; without one, its id is 0.
QJsonObject toJson(const Room& room, const UserToRoomRelation& membership, const QString& displayName,
                   int unreadMessageCount, const IdAndTime& lastMessage);

QJsonObject toJson(const User& user);

// Of the attachments it lists those that are this message's and can be downloaded.
QJsonObject toJson(const TextMessage& message, const AttachmentSet& attachments, int commentCount);

QJsonObject toJson(const Attachment& attachment);
QJsonObject toJson(const RoomPermissions& permissions);

QJsonObject issuePropertiesToJson(const TextMessageProperties& properties);
QJsonObject meetingPropertiesToJson(const TextMessageProperties& properties);
QJsonArray readTimestampsToJson(const TextMessageReadTimestamps& timestamps);

} // namespace JsonConverter
