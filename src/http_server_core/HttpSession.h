// What the server remembers of one browser, found again by the cookie "SessionId". It proves nothing about
// who is asking.
#pragma once

#include <QObject>

class HttpSession : public QObject
{
    Q_OBJECT

public:
    explicit HttpSession(QObject* parent = nullptr);
    ~HttpSession() override;

    // 40 hexadecimal digits.
    static QByteArray generateRandomSessionId();

    const QByteArray& sessionId() const { return m_sessionId; }
    qint64 lastUseUtcMillis() const { return m_lastUseUtcMillis; }
    void touch();

signals:
    void isAboutToBeDestroyed(HttpSession* session);

private:
    const QByteArray m_sessionId;
    qint64 m_lastUseUtcMillis = 0;
};
