#include "http_server_core/HttpSession.h"

#include "common/RandomUtil.h"

#include <QDeadlineTimer>

HttpSession::HttpSession() : m_sessionId(generateRandomSessionId())
{
    touch();
}

QByteArray HttpSession::generateRandomSessionId()
{
    return RandomUtil::randomByteArray(20).toHex();
}

void HttpSession::touch()
{
    m_lastUseMs = QDeadlineTimer::current().deadline();
}
