// The names that an entry of the directory has for its owner, in lower case. The first is his name here. He
// can log in under the others too, but they say nothing of who he is: one may be the address of a
// predecessor, whose mail he gets.
#pragma once

#include "ldap/LdapSearch.h"

class EntryNames
{
public:
    EntryNames(const LdapAttributes& attributes, const QString& attributeName);

    const QStringList& all() const { return m_names; }
    QString first() const { return m_names.value(0); }

    // The one that the directory takes for the same as this name, by which it has found the entry. Its rules
    // are its own, so it is empty if that is not certain.
    QString foundBy(const QString& name) const;

private:
    QStringList m_names;
};
