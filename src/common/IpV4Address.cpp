#include "common/IpV4Address.h"

#include "common/Scalars.h"

#include <QStringList>

IpV4Address IpV4Address::fromDotSeparatedString(const QString& text)
{
    if (text.count(u'.') != 3)
        return {};

    quint32 value = 0;
    for (const QString& part : text.trimmed().split(u'.')) {
        quint8 byte = 0;
        if (!Scalars::fromString(part, &byte))
            return {};
        value = value << 8 | byte;
    }
    return IpV4Address(value);
}

QString IpV4Address::toDotSeparatedString(quint32 value)
{
    return QString::asprintf("%u.%u.%u.%u", value >> 24, value >> 16 & 0xff, value >> 8 & 0xff, value & 0xff);
}

QString IpV4Address::toHexString() const
{
    return QString::asprintf("%08x", m_value);
}
