// What is asked of a directory, and what it answers.
#pragma once

#include <QMap>
#include <QStringList>

#include <optional>

// Always of the whole subtree, and aliases are followed.
struct LdapSearchConfig
{
    QString m_baseDn;

    // The filter: entries in which this attribute has a value that the directory takes for the same as this
    // one. No character of it has a special meaning. One search is made for each value, or for all entries
    // that have the attribute if there is no list.
    QString m_filterAttribute;
    std::optional<QStringList> m_filterValues;

    QStringList m_attributeNames; // those to return
    int m_timeLimitSeconds = 0;   // for the directory to keep; 0 for none
    int m_pageSize = 0;           // 0 for all at once

    // With so many bytes of values, the entries found are handed over, and the search waits until they are
    // done with. 0 for all at the end.
    qsizetype m_portionSize = 0;
};

// Letters, digits and "-.;", so that it cannot change the meaning of a filter.
bool isLdapAttributeName(const QString& name);

// The attributes of an entry. The case of their names does not matter. Asked for one, a directory may answer
// with another name of it ("street" for "streetAddress") or with variants of it, as for a language
// ("sn;lang-en").
class LdapAttributes
{
public:
    // Of the attribute with just this name, or, if there is none, of all that can stand for it.
    QByteArrayList values(const QString& name) const;
    QStringList texts(const QString& name) const;

    // Of the attribute under all its names: a search for any of these texts finds the entry.
    QStringList textsOfAllVariants(const QString& name) const;

    void append(const QString& name, const QByteArray& value)
    {
        m_valuesByName[name.toLower()].append(value);
        m_size += value.size();
    }

    qsizetype size() const { return m_size; } // of all values, in bytes

private:
    QByteArrayList valuesOfAllVariants(const QString& name) const;

    QMap<QString, QByteArrayList> m_valuesByName;
    qsizetype m_size = 0;
};

struct LdapSearchResultEntry
{
    QString m_dn;
    LdapAttributes m_attributes;
    QString m_foundBy = {}; // the value of the filter
};

struct LdapResult
{
    enum Status {
        Unavailable,      // no connection, or no answer to the bind
        BindFailed,       // the directory has refused name or password
        SearchFailed,     // it could not be sent, or was not answered to its end
        SearchIncomplete, // ended early, as at a limit of the directory; the entries are those up to then
        Success,
    };

    Status m_status = Unavailable;
    QString m_reason = {}; // for the log
    QList<LdapSearchResultEntry> m_entries = {};
};
