#include "ldap/LdapSearch.h"

#include <QRegularExpression>

bool isLdapAttributeName(const QString& name)
{
    static const QRegularExpression pattern(R"(^[A-Za-z0-9.;-]+\z)");
    return pattern.match(name).hasMatch();
}

QStringList LdapAttributes::texts(const QString& name) const
{
    QStringList result;
    for (const QByteArray& value : values(name))
        result.append(QString::fromUtf8(value));
    return result;
}
