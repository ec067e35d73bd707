// One event for browsers, with what it showed when it happened. Its text is made when the first of them can
// take it, and shared by all; for most of those who are behind, a newer event has taken its place by then.
#pragma once

#include "common/EnumValue.h"
#include "model/attachments/AttachmentSet.h"
#include "model/messages/TextMessage.h"

#include <QJsonObject>

#include <functional>
#include <memory>

class JsonEventType : public EnumValue<JsonEventType>
{
public:
    enum Value : qint8 {
        TextMessagesCreated,
        TextMessagesUpdated,
        TextMessageDeleted,
        RoomCreated,
        RoomUpdated,
        RoomDeleted
    };
    static constexpr EnumRow rows[] = {{TextMessagesCreated, "TextMessagesCreated"},
                                       {TextMessagesUpdated, "TextMessagesUpdated"},
                                       {TextMessageDeleted, "TextMessageDeleted"},
                                       {RoomCreated, "RoomCreated"},
                                       {RoomUpdated, "RoomUpdated"},
                                       {RoomDeleted, "RoomDeleted"}};
    static constexpr const char* unnamedValueText = "Unexpected JsonEventType value: ";

    JsonEventType(Value value) : EnumValue(value) {}
};

// The one message or room whose state an event shows. The id is 0 if there is none, or several.
struct JsonEventSubject
{
    enum Kind { Message, Room };

    Kind m_kind = Message;
    qint64 m_id = 0;

    bool operator==(const JsonEventSubject&) const = default;
    friend size_t qHash(const JsonEventSubject& subject, size_t seed)
    {
        return qHashMulti(seed, int(subject.m_kind), subject.m_id);
    }
};

class JsonEvent;
using SharedJsonEvent = std::shared_ptr<JsonEvent>;

class JsonEvent : public std::enable_shared_from_this<JsonEvent>
{
public:
    struct ShownMessage
    {
        TextMessage m_message;
        AttachmentSet m_attachments;
        int m_commentCount = 0;
    };

    JsonEvent(JsonEventType type, QList<ShownMessage> messages);
    JsonEvent(JsonEventType type, QJsonObject data, JsonEventSubject subject = {});

    const JsonEventSubject& subject() const { return m_subject; }
    bool isUpdate() const;
    bool showsSeveral() const { return m_messages.size() > 1; }

    // Roughly that of its text, which may not be made yet.
    qint64 size() const { return m_size; }

    // The same for each of its messages alone.
    const QList<SharedJsonEvent>& parts();

    // What the receiver of this update is told in its place if he does not know the message or room yet.
    SharedJsonEvent inPlaceOf(const JsonEvent& older);

    // A short text is there when this returns. A long one is made on another thread, and `whenMade` called.
    void makeText(std::function<void()> whenMade);
    bool hasText() const { return !m_text.isNull(); }
    const QByteArray& text() const { return m_text; }

private:
    const JsonEventType m_type;
    const QList<ShownMessage> m_messages;
    const QJsonObject m_data; // if it shows no messages
    const JsonEventSubject m_subject;
    const qint64 m_size;

    QList<SharedJsonEvent> m_parts;
    SharedJsonEvent m_asCreated;
    QByteArray m_text;
    std::vector<std::function<void()>> m_whenMade;
};
