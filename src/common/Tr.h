// A text that a person may read, in up to ten languages. It costs nothing until it is read:
//
//     constexpr Tr Busy{.de = "Beschäftigt", .en = "Busy"};
//     return Busy.text();
#pragma once

#include <QList>
#include <QMap>
#include <QString>

struct Tr
{
    enum LanguageId : int {
        German,
        English,
        Spanish,
        French,
        Hungarian,
        Romanian,
        Russian,
        Turkish,
        Ukrainian,
        Chinese,
    };

    const char* de = "";
    const char* en = "";
    const char* es = "";
    const char* fr = "";
    const char* hu = "";
    const char* ro = "";
    const char* ru = "";
    const char* tr = "";
    const char* uk = "";
    const char* zh = "";

    // In the display language, or in English where that has none.
    QString text() const;

    // English unless it is set, which is safe only before other threads read texts.
    static LanguageId displayLanguage();
    static void setDisplayLanguage(LanguageId language);

    // The code and the name of each language.
    static const QMap<LanguageId, std::pair<QString, QString>>& langMap();
    static QList<LanguageId> allLanguageIds();
    static QString toLanguageName(LanguageId language);

    // What is unknown is logged and taken for English.
    static QString toLanguageCode(LanguageId language);
    static LanguageId toLanguageId(const QString& code);
};
