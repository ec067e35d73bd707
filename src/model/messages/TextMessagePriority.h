// How urgent a message is. A smaller number is a higher priority.
#pragma once

#include "common/EnumValue.h"

class TextMessagePriority : public EnumValue<TextMessagePriority>
{
public:
    enum Value : qint8 { Blocker, Critical, High, Normal, Low, Trivial };

    // clang-format off
    static constexpr TranslatedEnumRow rows[] = {
        {{Blocker, "Blocker"},
         {.de = "Blocker", .en = "Blocker", .hu = "Blokkoló",
          .ru = "Блокировщик", .tr = "Engelleyici", .uk = "Блокатор"}},
        {{Critical, "Critical"},
         {.en = "Critical", .hu = "Kritikus",
          .ru = "Критический", .tr = "Kritik", .uk = "Критичний"}},
        {{High, "High"},
         {.de = "Hoch", .en = "High", .hu = "Magas",
          .ru = "Высокий", .tr = "Yüksek", .uk = "Високий"}},
        {{Normal, "Normal"},
         {.de = "Normal", .en = "Normal", .hu = "Normál",
          .ru = "Обычный", .tr = "Normal", .uk = "Звичайний"}},
        {{Low, "Low"},
         {.de = "Niedrig", .en = "Low", .hu = "Alacsony",
          .ru = "Низкий", .tr = "Düşük", .uk = "Низький"}},
        {{Trivial, "Trivial"},
         {.de = "Trivial", .en = "Trivial", .hu = "Triviális",
          .ru = "Тривиальный", .tr = "Aşırı önemsiz", .uk = "Незначний"}},
    };
    // clang-format on

    constexpr TextMessagePriority(Value value = Normal) : EnumValue(value) {}

    bool isEqualOrHigherThan(TextMessagePriority other) const { return value() <= other.value(); }

    QString toString() const { return "QString TextMessagePriority[m_value=" + name() + "]"; }
};
