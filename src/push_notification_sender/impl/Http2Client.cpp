#include "push_notification_sender/impl/Http2Client.h"

namespace {

constexpr qsizetype MaxUnderWay = 100;

} // namespace

class Http2Client::Connection : public Http2Connection
{
public:
    using Http2Connection::Http2Connection;

    bool m_hasAnswered = false;
    bool m_takesMany = false; // it has answered lately, and refused nothing since
    bool m_isOver = false;
};

Http2Client::Http2Client(int timeoutMs, int patienceMs) : m_timeoutMs(timeoutMs)
{
    m_patience.setSingleShot(true);
    m_patience.setInterval(patienceMs);
    m_patience.callOnTimeout(this, &Http2Client::onSilence);
}

bool Http2Client::hasRoom() const
{
    return !m_connection || m_connection->underWayCount() == 0
           || (m_connection->m_takesMany
               && m_connection->underWayCount() < std::min(MaxUnderWay, m_connection->maxUnderWay()));
}

void Http2Client::send(const HttpsRequest& request, const HttpsReceiver& receiver)
{
    if (!m_connection) {
        m_connection = new Connection(request.m_head.url(), m_protocol, m_timeoutMs, this);
        connect(m_connection, &Http2Connection::closing, this,
                [this, connection = m_connection] { leave(connection); });
    }
    if (m_connection->underWayCount() == 0)
        m_patience.start();
    m_connection->send(request, [=, this, connection = m_connection](const HttpsAnswer& answer) {
        if (answer.m_status != 0)
            onAnswer(connection, answer.m_status);
        else if (answer.m_isUnprocessed && !answer.m_isOutage)
            connection->m_takesMany = false;
        else
            leave(connection);
        deleteIfUnused(connection);
        receiver(answer);
    });
}

void Http2Client::onAnswer(Connection* connection, int status)
{
    m_patience.start();
    connection->m_hasAnswered = true;
    if (status != 401 && status != 403) // after these the service still does not know who is there
        connection->m_takesMany = true;

    // A connection that has answered late is better than a newer one that has yet to answer.
    if (!connection->m_isOver && !(m_connection && m_connection->m_hasAnswered))
        deleteIfUnused(std::exchange(m_connection, connection));
}

void Http2Client::onSilence()
{
    if (!m_connection)
        return;
    m_connection->m_takesMany = false;
    if (m_connection->underWayCount() > 0)
        replace(m_connection); // until it answers after all
}

void Http2Client::leave(Connection* connection)
{
    if (std::exchange(connection->m_isOver, true))
        return;
    replace(connection);
    deleteIfUnused(connection);
}

void Http2Client::replace(const Connection* connection)
{
    if (m_connection != connection)
        return;
    if (!connection->hasComeAbout()) // perhaps there is a way by IPv6 that leads nowhere
        m_protocol = m_protocol == QAbstractSocket::AnyIPProtocol ? QAbstractSocket::IPv4Protocol
                                                                  : QAbstractSocket::AnyIPProtocol;
    m_connection = nullptr;
    emit roomMade();
}

void Http2Client::deleteIfUnused(Connection* connection)
{
    if (connection && connection != m_connection && connection->underWayCount() == 0)
        connection->deleteLater();
}
