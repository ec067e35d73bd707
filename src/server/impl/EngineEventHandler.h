// Carries every stored change to the clients that may see it. Messages, attachments and pictures go out as
// they are, inside the engine's operation and so before the answer to the request that caused it. For users,
// rooms and memberships there is only the order to synchronise.
#pragma once

#include "server/ConnectionSelector.h"
#include "server/impl/DataSyncRequiredEventSender.h"
#include "server/impl/ServerPropertyChangedEngineEventHandler.h"

class AttachmentDeletedEngineEvent;
class Engine;
class EngineEvent;
class UserUpdatedEngineEvent;
struct Attachment;
struct TextMessage;

class EngineEventHandler : public QObject
{
public:
    explicit EngineEventHandler(TarnelServer* server);

private:
    void onEngineEvent(const EngineEvent& event);

    void handleCreatedUser(qint64 userId);
    void handleUpdatedUser(const UserUpdatedEngineEvent& event);
    void handleChangedMembership(qint64 userId);
    void handleCreatedTextMessage(const TextMessage& textMessage);
    void handleUpdatedAttachment(const Attachment& attachment);
    void handleDeletedAttachment(const AttachmentDeletedEngineEvent& event);
    void sendUserPictureChangedEvent(qint64 userId);
    void sendRoomPictureChangedEvent(qint64 roomId);

    // Also to connections that have made no handshake, which sendToAll leaves out.
    void sendToEveryConnectionIn(qint64 roomId, const client_server_protocol::OutgoingMessage& message);

    TextMessage findTextMessageOrComplain(qint64 textMessageId) const;

    TarnelServer* const m_server;
    Engine* const m_engine;
    const ConnectionSelector m_select;
    DataSyncRequiredEventSender m_dataSync;
    const ServerPropertyChangedEngineEventHandler m_serverPropertyHandler;
};
