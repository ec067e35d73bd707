// What kind of work an issue is.
#pragma once

#include "common/EnumValue.h"

class IssueType : public EnumValue<IssueType>
{
public:
    enum Value : qint8 { Task = 1, Subtask, Bug, Epic, Story, FeatureRequest, MergeRequest };

    // clang-format off
    static constexpr TranslatedEnumRow rows[] = {
        {{Task, "Task"},
         {.de = "Aufgabe", .en = "Task", .hu = "Feladat",
          .ru = "Задача", .tr = "Görev", .uk = "Задача"}},
        {{Subtask, "Subtask"},
         {.de = "Teilaufgabe", .en = "Subtask", .hu = "Alfeladat",
          .ru = "Подзадача", .tr = "Alt görev", .uk = "Підзадача"}},
        {{Bug, "Bug"},
         {.de = "Fehler", .en = "Bug", .hu = "Hiba",
          .ru = "Ошибка", .tr = "Hata", .uk = "Помилка"}},
        {{Epic, "Epic"},
         {.de = "Epic", .en = "Epic", .hu = "Epikus",
          .ru = "Эпик", .tr = "Epik", .uk = "Епік"}},
        {{Story, "Story"},
         {.de = "Geschichte", .en = "Story", .hu = "Történet",
          .ru = "История", .tr = "Hikaye", .uk = "Історія"}},
        {{FeatureRequest, "FeatureRequest"},
         {.de = "Funktionsanfrage", .en = "Feature Request", .hu = "Funkciókérés",
          .ru = "Запрос на улучшение", .tr = "Özellik talebi", .uk = "Запит на вдосконалення"}},
        {{MergeRequest, "MergeRequest"},
         {.de = "Merge-Anfrage", .en = "Merge Request", .hu = "Összevonási kérelem",
          .ru = "Запрос на слияние", .tr = "Birleştirme talebi", .uk = "Запит на об'єднання"}},
    };
    // clang-format on

    constexpr IssueType(Value value = Task) : EnumValue(value) {}
};
