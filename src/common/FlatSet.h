#pragma once

#include <QList>

#include <algorithm>

template<class T>
class FlatSet
{
public:
    FlatSet() = default;
    FlatSet(const QList<T>& values) : m_values(values)
    {
        std::sort(m_values.begin(), m_values.end());
        m_values.erase(std::unique(m_values.begin(), m_values.end()), m_values.end());
    }
    FlatSet(std::initializer_list<T> values) : FlatSet(QList<T>(values)) {}

    qsizetype size() const { return m_values.size(); }
    const QList<T>& toList() const { return m_values; }
    auto begin() const { return m_values.begin(); }
    auto end() const { return m_values.end(); }
    bool operator==(const FlatSet&) const = default;

private:
    QList<T> m_values;
};
