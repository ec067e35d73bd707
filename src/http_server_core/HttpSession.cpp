#include "http_server_core/HttpSession.h"

#include "common/RandomUtil.h"

#include <QDateTime>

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
    m_lastUseUtcMillis = QDateTime::currentMSecsSinceEpoch();
}
