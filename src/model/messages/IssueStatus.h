// How far an issue has come.
#pragma once

#include "common/EnumValue.h"

class IssueStatus : public EnumValue<IssueStatus>
{
public:
    enum Value : qint8 { Backlog = 1, ToDo, InProgress, ToVerify, Done, Declined = 7 };

    // clang-format off
    static constexpr TranslatedEnumRow rows[] = {
        {{Backlog, "Backlog"},
         {.de = "Aufgabenliste", .en = "Backlog", .hu = "Várakozás",
          .ru = "Бэклог", .tr = "İş listesi", .uk = "Беклог"}},
        {{ToDo, "ToDo"},
         {.de = "Zu erledigen", .en = "To Do", .hu = "Tennivaló",
          .ru = "Сделать", .tr = "Yapılacak", .uk = "Зробити"}},
        {{InProgress, "InProgress"},
         {.de = "In Bearbeitung", .en = "In Progress", .hu = "Folyamatban",
          .ru = "В работе", .tr = "Devam ediyor", .uk = "Опрацьовується"}},
        {{ToVerify, "ToVerify"},
         {.de = "Zu überprüfen", .en = "To Verify", .hu = "Ellenőrzésre vár",
          .ru = "На проверку", .tr = "Doğrulamak", .uk = "Перевірити"}},
        {{Done, "Done"},
         {.de = "Fertig", .en = "Done", .hu = "Kész",
          .ru = "Готово", .tr = "Tamamlandı", .uk = "Зроблено"}},
        {{Declined, "Declined"},
         {.de = "Abgelehnt", .en = "Declined", .hu = "Elutasítva",
          .ru = "Отклонено", .tr = "Reddedildi", .uk = "Відхилено"}},
    };
    // clang-format on

    constexpr IssueStatus(Value value = Backlog) : EnumValue(value) {}
};
