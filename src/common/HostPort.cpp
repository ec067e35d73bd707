#include "common/HostPort.h"

#include "common/Scalars.h"

HostPort HostPort::fromHostPortString(const QString& text)
{
    const qsizetype colon = text.lastIndexOf(u':');
    if (colon < 0)
        return {};

    const QString host = text.first(colon).trimmed();
    quint16 port = 0;
    if (host.isEmpty() || !Scalars::fromString(text.sliced(colon + 1).trimmed(), &port))
        return {};
    return {host, port};
}

QString HostPort::toHostPortString() const
{
    return m_host + u':' + QString::number(m_port);
}

bool HostPort::isValid() const
{
    return !m_isNull && !m_host.trimmed().isEmpty() && m_port != 0;
}
