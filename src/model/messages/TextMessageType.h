// Besides ordinary messages, a room holds issues and the agendas of meetings.
#pragma once

#include "common/EnumValue.h"

class TextMessageType : public EnumValue<TextMessageType, qint16>
{
public:
    enum Value : qint16 { Regular = 0x0000, Issue = 0x0100, Meeting = 0x0200 };

    // clang-format off
    static constexpr TranslatedEnumRow rows[] = {
        {{Regular, "Regular"},
         {.de = "Normale Nachricht", .en = "Regular Message", .es = "Mensaje normal",
          .fr = "Message normal", .hu = "Normál üzenet", .ro = "Mesaj obișnuit",
          .ru = "Обычное сообщение", .tr = "Normal Mesaj",
          .uk = "Звичайне повідомлення", .zh = "普通消息"}},
        {{Issue, "Issue"},
         {.de = "Aufgabe", .en = "Issue", .es = "Incidencia",
          .fr = "Problème", .hu = "Feladat", .ro = "Problema",
          .ru = "Задача", .tr = "Görev",
          .uk = "Завдання", .zh = "问题"}},
        {{Meeting, "Meeting"},
         {.de = "Besprechungsagenda", .en = "Meeting Agenda", .es = "Agenda de la reunión",
          .fr = "Ordre du jour", .hu = "Ülés napirendje", .ro = "Agenda ședinței",
          .ru = "Повестка совещания", .tr = "Toplantı Gündemi",
          .uk = "Порядок денний наради", .zh = "会议议程"}},
    };
    // clang-format on

    constexpr TextMessageType(Value value = Regular) : EnumValue(value) {}
};
