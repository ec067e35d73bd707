// Every message of every client passes a permission rule first.
#include "Figure.h"
#include "engine/Engine.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/permissions/PermissionWatchers.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/users/UserEngine.h"
#include "storage/sqlite/StorageImpl.h"
#include "storage_cache/StorageCache.h"

#include <QTemporaryDir>

namespace {

constexpr double GoalNs = 2000;

// Everybody is in the common room, in a team's room, and in private rooms with the next few users.
constexpr qint64 UserCount = 10'000;
constexpr qint64 TeamSize = 20;
constexpr qint64 PartnerCount = 5;
constexpr qint64 CommonRoomId = 1;

// The first user of each team moderates it, and the common room. Everybody has a personal permission, so
// that no level of the chain is empty.
UserToRoomRelationSet membershipsOf(qint64 roomId, qint64 firstUserId, qint64 count)
{
    UserToRoomRelationSet memberships;
    for (qint64 userId = firstUserId; userId < firstUserId + count; ++userId) {
        UserToRoomRelationProperties properties;
        properties.m_isModerator = userId % TeamSize == 1;
        properties.m_personalRoomPermissions.m_canShareScreen = PermissionState::Granted;
        memberships.insert(UserToRoomRelation::of(userId, roomId, properties));
    }
    return memberships;
}

void addPublicRoom(Engine& engine, qint64 firstUserId, qint64 count)
{
    RoomProperties properties;
    properties.m_specificRoomPermissions.m_canShareScreen = PermissionState::Denied;
    const qint64 roomId = engine.roomEngine()->nextRoomId();
    engine.roomEngine()->createRoom(Room::of(roomId, RoomType::Public, QString("Room"), properties, 1, 1),
                                    membershipsOf(roomId, firstUserId, count));
}

// The message and the attachment of each user have his id.
void fill(Engine& engine)
{
    for (qint64 userId = 1; userId <= UserCount; ++userId) {
        const QString name = QString("user%1").arg(userId);
        UserProperties profile;
        profile.m_firstName = "First " + name;
        profile.m_lastName = "Last " + name;
        profile.m_jobTitle = "Job of " + name;
        profile.setEmailAddress(name + "@example.com");
        engine.userEngine()->createUser(
            User::of(userId, name, User::passwordHash(name), UserStatus::Active, false, profile, 1, 1));
    }
    addPublicRoom(engine, 1, UserCount);
    for (qint64 userId = 1; userId <= UserCount; ++userId) {
        if (userId % TeamSize == 1)
            addPublicRoom(engine, userId, TeamSize);
        for (qint64 other = userId + 1; other <= std::min(userId + PartnerCount, UserCount); ++other)
            engine.roomEngine()->createPrivateRoom(userId, other);
        const TextMessage message = engine.textMessageEngine()->createTextMessage(
            userId, CommonRoomId, 0, TextMessageType::Regular, TextMarkupType::TextPlain, "Hello", {});
        engine.attachmentEngine()->createAttachment(message.m_textMessageId, "file.txt", 42);
    }
}

} // namespace

FIGURE(engine, permissionRules)
{
    const QTemporaryDir folder;
    Engine engine(
        std::make_unique<StorageCache>(std::make_unique<StorageImpl>(folder.filePath("figure.db"))));
    fill(engine);

    // Always another of the 500 users who are active at the moment, from all over the organisation.
    qint64 turn = 0;
    const auto nextAsker = [&] { return Asker(2 + (++turn * 37 % 500) * TeamSize, &engine); };

    const std::pair<const char*, Permission (*)(const Asker&)> rules[] = {
        {"administer (denied)", mayAdminister},
        {"read a room", [](const Asker& a) { return mayReadRoomContent(a, CommonRoomId); }},
        {"moderate a room (denied)", [](const Asker& a) { return mayModeratePublicRoom(a, CommonRoomId); }},
        {"create a private room", [](const Asker& a) { return mayCreatePrivateRoom(a, a.userId() + 10); }},
        {"write a message", [](const Asker& a) { return mayCreateTextMessage(a, CommonRoomId, false); }},
        {"edit a message", [](const Asker& a) { return mayUpdateTextMessage(a, a.userId()); }},
        {"attach a file to it", [](const Asker& a) { return mayAttachToExistingTextMessage(a, a.userId()); }},
        {"upload a chunk", [](const Asker& a) { return mayUploadAttachment(a, a.userId()); }},
        {"leave a room as a moderator",
         [](const Asker& a) {
             const Asker moderator(a.userId() - 1, a.engine());
             return mayRemoveUserFromPublicRoom(moderator, moderator.userId(), CommonRoomId);
         }},
    };
    for (const auto& [title, rule] : rules) {
        const Times times =
            timeBoth([&, rule = rule] { keep(rule(nextAsker())); }, [&] { keep(nextAsker()); });
        report(QString("10,000 users, against 2 us: ") + title, times.seconds * 1e9, GoalNs, "ns", atMost(1));
    }
}
