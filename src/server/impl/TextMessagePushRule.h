// Which devices want a push notification about a new message.
#pragma once

#include <QList>

class TarnelServer;
class UserSession;
struct TextMessage;

// Those of the room's other members, unless the member has muted the room, or has turned pushes off for that
// device or for his present status. None while the server has pushes off.
QList<UserSession*> sessionsEligibleForPushNotification(const TarnelServer* server,
                                                        const TextMessage& textMessage);
