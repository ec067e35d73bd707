// What is asked of a directory, and what it answers.
#pragma once

#include <QHash>
#include <QStringList>

#include <optional>

// Always of the whole subtree, and aliases are followed.
struct LdapSearchConfig
{
    QString m_baseDn;

    // The filter: entries in which this attribute has exactly this value or, without one, any. No character
    // of the value has a special meaning.
    QString m_filterAttribute;
    std::optional<QString> m_filterValue;

    QStringList m_attributeNames; // those to return
    int m_timeLimitSeconds = 0;   // for the directory to keep; 0 for none
    int m_pageSize = 0;           // 0 for all at once
};

// Letters, digits and "-.;", so that it cannot change the meaning of a filter.
bool isLdapAttributeName(const QString& name);

// The attributes of an entry. The case of their names does not matter.
class LdapAttributes
{
public:
    QByteArrayList values(const QString& name) const { return m_valuesByName.value(name.toLower()); }
    QStringList texts(const QString& name) const;

    void append(const QString& name, const QByteArray& value)
    {
        m_valuesByName[name.toLower()].append(value);
    }

private:
    QHash<QString, QByteArrayList> m_valuesByName;
};

struct LdapSearchResultEntry
{
    QString m_dn;
    LdapAttributes m_attributes;
};

struct LdapResult
{
    enum Status {
        Unavailable,      // no connection, or no answer to the bind
        BindFailed,       // the directory has refused name or password
        SearchFailed,     // it could not be sent, or was not answered to its end
        SearchIncomplete, // ended by the directory, as at a limit; the entries are those up to then
        Success,
    };

    Status m_status = Unavailable;
    QString m_reason = {}; // for the log
    QList<LdapSearchResultEntry> m_entries = {};
};
