// How grave a log record is. A lower value is more severe: a threshold admits the values up to its own.
#pragma once

#include "common/EnumValue.h"

class LogSeverity : public EnumValue<LogSeverity>
{
public:
    enum Value : qint8 { Fatal, Critical, Warning, Info, Debug };
    static constexpr EnumRow rows[] = {
        {Fatal, "Fatal"}, {Critical, "Critical"}, {Warning, "Warning"}, {Info, "Info"}, {Debug, "Debug"}};
    static constexpr Value fallback = Debug;

    LogSeverity(Value value = Fatal) : EnumValue(value) {}
};
