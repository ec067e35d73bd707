// What the server remembers of one browser, found again by the cookie "SessionId". It proves nothing about
// who is asking.
#pragma once

#include <QByteArray>

class HttpSession
{
public:
    HttpSession();
    virtual ~HttpSession() = default;

    // 40 hexadecimal digits.
    static QByteArray generateRandomSessionId();

    const QByteArray& sessionId() const { return m_sessionId; }
    qint64 lastUseUtcMillis() const { return m_lastUseUtcMillis; }
    void touch();

private:
    const QByteArray m_sessionId;
    qint64 m_lastUseUtcMillis = 0;
};
