#include "directory_sync/EntryNames.h"

namespace {

// About what directories disregard: case, width, accents, and needless blanks.
QString withoutSpelling(const QString& name)
{
    QString result = name.normalized(QString::NormalizationForm_KD).toCaseFolded().simplified();
    result.removeIf([](QChar character) { return character.isMark(); });
    return result;
}

} // namespace

EntryNames::EntryNames(const LdapAttributes& attributes, const QString& attributeName)
    : m_names(attributes.textsOfAllVariants(attributeName))
{
    for (QString& name : m_names)
        name = name.toLower();
    m_names.removeDuplicates();
}

QString EntryNames::foundBy(const QString& name) const
{
    if (m_names.size() == 1)
        return first();
    QStringList same = m_names;
    same.removeIf([&](const QString& other) { return withoutSpelling(other) != withoutSpelling(name); });
    return same.size() == 1 ? same.first() : QString();
}
