#pragma once

#include "engine/users/UserEngine.h"

#include <QDateTime>

// What is handed to UserEngine::createUser: a user with the next id, created now, active, no administrator.
inline User newUser(UserEngine* users, const QString& userName, const QString& passwordHash,
                    const UserProperties& properties = {})
{
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    return User::of(users->nextUserId(), userName, passwordHash, UserStatus::Active, /*isAdmin=*/false,
                    properties, now, now);
}
