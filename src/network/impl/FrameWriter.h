// The frames on their way into one socket. The socket encrypts and keeps whatever it is given, so it is given
// only as much as it will soon send: a large frame for a thousand clients then lies in memory once, and no
// client holds up its thread for long.
#pragma once

#include "network/impl/WaitingFrame.h"

#include <QQueue>

class QSslSocket;

class FrameWriter
{
public:
    static constexpr qint64 MaxBacklogSize = 40 * 1024 * 1024;

    // So much of a video may wait when its next picture comes. Whatever is sent later waits behind it: on a
    // line of 4 Mbit/s for some 4 seconds. A lost picture is soon followed by the next one, but without its
    // key frames a video cannot be decoded, so these still get in where others no longer do.
    //
    // The largest picture does not count. A key frame may be larger than all this, and without the pictures
    // right behind it the viewer would only ask for another one.
    static constexpr qint64 MaxVideoBacklogSize = 2 * 1024 * 1024;
    static constexpr qint64 MaxVideoBacklogSizeForKeyFrame = 3 * 1024 * 1024;

    explicit FrameWriter(QSslSocket* socket) : m_socket(socket) {}

    enum class Kind {
        Answer, // to a request of this client
        Event,
        Video,
        VideoKeyFrame,
        Vital, // small, rare, and not to be had again
    };

    static bool isVideo(Kind kind) { return kind == Kind::Video || kind == Kind::VideoKeyFrame; }

    // False if there is no room for a frame of that kind. There always is for vital ones and for small
    // answers, such as the news that a message is stored: a client has few of these waiting, since he is not
    // served on before he reads.
    [[nodiscard]] bool tryAppend(const WaitingFrame& frame, Kind kind);

    // For a small frame that must not be lost.
    void append(const WaitingFrame& frame, Kind kind);

    // Passes the next portion on. To be called again when the socket has written something.
    void flush();

    bool isEmpty() const { return m_outBuffer.isEmpty(); }
    qint64 backlogSize() const { return socketBacklogSize() + m_unwrittenSize; }

    // What the client has asked for and the socket has not yet got.
    qint64 unwrittenAnswerSize() const { return m_unwrittenAnswers.m_totalSize; }

    // Counted from the first frame: what has been appended, and what of it the socket has got.
    qint64 appendedSize() const { return m_appendedSize; }
    qint64 writtenSize() const { return m_appendedSize - m_unwrittenSize; }

private:
    // The frames of one kind that the socket has not yet got whole.
    struct Unwritten
    {
        struct Frame
        {
            qint64 m_end; // by appendedSize()
            qint64 m_size;
        };

        void add(const Frame& frame);
        void removeUpTo(qint64 writtenSize);

        QQueue<Frame> m_frames;
        qint64 m_totalSize = 0;
    };

    bool hasRoomFor(qint64 size, Kind kind) const;
    qint64 videoSizeBesideLargest(qint64 newSize) const;
    qint64 restOf(const Unwritten::Frame& frame) const;
    qint64 socketBacklogSize() const;

    QSslSocket* m_socket;
    QList<WaitingFrame> m_outBuffer;
    qsizetype m_writtenOfFirst = 0;
    qint64 m_appendedSize = 0;
    qint64 m_unwrittenSize = 0;
    Unwritten m_unwrittenAnswers;
    Unwritten m_unwrittenVideo;
    Unwritten::Frame m_largestPicture{0, 0}; // by what is left of it
};
