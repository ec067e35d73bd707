// The one form in which each entity is shown to browsers and scripts, by the routes and the WebSocket events
// alike. Ids and times are numbers, enumerations their names, checksums lower-case hex; no member is null.
#pragma once

#include <QJsonArray>
#include <QJsonObject>

class AttachmentSet;
class Engine;
class TextMessageReadTimestamps;
struct Attachment;
struct Room;
struct RoomPermissions;
struct TextMessage;
struct TextMessageProperties;
struct UnreadTextMessagesSummary;
struct User;
struct UserToRoomRelation;

namespace JsonConverter {

// The last message may be null.
QJsonObject toJson(const Room& room, const UserToRoomRelation& membership, const QString& displayName,
                   int unreadMessageCount, const TextMessage& lastMessage);

// The same with all that has to be looked up for it. The summary is the viewer's.
QJsonObject roomAsSeenBy(qint64 viewerUserId, const Room& room, const UnreadTextMessagesSummary& unread,
                         const Engine* engine);

QJsonObject toJson(const User& user);

// Of the attachments it lists those that are this message's and can be downloaded.
QJsonObject toJson(const TextMessage& message, const AttachmentSet& attachments, int commentCount);

QJsonObject toJson(const Attachment& attachment);
QJsonObject toJson(const RoomPermissions& permissions);

QJsonObject issuePropertiesToJson(const TextMessageProperties& properties);
QJsonObject meetingPropertiesToJson(const TextMessageProperties& properties);
QJsonArray readTimestampsToJson(const TextMessageReadTimestamps& timestamps);

} // namespace JsonConverter
