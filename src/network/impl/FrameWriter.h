// The frames on their way into one socket. The socket encrypts and keeps whatever it is given, so it is given
// only as much as it will soon send: a large frame for a thousand clients then lies in memory once, and no
// client holds up its thread for long.
#pragma once

#include <QByteArrayList>
#include <QQueue>

class QSslSocket;

class FrameWriter
{
public:
    static constexpr qint64 MaxBacklogSize = 40 * 1024 * 1024;

    // A lost picture is soon followed by the next one, but nobody repeats a chat message: the rest is kept
    // for what else a client must hear that has fallen behind a video.
    static constexpr qint64 MaxBacklogSizeForVideo = MaxBacklogSize - 8 * 1024 * 1024;

    explicit FrameWriter(QSslSocket* socket) : m_socket(socket) {}

    enum class Kind {
        Answer, // to a request of this client
        Event,
        Video,
    };

    // Logs and drops a frame that no client would accept, or that a client which does not read has no room
    // for.
    void append(const QByteArray& frame, Kind kind);

    // Passes the next portion on and gives its size. To be called again when the socket has written
    // something.
    qint64 flush();

    bool isEmpty() const { return m_outBuffer.isEmpty(); }
    qint64 backlogSize() const { return socketBacklogSize() + m_unwrittenSize; }

    // What the client has asked for and the socket has not yet got.
    qint64 unwrittenAnswerSize() const { return m_unwrittenAnswerSize; }

private:
    struct Answer
    {
        qint64 m_end; // in the stream of all frames so far
        qint64 m_size;
    };

    qint64 socketBacklogSize() const;

    QSslSocket* m_socket;
    QByteArrayList m_outBuffer;
    qsizetype m_writtenOfFirst = 0;
    qint64 m_totalSize = 0;
    qint64 m_unwrittenSize = 0;
    QQueue<Answer> m_unwrittenAnswers;
    qint64 m_unwrittenAnswerSize = 0;
};
