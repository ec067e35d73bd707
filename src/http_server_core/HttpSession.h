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
    qint64 lastUseMs() const { return m_lastUseMs; } // of a clock that nobody sets
    void touch();

private:
    const QByteArray m_sessionId;
    qint64 m_lastUseMs = 0;
};
