/*
 * Carries out changes to the user accounts and answers searches for them. Creating and updating
 * follow one path: the checks, the write, the count of the change and last the announcement, so
 * that whoever reads back on an event finds the new state. If a check refuses, nothing has been
 * written. Searches go to the storage, except that by e-mail address, which uses an index that is
 * built when first needed and dropped whenever users change. Deletion also calls the other
 * engines, to remove what belongs to the user.
 */
#include "engine/users/UserEngine.h"

#include "engine/ChangeCounter.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/EngineEvents.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/deletion/DeletionKeeper.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserPictureEngine.h"
#include "storage/AttachmentDao.h"
#include "storage/Storage.h"
#include "storage/TextMessageDao.h"
#include "storage/UserDao.h"

namespace {

QString comparableForm(const QString& emailAddress)
{
    return emailAddress.trimmed().toLower();
}

// The first user met keeps an address: if 3 comes before 7 and both have the same one, 7 is not
// entered. A plain insert would let the last one win.
QHash<QString, qint64> indexByEmailAddress(const UserSet& users)
{
    QHash<QString, qint64> userIdByAddress;
    for (const User& user : users) {
        const QString address = comparableForm(user.m_properties.emailAddress());
        if (!userIdByAddress.contains(address))
            userIdByAddress.insert(address, user.m_userId);
    }
    return userIdByAddress;
}

} // namespace

qint64 UserEngine::nextUserId()
{
    return m_storage->userDao()->nextUserId();
}

bool UserEngine::createUser(const User& user)
{
    // store() replaces a row with the same id, so without this check a new user could overwrite an
    // existing one.
    if (!findUserByUserId(user.m_userId).isNull())
        return refuse("User already exists with userId=", user.m_userId);
    if (!checkNameIsFree(user))
        return false;

    store(user);
    announce(UserCreatedEngineEvent(user.m_userId));
    return true;
}

bool UserEngine::updateUser(const User& user)
{
    // Read before the write, because the event carries both the old and the new state.
    const User oldUser = findUserByUserId(user.m_userId);
    if (oldUser.isNull())
        return refuse(EngineError::msgUserNotFoundByUserId(user.m_userId));
    if (!checkNameIsFree(user))
        return false;
    // Once deletion has begun, a write with another status would bring back a user whose data is
    // being removed. One that repeats DeletionInProgress still passes.
    if (user.m_status != UserStatus::DeletionInProgress
        && m_engine->deletionKeeper()->isUserBeingDeleted(user.m_userId))
        return refuse("User is being deleted, userId=", user.m_userId);

    store(user);
    announce(UserUpdatedEngineEvent(user, oldUser));
    return true;
}

bool UserEngine::deleteUserByUserId(qint64 userId)
{
    const User user = findUserByUserId(userId);
    if (user.isNull())
        return refuse(EngineError::msgUserNotFoundByUserId(userId));

    qDebug().noquote() << "Starting to delete a user:" << user.toString();
    // Gathered before anything is deleted: whom to notify follows from memberships and messages,
    // and the ids of the attachments from their rows, all of which are gone afterwards. The second
    // group adds readers who no longer share a room with the user but still see his messages.
    FlatSet<qint64> usersToNotify = usersToNotifyAboutUserEvent(userId);
    usersToNotify.unite(userIdsSeeingTextMessagesOf(userId));
    const FlatSet<qint64> attachmentIds = m_storage->attachmentDao()->attachmentIdsByUserId(userId);

    writeAllOrNothing([&] {
        m_engine->attachmentEngine()->deleteTransferTasksByAttachmentIds(attachmentIds);
        m_storage->attachmentDao()->deleteAttachmentsByUserId(userId);
        m_engine->textMessageEngine()->deleteTextMessagesByUserId(userId);
        for (const qint64 roomId :
             m_engine->roomEngine()->roomIdsByUserIdAndRoomType(userId, RoomType::Private))
            m_engine->roomEngine()->deleteRoomByRoomId(roomId);
        m_engine->userToRoomRelationEngine()->deleteUserToRoomRelationsByUserId(userId);
        m_engine->userPictureEngine()->deleteUserPictureByUserId(userId);
        m_storage->userDao()->deleteUserByUserId(userId);
    });
    // After the block, so that an index of addresses built from now on no longer has the user.
    countUsersChanged();

    // The outcome is judged by reading the user again. If he is still there, the deletion is
    // refused and no UserDeletedEngineEvent goes out.
    if (!findUserByUserId(userId).isNull())
        return refuse("Cannot delete user: " + user.toString());

    qDebug().noquote() << "User deleted successfully:" << user.toString();
    announce(UserDeletedEngineEvent(userId, attachmentIds, usersToNotify));
    return true;
}

UserSet UserEngine::allUsers() const
{
    return m_storage->userDao()->selectAllUsers();
}

User UserEngine::findUserByUserId(qint64 userId) const
{
    return m_storage->userDao()->findUserByUserId(userId);
}

User UserEngine::findUserByUserName(const QString& userName) const
{
    return m_storage->userDao()->findUserByUserName(userName);
}

User UserEngine::findUserByEmailAddress(const QString& emailAddress) const
{
    // The index is filled inside a const search and serves until the next change of users.
    if (!m_userIdByEmailAddress)
        m_userIdByEmailAddress = indexByEmailAddress(allUsers());

    const auto userId = m_userIdByEmailAddress->constFind(comparableForm(emailAddress));
    // The index holds ids only, so the user himself comes from the storage. An unknown address
    // gives a null User.
    return userId == m_userIdByEmailAddress->cend() ? User() : findUserByUserId(*userId);
}

UserSet UserEngine::usersByUserIds(const FlatSet<qint64>& userIds) const
{
    return allUsers().usersByUserIds(existingUserIds(userIds));
}

FlatSet<qint64> UserEngine::existingUserIds(const FlatSet<qint64>& userIds) const
{
    // The cache shares its set of all users: this is one search for each id, unless a client names millions.
    const UserSet users = allUsers();
    // The work is bounded by the smaller side. A million ids against 10 users are intersected with
    // the set of those 10; three ids against 1000 users take three lookups.
    if (userIds.size() > users.size())
        return users.userIds().intersected(userIds);
    QList<qint64> existing;
    std::ranges::copy_if(userIds, std::back_inserter(existing),
                         [&](qint64 userId) { return users.contains(userId); });
    return existing;
}

UserSet UserEngine::usersByRoomId(qint64 roomId) const
{
    return usersByUserIds(userIdsByRoomId(roomId));
}

FlatSet<qint64> UserEngine::userIdsByRoomId(qint64 roomId) const
{
    return m_engine->userToRoomRelationEngine()->userIdsByRoomId(roomId);
}

FlatSet<qint64> UserEngine::usersToNotifyAboutUserEvent(qint64 userId) const
{
    FlatSet<qint64> userIds = m_storage->userDao()->selectUsersByAdminRole(true).userIds();
    userIds.unite(m_engine->userToRoomRelationEngine()->userIdsByMutualRooms(userId));
    return userIds;
}

// His messages stay in the rooms that he leaves.
FlatSet<qint64> UserEngine::userIdsSeeingTextMessagesOf(qint64 userId) const
{
    // Each message is loaded only to learn its room. The set folds repeated rooms, so 500 messages
    // in two rooms ask for members twice, not 500 times.
    TextMessageDao* messages = m_storage->textMessageDao();
    FlatSet<qint64> roomIds;
    for (const qint64 id : messages->selectTextMessageIdsByUserId(userId))
        roomIds.insert(messages->findTextMessageByTextMessageId(id).m_roomId);

    FlatSet<qint64> userIds;
    for (const qint64 roomId : roomIds)
        userIds.unite(userIdsByRoomId(roomId));
    return userIds;
}

void UserEngine::forgetKeptAnswers()
{
    m_userIdByEmailAddress.reset();
}

bool UserEngine::checkNameIsFree(const User& user, Caller caller) const
{
    const User owner = findUserByUserName(user.m_userName);
    // An owner with the same id is the user himself: user 5 may be saved again under his unchanged
    // name, while user 6 is refused it.
    if (!owner.isNull() && owner.m_userId != user.m_userId)
        return refuse("User name is already taken by userId=", owner.m_userId, caller);
    return true;
}

void UserEngine::store(const User& user)
{
    m_storage->userDao()->insertOrReplaceUser(user);
    countUsersChanged();
    // Only after the row is written, since the deletion that follows depends on the stored status.
    if (user.m_status == UserStatus::DeletionInProgress)
        m_engine->deletionKeeper()->deleteUserLater(user.m_userId);
}

// To be called after each write of users. Without it the index would go on giving answers from
// before the change, such as an address that a user has given up.
void UserEngine::countUsersChanged()
{
    m_changes->everythingChanged();
    forgetKeptAnswers();
}
