/*
 * Translates one engine event into JSON events, each with the set of users who get it. An
 * Announcement lives for one call: the visitor picks the method for the kind of change, that
 * method asks who listens in the rooms concerned, and the results pile up in a list whose order is
 * the order of sending. Users are grouped by what they may see, or by what a room looks like to
 * them, so that each group shares one event. The listeners of a room are looked up once and
 * remembered, so the set of listeners has to be final before the first lookup.
 */
#include "http_request_processor/web_socket/JsonEventFactory.h"

#include "engine/Engine.h"
#include "engine/EngineEvents.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/RoomsDisplayNamesWatcher.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "http_request_processor/json/JsonConverter.h"

#include <map>

namespace {

using JsonEventFactory::AddressedEvent;

// A message that is to be shown to those who are both in its room and in the room of the change. The two
// differ only for the parent of a reply that was posted to another room.
struct Mention
{
    TextMessage m_message;
    qint64 m_changedRoomId;
};

// Collects the events for one change. The engine is only read, and it must outlive this object,
// which holds a plain pointer to it.
class Announcement
{
public:
    Announcement(const FlatSet<qint64>& listenerIds, const Engine* engine)
        : m_listenerIds(listenerIds),
          m_engine(engine)
    {
    }

    QList<AddressedEvent> takeEvents() { return std::move(m_events); }

    // Must come before anything is added: listenersIn() keeps its results by room, and those
    // already kept would still hold the other users.
    void onlyFor(qint64 userId) { m_listenerIds = m_listenerIds.intersected({userId}); }

    void add(const SharedJsonEvent& event, const FlatSet<qint64>& userIds);
    void addRoom(JsonEventType type, qint64 roomId);
    void addChangedMessages(JsonEventType type, const TextMessageSet& messages);
    void addDeletedMessage(const TextMessage& message);
    void addMessageOfAttachment(qint64 textMessageId, std::optional<qint64> attachmentRoomId = {});

private:
    void addMessages(JsonEventType type, const QList<Mention>& mentions);
    QList<Mention> mentionOfParent(const TextMessage& message) const;
    JsonEvent::ShownMessage shown(const TextMessage& message) const;
    FlatSet<qint64> listenersIn(qint64 roomId);

    FlatSet<qint64> m_listenerIds;
    const Engine* const m_engine;
    // Already narrowed to m_listenerIds, so a user in here is both a member and a listener.
    QHash<qint64, FlatSet<qint64>> m_listenersByRoomId;
    QList<AddressedEvent> m_events;
};

void Announcement::add(const SharedJsonEvent& event, const FlatSet<qint64>& userIds)
{
    if (!userIds.isEmpty())
        m_events.append({event, userIds});
}

// Each viewer gets exactly one event, since he has one view of the room. If three listeners have
// 0, 0 and 2 unread messages and agree in all else, two events are made: one for the first two,
// one for the third. The room and its last message are the same for all and are read once, before
// the loop.
void Announcement::addRoom(JsonEventType type, qint64 roomId)
{
    const FlatSet<qint64> userIds = listenersIn(roomId);
    if (userIds.isEmpty())
        return;
    const TextMessageEngine* messages = m_engine->textMessageEngine();
    const Room room = m_engine->roomEngine()->findRoomByRoomId(roomId);
    const TextMessage last = messages->lastTopLevelTextMessageInRoom(roomId);
    const IdAndTime lastMessage{last.m_textMessageId, last.m_createdUtcMillis};

    // All that the room's form says of its viewer. Most members of a large room agree in it.
    using View = std::tuple<int, bool, bool, bool, QString>;
    std::map<View, AddressedEvent> eventByView;
    for (const qint64 userId : userIds) {
        const int unreadCount = messages->unreadTextMessageCount(userId, roomId);
        const QString name = m_engine->roomsDisplayNamesWatcher()->roomDisplayName(roomId, userId);
        const UserToRoomRelation membership =
            m_engine->userToRoomRelationEngine()->findUserToRoomRelationByUserIdAndRoomId(userId, roomId);

        const UserToRoomRelationProperties& flags = membership.m_properties;
        // A new view starts with a null event and no viewers. The first viewer's membership goes
        // into the JSON for the whole group, so whatever the JSON takes from a membership and can
        // differ between users has to be part of the key, or some would be shown another's flags.
        auto& [event, viewerIds] =
            eventByView[{unreadCount, flags.m_isArchived, flags.m_isPinned, flags.m_isModerator, name}];
        if (!event)
            event = std::make_shared<JsonEvent>(
                type,
                QJsonObject{
                    {"room", JsonConverter::toJson(room, membership, name, unreadCount, lastMessage)}},
                JsonEventSubject{JsonEventSubject::Room, roomId});
        viewerIds.insert(userId);
    }
    for (const auto& [view, event] : eventByView)
        m_events.append(event);
}

// Sends the messages first, then the parents of new replies, whose comment count has changed, and
// last each room once, whose unread count and last message may have changed. Five new messages in
// one room thus make one event with five messages and one round of room events.
void Announcement::addChangedMessages(JsonEventType type, const TextMessageSet& messages)
{
    QList<Mention> changed;
    QList<Mention> parents;
    FlatSet<qint64> roomIds;
    for (const TextMessage& message : messages) {
        // Nothing is lost by leaving out the parent as well: it would go only to those who also
        // listen in the room of this message.
        if (listenersIn(message.m_roomId).isEmpty())
            continue;
        changed.append({message, message.m_roomId});
        if (type == JsonEventType::TextMessagesCreated)
            parents += mentionOfParent(message);
        roomIds.insert(message.m_roomId);
    }
    addMessages(type, changed);
    addMessages(JsonEventType::TextMessagesUpdated, parents);
    for (const qint64 roomId : roomIds)
        addRoom(JsonEventType::RoomUpdated, roomId);
}

// The deletion names its message only in the data and has no subject, so it can neither take the
// place of a waiting event nor be replaced by a later one. The parent follows because it has one
// comment less, then the room with its new last message and unread counts.
void Announcement::addDeletedMessage(const TextMessage& message)
{
    const FlatSet<qint64> userIds = listenersIn(message.m_roomId);
    if (userIds.isEmpty())
        return;
    add(std::make_shared<JsonEvent>(JsonEventType::TextMessageDeleted,
                                    QJsonObject{{"roomId", message.m_roomId},
                                                {"messageId", message.m_textMessageId},
                                                {"parentMessageId", message.m_parentTextMessageId}}),
        userIds);
    addMessages(JsonEventType::TextMessagesUpdated, mentionOfParent(message));
    addRoom(JsonEventType::RoomUpdated, message.m_roomId);
}

void Announcement::addMessageOfAttachment(qint64 textMessageId, std::optional<qint64> attachmentRoomId)
{
    const TextMessage message = m_engine->textMessageEngine()->findTextMessageByTextMessageId(textMessageId);
    // A message that is not found makes no event. Without a room for the attachment, the message's
    // own room stands for both, so all who listen there are told.
    if (!message.isNull())
        addMessages(JsonEventType::TextMessagesUpdated,
                    {{message, attachmentRoomId.value_or(message.m_roomId)}});
}

// One event for each listener, with the messages that he may see.
void Announcement::addMessages(JsonEventType type, const QList<Mention>& mentions)
{
    FlatSet<qint64> roomIds;
    for (const Mention& mention : mentions) {
        roomIds.insert(mention.m_message.m_roomId);
        roomIds.insert(mention.m_changedRoomId);
    }
    // With no mentions at all there are no rooms either, so the code below runs through empty
    // loops and adds nothing.
    if (roomIds.size() == 1) { // as nearly always: all of its members see the same
        const FlatSet<qint64> userIds = listenersIn(*roomIds.begin());
        if (userIds.isEmpty())
            return;
        QList<JsonEvent::ShownMessage> messages;
        for (const Mention& mention : mentions)
            messages.append(shown(mention.m_message));
        return add(std::make_shared<JsonEvent>(type, messages), userIds);
    }
    // Take message A in room 1 and message B in room 2, with user 7 listening in both and users 8
    // and 9 only in room 1. The first table gives 7: [1, 2], 8: [1] and 9: [1]; the second turns
    // this into [1, 2]: [7] and [1]: [8, 9]. So 7 gets one event with A and B, and 8 and 9 share
    // one with A alone.
    QHash<qint64, QList<qint64>> roomIdsByUserId;
    for (const qint64 roomId : roomIds) {
        for (const qint64 userId : listenersIn(roomId))
            roomIdsByUserId[userId].append(roomId);
    }
    // Lists can serve as keys because the rooms were gone through in the same order for everybody:
    // the same rooms give equal lists.
    QHash<QList<qint64>, QList<qint64>> userIdsByRoomIds;
    for (const auto& [userId, hisRoomIds] : roomIdsByUserId.asKeyValueRange())
        userIdsByRoomIds[hisRoomIds].append(userId);

    // Several groups may see the same message. Its attachments and comments are looked up for the
    // first group only; a null message marks an entry that is not filled yet.
    QHash<qint64, JsonEvent::ShownMessage> shownById;
    for (const auto& [theirRoomIds, userIds] : userIdsByRoomIds.asKeyValueRange()) {
        QList<JsonEvent::ShownMessage> visible;
        for (const auto& [message, changedRoomId] : mentions) {
            // Both rooms are needed: a listener who is in the parent's room but not in that of the
            // reply is not told that something has changed.
            if (!theirRoomIds.contains(message.m_roomId) || !theirRoomIds.contains(changedRoomId))
                continue;
            JsonEvent::ShownMessage& known = shownById[message.m_textMessageId];
            if (known.m_message.isNull())
                known = shown(message);
            visible.append(known);
        }
        if (!visible.isEmpty())
            add(std::make_shared<JsonEvent>(type, visible), userIds);
    }
}

// None if it has no parent, or the parent has gone.
QList<Mention> Announcement::mentionOfParent(const TextMessage& message) const
{
    if (!message.isComment())
        return {};
    const TextMessage parent =
        m_engine->textMessageEngine()->findTextMessageByTextMessageId(message.m_parentTextMessageId);
    // The parent is paired with the room of the reply, not with its own. For a parent in room 1
    // and a reply in room 2, only listeners in both rooms get the update.
    return parent.isNull() ? QList<Mention>() : QList<Mention>{{parent, message.m_roomId}};
}

// A message can have a hundred thousand files, and each one that is added sends it out again. So an event
// shows only the first ones; a page of the room has them all.
JsonEvent::ShownMessage Announcement::shown(const TextMessage& message) const
{
    constexpr int MaxAttachmentsInEvent = 1000;
    const qint64 id = message.m_textMessageId;
    // Counts the replies directly below the message, as the engine knows them after the change.
    const qsizetype commentCount = m_engine->textMessageEngine()
                                       ->discussionChartByRoomId(message.m_roomId)
                                       .childrenTextMessageIds(id)
                                       .size();
    const AttachmentSet attachments =
        m_engine->attachmentEngine()->nextAttachments(id, /*afterAttachmentId=*/0, MaxAttachmentsInEvent);
    return {message, attachments, int(commentCount)};
}

// An empty result is kept too, so a room without listeners costs one lookup, however many of its
// messages have changed.
FlatSet<qint64> Announcement::listenersIn(qint64 roomId)
{
    auto known = m_listenersByRoomId.constFind(roomId);
    if (known == m_listenersByRoomId.constEnd()) {
        const FlatSet<qint64> memberIds = m_engine->userToRoomRelationEngine()->userIdsByRoomId(roomId);
        known = m_listenersByRoomId.insert(roomId, memberIds.intersected(m_listenerIds));
    }
    return *known;
}

} // namespace

QList<JsonEventFactory::AddressedEvent> JsonEventFactory::createFrom(const EngineEvent& event,
                                                                     const FlatSet<qint64>& listenerIds,
                                                                     const Engine* engine)
{
    Announcement announcement(listenerIds, engine);
    visit(
        event,
        [&](const RoomCreatedEngineEvent& event) {
            announcement.addRoom(JsonEventType::RoomCreated, event.roomId());
        },
        [&](const RoomUpdatedEngineEvent& event) {
            announcement.addRoom(JsonEventType::RoomUpdated, event.roomId());
        },
        [&](const RoomDeletedEngineEvent& event) {
            // The event itself says who is to be told, so the members of the deleted room are not
            // looked up. If none of them listens, add() drops the event.
            announcement.add(std::make_shared<JsonEvent>(JsonEventType::RoomDeleted,
                                                         QJsonObject{{"roomId", event.roomId()}}),
                             event.usersToNotify().intersected(listenerIds));
        },
        [&](const TextMessagesCreatedEngineEvent& event) {
            announcement.addChangedMessages(JsonEventType::TextMessagesCreated, event.textMessages());
        },
        [&](const TextMessagesUpdatedEngineEvent& event) {
            // 0 means that the update is for everybody.
            if (event.onlyForUserId())
                announcement.onlyFor(event.onlyForUserId());
            announcement.addChangedMessages(JsonEventType::TextMessagesUpdated, event.textMessages());
        },
        [&](const TextMessageDeletedEngineEvent& event) {
            announcement.addDeletedMessage(event.textMessage());
        },
        [&](const AttachmentUpdatedEngineEvent& event) {
            const Attachment& attachment = event.attachment();
            // In any other state the file is not announced at its message. The check of the old
            // message below does not depend on the state, so a move is always told there.
            if (attachment.m_attachmentState == AttachmentState::ReadyForDownloadFromServerToClient)
                announcement.addMessageOfAttachment(attachment.m_textMessageId, attachment.m_roomId);
            // A file that has been moved is to disappear where it was.
            if (const qint64 oldId = event.oldAttachment().m_textMessageId;
                oldId != attachment.m_textMessageId)
                announcement.addMessageOfAttachment(oldId);
        },
        [&](const AttachmentDeletedEngineEvent& event) {
            announcement.addMessageOfAttachment(event.textMessageId());
        });
    return announcement.takeEvents();
}
