// Whatever a client sends as the properties of a message, what we make of it survives being stored.
#include "model/messages/TextMessageProperties.h"

#include "Fuzz.h"

void fuzz(const QByteArray& bytes)
{
    const auto properties = TextMessageProperties::fromByteArray(bytes);
    properties.toString();
    require(TextMessageProperties::extractTextMessageReadTimestamps(bytes)
            == properties.m_textMessageReadTimestamps);

    const QByteArray stored = properties.toByteArray();
    require(stored.size() == properties.serializedSize());
    require(TextMessageProperties::fromByteArray(stored) == properties);
}
