// Whether a user can be reached: what he has chosen, or what the server makes of his choice and his sessions.
#pragma once

#include "common/EnumValue.h"

class PresenceStatus : public EnumValue<PresenceStatus>
{
public:
    enum Value : qint8 { Undefined, Offline, Available, Away, BusyWorking = 5, Sleeping, BusyMeeting };
    static constexpr const char* unknownNumberText = "Unexpected intValue:";
    static constexpr const char* unnamedValueText = "Unhandled case:";
    // clang-format off
    static constexpr TranslatedEnumRow rows[] = {
        {{Undefined, "Undefined"},
         {"Undefiniert", "Undefined", "No definido", "Indéfini", "Nem meghatározott",
          "Nedefinit", "Не определён", "Tanımsız", "Не визначений", "未定义"}},
        {{Offline, "Offline"},
         {"Offline", "Offline", "Desconectado", "Hors ligne", "Nem elérhető",
          "Offline", "Не в сети", "Çevrimdışı", "Не в мережі", "离线"}},
        {{Available, "Available"},
         {"Verfügbar", "Available", "Disponible", "Disponible", "Elérhető",
          "Disponibil", "Доступен", "Mevcut", "Доступний", "可用"}},
        {{Away, "Away"},
         {"Abwesend", "Away", "Ausente", "Absent", "Távol",
          "Plecat", "Нет на месте", "Uzak", "Не на місці", "离开"}},
        {{BusyWorking, "BusyWorking"},
         {"Beschäftigt", "Busy Working", "Ocupado trabajando", "Occupé au travail", "Elfoglalt, dolgozik",
          "Ocupat cu munca", "Занят работой", "Meşgul Çalışıyor", "Зайнятий роботою", "忙于工作"}},
        {{Sleeping, "Sleeping"},
         {"Schlafend", "Sleeping", "Durmiendo", "Dort", "Alszik",
          "Doarme", "Спит", "Uyuyor", "Спить", "睡觉中"}},
        {{BusyMeeting, "BusyMeeting"},
         {"Im Meeting beschäftigt", "Busy Meeting", "En reunión", "Occupé en réunion", "Elfoglalt, értekezlet",
          "În ședință", "Занят на встрече", "Meşgul toplantı", "Зайнятий на зустрічі", "会议中"}},
    };
    // clang-format on

    constexpr PresenceStatus(Value value = Undefined) : EnumValue(value) {}

    bool isLoggedIn() const { return value() != Undefined && value() != Offline; }
};
