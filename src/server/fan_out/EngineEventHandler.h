// Carries every stored change to the clients that may see it. Messages, attachments and pictures go out as
// they are: before the answer to the request that caused the change, but never before its commit. For users,
// rooms and memberships there is only the order to synchronise, and so there is for more pictures of users
// than a client can take at once.
#pragma once

#include "server/fan_out/DataSyncRequiredEventSender.h"
#include "server/fan_out/DeletedMessagesSender.h"
#include "server/fan_out/ServerPropertyChangedEngineEventHandler.h"
#include "server/sessions/ConnectionSelector.h"

class AttachmentDeletedEngineEvent;
class Engine;
class EngineEvent;
class TextMessageSet;
class UserUpdatedEngineEvent;
struct Attachment;
struct TextMessage;

class EngineEventHandler : public QObject
{
public:
    EngineEventHandler(const ServerDelays& delays, const Engine* engine, const UserSessionPool* sessions,
                       const ConnectionSelector* select, QObject* parent);

private:
    void onEngineEvent(const EngineEvent& event);

    void handleCreatedUser(qint64 userId);
    void handleUpdatedUser(const UserUpdatedEngineEvent& event);
    template<class Event>
    void sendEach(const TextMessageSet& messages, qint64 onlyForUserId);
    void handleUpdatedAttachment(const Attachment& attachment, const Attachment& old);
    void handleDeletedAttachment(const AttachmentDeletedEngineEvent& event);
    void sendUserPictureChangedEvent(qint64 userId);
    void sendRoomPictureChangedEvent(qint64 roomId);

    void sendToRoom(qint64 roomId, const client_server_protocol::OutgoingMessage& message);

    // Also to connections that have made no handshake, which sendToAll leaves out.
    void sendToEveryConnectionIn(qint64 roomId, const client_server_protocol::OutgoingMessage& message);

    TextMessage findTextMessageOrComplain(qint64 textMessageId) const;

    const ServerDelays m_delays;
    const Engine* const m_engine;
    const UserSessionPool* const m_sessions;
    const ConnectionSelector* const m_select;
    DataSyncRequiredEventSender m_dataSync;
    DeletedMessagesSender m_deletedMessages;
    const ServerPropertyChangedEngineEventHandler m_serverPropertyHandler;
    QDeadlineTimer m_arrivalOfPictures; // of all so far, at a client on an ordinary line
};
