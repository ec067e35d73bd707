// A private room is the conversation of two users; a public one has a name, moderators and any members.
#pragma once

#include "common/EnumValue.h"

class RoomType : public EnumValue<RoomType>
{
public:
    enum Value : qint8 { Private, Public };
    static constexpr EnumRow rows[] = {{Private, "Private"}, {Public, "Public"}};

    constexpr RoomType(Value value = Private) : EnumValue(value) {}
};
