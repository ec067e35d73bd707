// A small organisation with somebody in every role, for the tests of who may do what. Its ids are fixed, so
// that tables can name them and expected texts can spell them out. No permission is set: all are granted.
#pragma once

#include "engine/permissions/Permission.h"
#include "model/messages/TextMessage.h"
#include "model/rooms/Room.h"
#include "model/rooms/UserToRoomRelation.h"
#include "model/users/User.h"

#include <functional>

class Engine;

void PrintTo(const Permission& permission, std::ostream* out);

namespace organisation {

// Their names are these in lower case, and so are their passwords.
inline constexpr qint64 Stranger = 101; // in no room
inline constexpr qint64 Member = 102;
inline constexpr qint64 Moderator = 103; // the only one of the Lobby
inline constexpr qint64 Administrator = 104;
inline constexpr qint64 Suspended = 105; // has the administrator's flag
inline constexpr qint64 Colleague = 106; // another plain member of the Lobby

inline constexpr qint64 Lobby = 201; // public: everybody but the Stranger
inline constexpr qint64 Chat = 202;  // private: the Member and the Colleague
inline constexpr qint64 Board = 203; // public: the Colleague alone, who moderates it

// All were written long ago.
inline constexpr qint64 Note = 301;      // by the Member, in the Lobby
inline constexpr qint64 Reply = 302;     // by the Member, under his Note
inline constexpr qint64 Issue = 303;     // by the Colleague, in the Lobby
inline constexpr qint64 BoardNote = 304; // by the Colleague

inline constexpr qint64 NoteFile = 401;
inline constexpr qint64 ReplyFile = 402;
inline constexpr qint64 BoardFile = 403;

inline constexpr qint64 Unknown = 999; // the id of nothing

class Organisation
{
public:
    explicit Organisation(Engine* engine);

    void changeUser(qint64 userId, const std::function<void(User&)>& change);
    void changeRoom(qint64 roomId, const std::function<void(RoomProperties&)>& change);
    void changeMembership(qint64 userId, qint64 roomId,
                          const std::function<void(UserToRoomRelationProperties&)>& change);
    void changeMessage(qint64 textMessageId, const std::function<void(TextMessage&)>& change);

    // On the basic level, of both types of room. All others of the set are granted again.
    void denyOnly(const QList<PermissionState RoomPermissions::*>& permissions);
    void denyOnly(const QList<PermissionState GlobalPermissions::*>& permissions);

private:
    Engine* m_engine;
};

} // namespace organisation
