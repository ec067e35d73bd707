// What a browser is told over its WebSocket: one text message for each event.
#pragma once

#include "common/EnumValue.h"

#include <QJsonDocument>
#include <QJsonObject>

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

struct JsonEvent
{
    JsonEventType m_type;
    QJsonObject m_data;

    QString stringify() const
    {
        return QString::fromUtf8(
            QJsonDocument(QJsonObject{{"type", m_type.name()}, {"data", m_data}}).toJson());
    }
};
