// An engine over the cached storage of a temporary database, with short ways to fill it.
//
//     TestEngine engine;
//     const User ann = engine.addUser("ann");
//     const Room room = engine.addRoom({ann});
//     engine.messages()->deleteTextMessageByTextMessageId(engine.addMessage(ann, room).m_textMessageId);
//
// All goes through the engine and is announced. Entities are as support/storage/Entities.h makes them:
// created at 1000 times their id, a user's password his name, a message read by nobody.
#pragma once

#include "engine/Engine.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/UserEngine.h"
#include "support/storage/TemporaryStorage.h"

class TestEngine
{
public:
    explicit TestEngine(const EngineDelays& delays = {});

    Engine* get() const { return m_engine.get(); }
    Engine* operator->() const { return get(); }

    UserEngine* users() const { return m_engine->userEngine(); }
    RoomEngine* rooms() const { return m_engine->roomEngine(); }
    UserToRoomRelationEngine* memberships() const { return m_engine->userToRoomRelationEngine(); }
    TextMessageEngine* messages() const { return m_engine->textMessageEngine(); }
    AttachmentEngine* attachments() const { return m_engine->attachmentEngine(); }
    ServerPropertyEngine* settings() const { return m_engine->serverPropertyEngine(); }

    User addUser(const QString& userName, UserStatus status = UserStatus::Active);
    User addAdmin(const QString& userName, UserStatus status = UserStatus::Active);
    // A public one. It needs at least one member.
    Room addRoom(const QList<User>& members);
    Room addPrivateRoom(const User& first, const User& second);
    UserToRoomRelation addMember(const User& user, const Room& room);
    UserToRoomRelation addModerator(const User& user, const Room& room);
    TextMessage addMessage(const User& author, const Room& room, const QString& text = "Hello");
    TextMessage addReply(const User& author, const TextMessage& parent, const QString& text = "Indeed");
    Attachment addAttachment(const TextMessage& message);

    // For a write behind the engine's back.
    Storage* storage() const { return m_storage; }

    // Commits, and asks the file itself. Gives the rows, each with "|" between its columns.
    QStringList query(const QString& sql) const;

private:
    TemporaryDatabase m_database;
    Storage* m_storage = nullptr;
    std::unique_ptr<Engine> m_engine;
};
