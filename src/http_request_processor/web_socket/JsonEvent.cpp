/*
 * Turns what an event shows into JSON text, on demand and once for all receivers. Size and subject
 * are worked out at construction, so that events can be weighed and replaced before they have a
 * text. The parts with one message each, and the creation that stands in for an update, are made
 * when first needed and kept, so that their texts are shared as well. Long texts are made on the
 * pool, and callers leave a callback.
 */
#include "http_request_processor/web_socket/JsonEvent.h"

#include "http_request_processor/json/JsonConverter.h"
#include "tasks/RunOnPool.h"

#include <QCoreApplication>
#include <QJsonDocument>

namespace {

// A longer text would take more than a millisecond or two.
constexpr qint64 MaxQuickSize = 256 << 10;

qint64 sizeOf(const QList<JsonEvent::ShownMessage>& messages)
{
    // A message of 100 characters with 2 attachments and 3 read timestamps counts as 600 + 100 +
    // 1000 + 360 = 2060.
    constexpr qint64 BareMessageSize = 600, AttachmentSize = 500, ReadTimestampSize = 120;
    qint64 size = 0;
    for (const auto& [message, attachments, commentCount] : messages)
        size += BareMessageSize + message.m_text.size() + attachments.size() * AttachmentSize
                + qint64(message.m_properties.m_textMessageReadTimestamps.size()) * ReadTimestampSize;
    return size;
}

// Only the name of a room can be long.
qint64 sizeOf(const QJsonObject& data)
{
    return 500 + data["room"]["displayName"].toString().size();
}

JsonEventSubject subjectOf(const QList<JsonEvent::ShownMessage>& messages)
{
    if (messages.size() != 1)
        return {};
    return {JsonEventSubject::Message, messages.first().m_message.m_textMessageId};
}

QByteArray stringify(JsonEventType type, const QList<JsonEvent::ShownMessage>& messages, QJsonObject data)
{
    if (!messages.isEmpty()) {
        QJsonArray array;
        for (const auto& [message, attachments, commentCount] : messages)
            array.append(JsonConverter::toJson(message, attachments, commentCount));
        data.insert("messages", array);
    }
    return QJsonDocument(QJsonObject{{"type", type.name()}, {"data", data}}).toJson();
}

} // namespace

// The later initialisers read m_messages, as the parameter has been moved from by then. So
// m_messages must stay declared before m_subject and m_size.
JsonEvent::JsonEvent(JsonEventType type, QList<ShownMessage> messages)
    : m_type(type),
      m_messages(std::move(messages)),
      m_subject(subjectOf(m_messages)),
      m_size(sizeOf(m_messages))
{
}

JsonEvent::JsonEvent(JsonEventType type, QJsonObject data, JsonEventSubject subject)
    : m_type(type),
      m_data(std::move(data)),
      m_subject(subject),
      m_size(sizeOf(m_data))
{
}

bool JsonEvent::isUpdate() const
{
    return m_type == JsonEventType::TextMessagesUpdated || m_type == JsonEventType::RoomUpdated;
}

const QList<SharedJsonEvent>& JsonEvent::parts()
{
    if (m_parts.isEmpty()) {
        for (const ShownMessage& message : m_messages)
            m_parts.append(std::make_shared<JsonEvent>(m_type, QList<ShownMessage>{message}));
    }
    return m_parts;
}

SharedJsonEvent JsonEvent::inPlaceOf(const JsonEvent& older)
{
    if (older.isUpdate())
        return shared_from_this();
    // The older event is a creation that the receiver has not got yet, so the new content goes out
    // under the old type. One copy serves all receivers, because a subject has just one type of
    // creation.
    if (!m_asCreated) {
        m_asCreated = m_messages.isEmpty() ? std::make_shared<JsonEvent>(older.m_type, m_data, m_subject)
                                           : std::make_shared<JsonEvent>(older.m_type, m_messages);
    }
    return m_asCreated;
}

void JsonEvent::makeText(std::function<void()> whenMade)
{
    if (hasText())
        return;
    if (m_size <= MaxQuickSize) {
        m_text = stringify(m_type, m_messages, m_data);
        return;
    }
    // Only the first caller starts the work. Those who come while it runs just leave their
    // callback.
    m_whenMade.push_back(std::move(whenMade));
    if (m_whenMade.size() > 1)
        return;
    // The work gets copies of what it reads, and `self` keeps the event alive until the text has
    // arrived, even if all receivers have dropped it.
    runOnPool(
        QCoreApplication::instance(),
        [type = m_type, messages = m_messages] { return stringify(type, messages, {}); },
        [self = shared_from_this()](const std::optional<QByteArray>& text) {
            self->m_text = text.value_or("{}"); // which is no event, but valid JSON
            for (const auto& whenMade : std::exchange(self->m_whenMade, {}))
                whenMade();
        });
}
