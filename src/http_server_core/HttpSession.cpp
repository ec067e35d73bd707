#include "http_server_core/HttpSession.h"

#include "common/RandomUtil.h"

#include <QDateTime>

HttpSession::HttpSession(QObject* parent) : QObject(parent), m_sessionId(generateRandomSessionId())
{
    touch();
}

HttpSession::~HttpSession()
{
    emit isAboutToBeDestroyed(this);
}

QByteArray HttpSession::generateRandomSessionId()
{
    return RandomUtil::randomByteArray(20).toHex();
}

void HttpSession::touch()
{
    m_lastUseUtcMillis = QDateTime::currentMSecsSinceEpoch();
}
