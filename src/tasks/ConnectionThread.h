// A thread for one dialogue with a peer, for libraries whose calls block. Destroying this object cuts the
// connection, which ends whatever call the thread is in, and does not wait for it.
//
//     m_thread.start([this, address](ConnectionThread::Link& link) {
//         const Answer answer = askPeer(address, link);       // which calls link.watchSocket
//         link.post([this, answer] { emit finished(answer); });
//     });
#pragma once

#include <QList>
#include <QObject>

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>

class ConnectionThread
{
public:
    // What the dialogue has of its owner, who may go at any moment.
    class Link
    {
    public:
        // To be called for each socket before it connects. On false the dialogue must not use it.
        [[nodiscard]] bool watchSocket(int socket);

        // A watched socket stays open until this is called or the dialogue ends.
        void releaseSockets();

        // False, and at once, if the owner has gone.
        [[nodiscard]] bool pause(std::chrono::milliseconds duration);

        // Runs the task on the owner's thread, unless he has gone by then. It may be destroyed on either
        // thread, so it captures nothing but values.
        void post(std::function<void()> task);

    private:
        friend class ConnectionThread;

        void cut();

        std::mutex m_mutex;
        std::condition_variable m_wasCut;
        QObject* m_receiver = nullptr; // nullptr once cut
        QList<int> m_sockets; // duplicates: the library may close its own, whose numbers are then used again
    };

    ConnectionThread();
    ~ConnectionThread();

    // Once. Outside of what it posts, the dialogue may touch only the values that it has captured. False if
    // the system has no thread to give.
    [[nodiscard]] bool start(std::function<void(Link&)> dialogue);

private:
    QObject m_receiver;
    const std::shared_ptr<Link> m_link;
};
