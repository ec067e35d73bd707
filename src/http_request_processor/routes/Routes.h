// What the routes do, family by family. Each has to answer its call, now or in a later step. The number is
// the one in the path; which path leads where stands in api/RouteTable.cpp. What judges a call answers only
// those that would be refused whatever their body says; the others come before the gate again with that.
#pragma once

#include "http_request_processor/api/ApiCall.h"

namespace routes {

using namespace client_server_protocol;

// SessionRoutes.cpp
void postLogin(const ApiCall& call);
void postLogout(const ApiCall& call);
void getStatus(const ApiCall& call);
void getServerHealth(const ApiCall& call);

// RoomRoutes.cpp
void getUsers(const ApiCall& call);
void getRooms(const ApiCall& call);
void postRooms(const ApiCall& call);
void getRoomPermissions(const ApiCall& call, qint64 roomId);

// AvatarRoutes.cpp
void getUserAvatar(const ApiCall& call, qint64 userId);
void getRoomAvatar(const ApiCall& call, qint64 roomId);

// HistoryRoutes.cpp
void getTextMessages(const ApiCall& call, qint64 roomId);
void getComments(const ApiCall& call, qint64 parentMessageId);
void getPushPayload(const ApiCall& call, qint64 messageId);

// TextMessageRoutes.cpp
void postTextMessageToRoom(const ApiCall& call, qint64 roomId);
void postTextMessageToUser(const ApiCall& call, qint64 userId);
void postComment(const ApiCall& call, qint64 parentMessageId);
void judgeTextMessageToRoom(const ApiCall& call, qint64 roomId);
void judgeTextMessageToUser(const ApiCall& call, qint64 userId);
void judgeComment(const ApiCall& call, qint64 parentMessageId);
void postReadMark(const ApiCall& call, qint64 messageId);
void deleteTextMessage(const ApiCall& call, qint64 messageId);

// UploadRoutes.cpp
void shareFiles(const ApiCall& call);
void attachFiles(const ApiCall& call, qint64 messageId);
void judgeSharing(const ApiCall& call);
void judgeAttaching(const ApiCall& call, qint64 messageId);

// AttachmentRoutes.cpp
void getAttachment(const ApiCall& call, qint64 attachmentId);
void deleteAttachment(const ApiCall& call, qint64 attachmentId);

} // namespace routes
