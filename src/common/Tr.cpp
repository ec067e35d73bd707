#include "common/Tr.h"

#include <QDebug>

namespace {

Tr::LanguageId currentLanguage = Tr::English;

} // namespace

QString Tr::text() const
{
    const char* const texts[] = {de, en, es, fr, hu, ro, ru, tr, uk, zh};
    const bool isTranslated = size_t(currentLanguage) < std::size(texts) && *texts[currentLanguage];
    return QString::fromUtf8(isTranslated ? texts[currentLanguage] : en);
}

Tr::LanguageId Tr::displayLanguage()
{
    return currentLanguage;
}

void Tr::setDisplayLanguage(LanguageId language)
{
    currentLanguage = language;
}

const QMap<Tr::LanguageId, std::pair<QString, QString>>& Tr::langMap()
{
    static const QMap<LanguageId, std::pair<QString, QString>> languages = {
        {German, {"de", "Deutsch - German"}},          {English, {"en", "English"}},
        {Spanish, {"es", "Español - Spanish"}},        {French, {"fr", "Français - French"}},
        {Hungarian, {"hu", "Magyar - Hungarian"}},     {Romanian, {"ro", "Română - Romanian"}},
        {Russian, {"ru", "Русский - Russian"}},        {Turkish, {"tr", "Türkçe - Turkish"}},
        {Ukrainian, {"uk", "Українська - Ukrainian"}}, {Chinese, {"zh", "汉语 - Chinese"}},
    };
    return languages;
}

QList<Tr::LanguageId> Tr::allLanguageIds()
{
    return langMap().keys();
}

QString Tr::toLanguageName(LanguageId language)
{
    return langMap().value(language).second;
}

QString Tr::toLanguageCode(LanguageId language)
{
    if (langMap().contains(language))
        return langMap().value(language).first;
    qCritical() << "Language code not found by languageId:" << QString::number(language);
    return "en";
}

Tr::LanguageId Tr::toLanguageId(const QString& code)
{
    for (const LanguageId language : allLanguageIds()) {
        if (toLanguageCode(language) == code)
            return language;
    }
    qCritical() << "LanguageId not found by languageCode:" << code;
    return English;
}
