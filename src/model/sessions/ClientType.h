// The platform of the client program that opened a session.
#pragma once

#include "common/EnumValue.h"

class ClientType : public EnumValue<ClientType>
{
public:
    enum Value : qint8 { Unknown, Windows, MacOS, LinuxDesktop, Android, iOS, Web };
    static constexpr const char* unknownNumberText = "Unexpected intValue:";
    static constexpr EnumRow rows[] = {
        {Unknown, "Unknown"}, {Windows, "Windows"}, {MacOS, "MacOS"}, {LinuxDesktop, "LinuxDesktop"},
        {Android, "Android"}, {iOS, "iOS"},         {Web, "Web"},
    };

    constexpr ClientType(Value value = Unknown) : EnumValue(value) {}

    // The platform that this program runs on.
    static ClientType currentType() { return LinuxDesktop; }

    bool isMobile() const { return value() == Android || value() == iOS; }
};
