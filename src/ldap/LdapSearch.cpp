/*
 * Finds the values of an attribute in an entry even if the directory has answered under another
 * name. A name that is there exactly as asked wins; otherwise the values of all variants are
 * joined, a variant being the same attribute, perhaps by an alias from the table, with at least
 * the options asked for.
 */
#include "ldap/LdapSearch.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

using Names = std::initializer_list<QLatin1StringView>;

// As the usual schemas name them. Only the directory itself knows all.
const Names namesOfOneAttribute[] = {
    {"c"_L1, "countryname"_L1},
    {"cn"_L1, "commonname"_L1},
    {"co"_L1, "friendlycountryname"_L1},
    {"dc"_L1, "domaincomponent"_L1},
    {"email"_L1, "emailaddress"_L1, "pkcs9email"_L1},
    {"facsimiletelephonenumber"_L1, "fax"_L1},
    {"givenname"_L1, "gn"_L1},
    {"homephone"_L1, "hometelephonenumber"_L1},
    {"l"_L1, "localityname"_L1},
    {"mail"_L1, "rfc822mailbox"_L1},
    {"mobile"_L1, "mobiletelephonenumber"_L1},
    {"o"_L1, "organizationname"_L1},
    {"ou"_L1, "organizationalunitname"_L1},
    {"pager"_L1, "pagertelephonenumber"_L1},
    {"sn"_L1, "surname"_L1},
    {"st"_L1, "stateorprovincename"_L1},
    {"street"_L1, "streetaddress"_L1},
    {"uid"_L1, "userid"_L1},
};

// Names that are not in the table still match themselves.
bool areNamesOfOneAttribute(const QString& left, const QString& right)
{
    return left == right || std::ranges::any_of(namesOfOneAttribute, [&](const Names& names) {
               return std::ranges::find(names, left) != names.end()
                      && std::ranges::find(names, right) != names.end();
           });
}

// Both in lower case. The variant may have more options than it was asked for, but not fewer.
bool isVariantOf(const QString& asked, const QString& variant)
{
    // Asked for "sn;lang-en", "surname;lang-en;x-a" is a variant, but plain "sn" is not. The
    // search for an option starts at index 1, so that the name of the attribute is not taken for
    // one.
    const QStringList askedParts = asked.split(u';'), parts = variant.split(u';');
    return areNamesOfOneAttribute(askedParts.first(), parts.first())
           && std::all_of(askedParts.begin() + 1, askedParts.end(),
                          [&](const QString& option) { return parts.indexOf(option, 1) > 0; });
}

QStringList textsOf(const QByteArrayList& values)
{
    QStringList result;
    for (const QByteArray& value : values)
        result.append(QString::fromUtf8(value));
    return result;
}

} // namespace

bool isLdapAttributeName(const QString& name)
{
    // The end is \z because $ would also match before a final line break. An empty name does not
    // match.
    static const QRegularExpression pattern(R"(^[A-Za-z0-9.;-]+\z)");
    return pattern.match(name).hasMatch();
}

QByteArrayList LdapAttributes::values(const QString& name) const
{
    // The keys are in lower case since append, so the name must be too. If an entry has both "sn"
    // and "sn;lang-en", asking for "sn" gives the values of the first only.
    const auto found = m_valuesByName.constFind(name.toLower());
    return found != m_valuesByName.cend() ? *found : valuesOfAllVariants(name);
}

QByteArrayList LdapAttributes::valuesOfAllVariants(const QString& name) const
{
    QByteArrayList result;
    for (const auto& [variant, values] : m_valuesByName.asKeyValueRange()) {
        if (isVariantOf(name.toLower(), variant))
            result += values;
    }
    return result;
}

QStringList LdapAttributes::texts(const QString& name) const
{
    return textsOf(values(name));
}

QStringList LdapAttributes::textsOfAllVariants(const QString& name) const
{
    return textsOf(valuesOfAllVariants(name));
}
