/*
 * Turns the events of the engine into messages for the connected clients. onEngineEvent picks a
 * handler by the type of the event. Most changes of users, rooms and memberships become an order
 * to synchronise, which m_dataSync gathers and sends later. Text messages, attachments and
 * pictures are sent themselves, except that a user's picture gives way to such an order when too
 * many are under way. Some handlers also act on the server: a new user joins rooms, and a changed
 * account may lose its sessions.
 */
#include "server/fan_out/EngineEventHandler.h"

#include "client_server_protocol/messages/Attachments.h"
#include "client_server_protocol/messages/Pictures.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/EngineEvents.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/RoomPictureEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "engine/users/UserPictureEngine.h"
#include "server/sessions/UserSessionPool.h"

using namespace client_server_protocol;

namespace {

// A directory can bring thousands of pictures at once, and messages wait behind them. So they are sent only
// as long as a client on an ordinary line has them within this time.
constexpr qint64 PictureBytesPerSecond = 128 * 1024;
// At 131072 bytes per second this stands for 1310720 bytes still under way.
constexpr qint64 LongestWayOfPicturesMs = 10'000;

// Has to be 0, since sendEach takes any other value for the id of the only receiver.
constexpr qint64 EverybodyInTheRoom = 0;

// Clients are told "no picture" by an empty one.
template<class Picture>
Picture orEmptyPicture(const Picture& picture, qint64 ownerId)
{
    // Keeps the id of the owner, so that the client knows whose picture is gone.
    return picture.m_isNull ? Picture::of(ownerId, QByteArray(), picture.m_properties, 0, 0) : picture;
}

} // namespace

EngineEventHandler::EngineEventHandler(const ServerDelays& delays, const Engine* engine,
                                       const UserSessionPool* sessions, const ConnectionSelector* select,
                                       QObject* parent)
    : QObject(parent),
      m_delays(delays),
      m_engine(engine),
      m_sessions(sessions),
      m_select(select),
      m_dataSync(delays, engine, select),
      m_deletedMessages(engine->commitQueue(), select),
      m_serverPropertyHandler(sessions, select)
{
    connect(m_engine, &Engine::engineEvent, this, &EngineEventHandler::onEngineEvent);
}

// Deleted users, rooms and memberships bring the list of users to notify with the event. For
// created and updated ones the receivers are looked up.
void EngineEventHandler::onEngineEvent(const EngineEvent& event)
{
    // clang-format off
    visit(event,
        [this](const UserCreatedEngineEvent& e)               { handleCreatedUser(e.userId()); },
        [this](const UserUpdatedEngineEvent& e)               { handleUpdatedUser(e); },
        [this](const UserDeletedEngineEvent& e)               { m_dataSync.sendToUsers(e.usersToNotify()); },
        [this](const UserPictureChangedEngineEvent& e)        { sendUserPictureChangedEvent(e.userId()); },
        [this](const UserPictureDeletedEngineEvent& e)        { sendUserPictureChangedEvent(e.userId()); },

        [this](const RoomCreatedEngineEvent& e)               { m_dataSync.sendToRoom(e.roomId()); },
        [this](const RoomUpdatedEngineEvent& e)               { m_dataSync.sendToRoom(e.roomId()); },
        [this](const RoomDeletedEngineEvent& e)               { m_dataSync.sendToUsers(e.usersToNotify()); },
        [this](const ChatHistoryClearedEngineEvent& e)        { m_dataSync.sendToUsers(e.usersToNotify()); },
        [this](const RoomPictureUpdatedEngineEvent& e)        { sendRoomPictureChangedEvent(e.roomId()); },
        [this](const RoomPictureDeletedEngineEvent& e)        { sendRoomPictureChangedEvent(e.roomId()); },

        [this](const UserToRoomRelationCreatedEngineEvent& e) { m_dataSync.sendToRoomsOf(e.userId()); },
        [this](const UserToRoomRelationUpdatedEngineEvent& e) { m_dataSync.sendToRoomsOf(e.userId()); },
        [this](const UserToRoomRelationDeletedEngineEvent& e) { m_dataSync.sendToUsers(e.usersToNotify()); },

        [this](const TextMessagesCreatedEngineEvent& e) {
            sendEach<TextMessageCreatedEvent>(e.textMessages(), EverybodyInTheRoom);
        },
        [this](const TextMessagesUpdatedEngineEvent& e) {
            // An update may concern one user alone; then only his connections get it.
            sendEach<TextMessageChangedEvent>(e.textMessages(), e.onlyForUserId());
        },
        [this](const TextMessageDeletedEngineEvent& e) {
            m_deletedMessages.send(e.textMessage().m_roomId, e.textMessage().m_textMessageId);
        },

        [this](const AttachmentCreatedEngineEvent& e) {
            sendToEveryConnectionIn(e.attachment().m_roomId, AttachmentCreatedEvent(e.attachment()));
        },
        [this](const AttachmentUpdatedEngineEvent& e) {
            handleUpdatedAttachment(e.attachment(), e.oldAttachment());
        },
        [this](const AttachmentDeletedEngineEvent& e)         { handleDeletedAttachment(e); },

        [this](const ServerPropertyChangedEngineEvent& e)     { m_serverPropertyHandler.handle(e); });
    // clang-format on
}

// Orders the synchronisation for those who are to know of the user, then lets him join each room
// that takes in new users by itself.
void EngineEventHandler::handleCreatedUser(qint64 userId)
{
    m_dataSync.sendToUsers(m_engine->userEngine()->usersToNotifyAboutUserEvent(userId));

    FlatSet<qint64> roomIds;
    for (const Room& room : m_engine->roomEngine()->allRooms()) {
        if (room.m_properties.m_autoAddNewUsersToThisRoom)
            roomIds.insert(room.m_roomId);
    }
    // The report is empty, as nothing here depends on the outcome.
    m_engine->userToRoomRelationEngine()->joinRooms(userId, roomIds, /*report=*/[] {});
}

void EngineEventHandler::handleUpdatedUser(const UserUpdatedEngineEvent& event)
{
    const User& user = event.user();
    const User& oldUser = event.oldUser();
    // Name and password count only if they differ from before, but the status counts as it is now.
    // So each update of a user who is not active ends his sessions, even if the status stays the
    // same.
    const bool mustLogInAgain = user.m_userName != oldUser.m_userName
                                || user.m_passwordHash != oldUser.m_passwordHash
                                || user.m_status != UserStatus::Active;
    if (mustLogInAgain) {
        // The sessions end after a delay, not at once, as one of them may be waiting for the
        // answer to this very change.
        for (UserSession* session : m_sessions->userSessionsByUserId(user.m_userId))
            session->endAfter(m_delays.endOfSessionsMs);
    }

    // Himself too, though he may be in no room yet: his rights may have changed.
    FlatSet<qint64> userIds = m_engine->userEngine()->usersToNotifyAboutUserEvent(user.m_userId);
    userIds.insert(user.m_userId);
    m_dataSync.sendToUsers(userIds);
}

// Most sets are of one room, whose connections are looked up once.
template<class Event>
void EngineEventHandler::sendEach(const TextMessageSet& messages, qint64 onlyForUserId)
{
    // For messages in rooms 5, 5 and 8 there are two lookups. With a single receiver the entries
    // are still kept by room, though each holds the connections of that user.
    QHash<qint64, TcpConnectionList> receiversByRoomId;
    for (const TextMessage& message : messages) {
        auto receivers = receiversByRoomId.constFind(message.m_roomId);
        if (receivers == receiversByRoomId.cend())
            receivers = receiversByRoomId.insert(
                message.m_roomId, onlyForUserId ? m_select->connectionsByUserId(onlyForUserId)
                                                : m_select->connectionsByRoomId(message.m_roomId));
        receivers->sendToEach(Event(message), IfWritesLost::Drop);
    }
}

// Tells the room of the changed attachment if its message exists. After a move to another room it
// is also withdrawn from those who are only in the old one, even if the message was not found.
void EngineEventHandler::handleUpdatedAttachment(const Attachment& attachment, const Attachment& old)
{
    if (!findTextMessageOrComplain(attachment.m_textMessageId).m_isNull)
        sendToEveryConnectionIn(attachment.m_roomId, AttachmentChangedEvent(attachment));

    // Who cannot follow a file into another room would go on showing it, and never get it.
    if (attachment.m_roomId != old.m_roomId) {
        const UserEngine* users = m_engine->userEngine();
        // If the old room has users 1, 2 and 3 and the new one 2, 3 and 4, only user 1 is told
        // that the attachment is gone.
        const FlatSet<qint64> leftBehind =
            users->userIdsByRoomId(old.m_roomId).without(users->userIdsByRoomId(attachment.m_roomId));
        m_select->connectionsByUserIds(leftBehind)
            .sendToAll(AttachmentDeletedEvent(attachment.m_attachmentId), IfWritesLost::Drop);
    }
}

void EngineEventHandler::handleDeletedAttachment(const AttachmentDeletedEngineEvent& event)
{
    // The room is taken from the message. If that cannot be found, the error is logged and no
    // client is told.
    const TextMessage textMessage = findTextMessageOrComplain(event.textMessageId());
    if (!textMessage.m_isNull)
        sendToRoom(textMessage.m_roomId, AttachmentDeletedEvent(event.attachmentId()));
}

// Sends the picture itself while the line is estimated to be free soon enough, and otherwise only
// orders a synchronisation. The estimate is one for all receivers, and pictures of rooms do not
// enter into it.
void EngineEventHandler::sendUserPictureChangedEvent(qint64 userId)
{
    const UserPicture picture = m_engine->userPictureEngine()->findUserPictureByUserId(userId);
    // How long the pictures sent so far still need to arrive, or 0 if they should have arrived by
    // now.
    const qint64 wayMs = std::max<qint64>(m_arrivalOfPictures.remainingTime(), 0);
    // A deleted picture is sent in any case, as it has no bytes to wait for. The limit looks at
    // what is already under way, not at the size of this picture, so a large one can still push
    // the estimate past it.
    if (!picture.isNull() && wayMs > LongestWayOfPicturesMs)
        return m_dataSync.sendToUsers(m_engine->userEngine()->usersToNotifyAboutUserEvent(userId));

    // With 500 ms left, a picture of 262144 bytes adds 2000 ms and makes it 2500. Multiplying
    // first keeps small pictures from counting as nothing: 1000 bytes still give 7 ms.
    m_arrivalOfPictures.setRemainingTime(wayMs + picture.m_imageData.size() * 1000 / PictureBytesPerSecond);
    m_select->connectionsOfObservingUsers(userId).sendToAll(
        UserPictureChangedEvent(orEmptyPicture(picture, userId)), IfWritesLost::Drop);
}

void EngineEventHandler::sendRoomPictureChangedEvent(qint64 roomId)
{
    // After a deletion this is null, and the room gets the empty picture.
    const RoomPicture picture = m_engine->roomPictureEngine()->findRoomPictureByRoomId(roomId);
    sendToRoom(roomId, RoomPictureChangedEvent(orEmptyPicture(picture, roomId)));
}

void EngineEventHandler::sendToRoom(qint64 roomId, const OutgoingMessage& message)
{
    m_select->connectionsByRoomId(roomId).sendToAll(message, IfWritesLost::Drop);
}

void EngineEventHandler::sendToEveryConnectionIn(qint64 roomId, const OutgoingMessage& message)
{
    m_select->connectionsByRoomId(roomId).sendToEach(message, IfWritesLost::Drop);
}

// A missing message is logged and returned as null, so callers have to test m_isNull before they
// use its room.
TextMessage EngineEventHandler::findTextMessageOrComplain(qint64 textMessageId) const
{
    const TextMessage textMessage =
        m_engine->textMessageEngine()->findTextMessageByTextMessageId(textMessageId);
    if (textMessage.m_isNull)
        qCritical() << EngineError::msgTextMessageNotFoundByTextMessageId(textMessageId);
    return textMessage;
}
