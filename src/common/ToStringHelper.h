#pragma once

#include <QStringList>

class ToStringHelper
{
public:
    // The pairs of a base class's text come first.
    explicit ToStringHelper(const QString& className, const QString& baseText = QString())
        : m_className(className)
    {
        if (!baseText.isEmpty())
            append(QString(), baseText.section('[', 1).chopped(1));
    }

    void append(const QString& name, const QString& value) { m_pairs.append({name, value}); }

    QString toString() const
    {
        const bool hasNullFlag = m_pairs.size() > 0 && m_pairs[0].first == "m_isNull";
        if (hasNullFlag && m_pairs[0].second == "true")
            return m_className + "[Null]";

        QString body;
        for (const auto& [name, value] : m_pairs.mid(hasNullFlag ? 1 : 0))
            body += (body.isEmpty() ? "" : ", ") + name + (name.isEmpty() ? "" : "=") + value;
        return m_className + "[" + body + "]";
    }

private:
    QString m_className;
    QList<std::pair<QString, QString>> m_pairs;
};
