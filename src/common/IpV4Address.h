// An IPv4 address as one number, the first of its dotted parts in the most significant byte.
#pragma once

#include <QString>

class IpV4Address
{
public:
    IpV4Address() = default;
    explicit IpV4Address(quint32 value) : m_isNull(false), m_value(value) {}

    // Null for anything but four numbers from 0 to 255.
    static IpV4Address fromDotSeparatedString(const QString& text);
    static QString toDotSeparatedString(quint32 value);

    bool isNull() const { return m_isNull; }
    quint32 value() const { return m_value; }

    // Always eight digits.
    QString toHexString() const;

private:
    bool m_isNull = true;
    quint32 m_value = 0;
};
