// The kinds of stored entities. The database keeps a counter of ids under each number.
#pragma once

#include "common/EnumValue.h"

class EntityType : public EnumValue<EntityType>
{
public:
    enum Value : qint8 { Unknown, User, Room, TextMessage, Attachment = 5, LocalDataItem };
    static constexpr EnumRow rows[] = {
        {Unknown, "Unknown"},
        {User, "User"},
        {Room, "Room"},
        {TextMessage, "TextMessage"},
        {Attachment, "Attachment"},
        {LocalDataItem, "LocalDataItem"},
    };

    constexpr EntityType(Value value = Unknown) : EnumValue(value) {}
};
