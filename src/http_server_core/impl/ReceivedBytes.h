// What a connection has received and its readers have not yet taken, in whatever pieces it came.
#pragma once

#include <QByteArray>

namespace http_server_core_impl {

// How far a reader has come with the bytes at hand. Nothing follows a failure.
enum class Progress {
    Incomplete,
    Paused, // he could go on, but has done so much that others should have their turn first
    Complete,
    Failed,
};

class ReceivedBytes
{
public:
    // Ends the life of all views given out before.
    void append(const QByteArray& bytes);

    QByteArrayView view() const { return QByteArrayView(m_bytes).sliced(m_taken); }
    bool isEmpty() const { return m_taken == m_bytes.size(); }
    QByteArrayView take(qsizetype size);

    // Up to and with the next LF. Fails as soon as the line is known to be longer than maxSize.
    Progress takeLine(qsizetype maxSize, QByteArrayView* line);

    // Frees what has been taken, if that is all. Ends the life of the views too.
    void releaseIfEmpty();

private:
    QByteArray m_bytes;
    qsizetype m_taken = 0;
};

} // namespace http_server_core_impl
