#pragma once

#include "common/Secret.h"

// Who one request has proved to be. It stays with that request: the next one of the same browser may be
// somebody else's.
struct Requester
{
    static constexpr qint64 Nobody = -1;

    qint64 m_userId = Nobody;
    Secret<QByteArray> m_userSessionId; // empty with a token or a password
};
