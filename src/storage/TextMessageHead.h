// Of a message, the few numbers that a room's synchronisation and its list of authors are made of.
#pragma once

#include <QtGlobal>

struct TextMessageHead
{
    qint64 m_textMessageId = 0;
    qint64 m_userId = 0;
    qint64 m_roomId = 0;
    qint64 m_lastModifiedUtcMillis = 0;
};
