// What clients can make an HTTP server hold, and for how long. Anybody may be sending: whoever oversteps one
// of these loses his connection.
#pragma once

#include <QtGlobal>

struct HttpLimits
{
    // The request line, a header line and a whole block of headers, each with its line ends.
    static constexpr qsizetype MaxHeadSize = 32'768;

    // One body that is no form.
    qint64 m_maxBodySize = 200 << 20;

    // The parts of a form. What each brings as its data is limited by the disk only.
    int m_maxPartCount = 1'000;

    // The memory for the headers of parts, and a quarter of it for all other bodies and long answers. Those
    // cost nobody his connection: what finds no room goes to the disk.
    qint64 m_maxSizeInMemory = 128 << 20;

    // Without a byte moving in the middle of a request, and between two requests.
    int m_stallTimeoutMs = 60'000;
    int m_idleTimeoutMs = 300'000;

    // The same in the middle of an answer. A paused download or a player whose buffer is full takes nothing
    // for long, and next to no memory is held for it.
    int m_unreadAnswerTimeoutMs = 3'600'000;

    // Beyond this nobody is cut off: the session unused for longest goes.
    int m_maxSessionCount = 10'000;
};
