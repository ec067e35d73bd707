// The user accounts.
#pragma once

#include "engine/SubEngine.h"
#include "model/users/UserSet.h"

#include <QHash>

#include <optional>

class UserEngine : public SubEngine
{
public:
    using SubEngine::SubEngine;

    qint64 nextUserId();

    // Both store the user as given, times included, and refuse a name that another user has. With the status
    // DeletionInProgress he is deleted a moment later, if that is still his status then. Once that has begun,
    // another status is refused.
    [[nodiscard]] bool createUser(const User& user);
    [[nodiscard]] bool updateUser(const User& user);

    // With his messages, attachments, private rooms, memberships, picture and saved sessions. If the database
    // fails, all of it stays.
    bool deleteUserByUserId(qint64 userId);

    UserSet allUsers() const;
    User findUserByUserId(qint64 userId) const;
    User findUserByUserName(const QString& userName) const;
    // By the first address only, whatever its case and the blanks around it. Of several users, the oldest.
    User findUserByEmailAddress(const QString& emailAddress) const;
    UserSet usersByUserIds(const FlatSet<qint64>& userIds) const;
    // For lists of any length from outside: no user is copied for it.
    FlatSet<qint64> existingUserIds(const FlatSet<qint64>& userIds) const;
    UserSet usersByRoomId(qint64 roomId) const;
    FlatSet<qint64> userIdsByRoomId(qint64 roomId) const;

    // The administrators, and the members of the user's rooms.
    FlatSet<qint64> usersToNotifyAboutUserEvent(qint64 userId) const;

    void forgetKeptAnswers();

private:
    FlatSet<qint64> userIdsSeeingTextMessagesOf(qint64 userId) const;
    [[nodiscard]] bool checkNameIsFree(const User& user, Caller caller = Caller::current()) const;
    void store(const User& user);
    void countUsersChanged();

    mutable std::optional<QHash<QString, qint64>> m_userIdByEmailAddress;
};
