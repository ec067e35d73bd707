// What large requests may make the server hold together. Who finds no room waits, and lets smaller ones pass
// for a while. For use from all threads.
//
//     memory.askForRoom(size, [](const RequestMemory::Room& room) { ... });
#pragma once

#include <QtGlobal>

#include <functional>
#include <map>
#include <memory>
#include <mutex>

class RequestMemory
{
public:
    // Given back when its last copy is destroyed, which may be after the memory.
    using Room = std::shared_ptr<void>;

    // Called at once, or by the thread that gives back the room of others. It may only hand the room on.
    using OnRoom = std::function<void(const Room&)>;

    explicit RequestMemory(qint64 limit) : m_line(std::make_shared<Line>(limit)) {}

    // No request counts for more than two thirds of the limit. So one of any size finds room, and then leaves
    // some to others.
    void askForRoom(qint64 size, OnRoom onRoom);

    void setLimit(qint64 byteCount);

    // From now on nobody is called.
    void close();

private:
    struct Line : std::enable_shared_from_this<Line>
    {
        explicit Line(qint64 limit) : m_limit(limit) {}
        void serve();

        std::recursive_mutex m_mutex; // a room can have been given back when the callback returns
        qint64 m_limit;
        qint64 m_usedSize = 0;
        struct Waiting
        {
            qint64 m_size;
            OnRoom m_onRoom;
        };
        std::multimap<qint64, Waiting> m_waiting; // by the time of asking, and later the larger they are
        bool m_isClosed = false;
    };

    const std::shared_ptr<Line> m_line;
};
