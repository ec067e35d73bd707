// An endpoint as a person writes it: a host name or address, taken as it is, and a port.
#pragma once

#include "common/Record.h"

struct HostPort : Record<HostPort>
{
    bool m_isNull = true;
    QString m_host;
    quint16 m_port = 0;

    HostPort() = default;
    HostPort(const QString& host, quint16 port) : m_isNull(false), m_host(host), m_port(port) {}

    // Splits "HOST:PORT" at the last colon; an IPv6 address keeps its brackets. Null if either is missing.
    static HostPort fromHostPortString(const QString& text);
    QString toHostPortString() const;

    // Whether it has a host and a port other than 0.
    bool isValid() const;

    FIELDS(m_host, m_port)
};
