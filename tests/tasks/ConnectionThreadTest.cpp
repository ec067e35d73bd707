#include "tasks/ConnectionThread.h"
#include "support/Test.h"
#include "support/Wait.h"

#include <QThread>

#include <atomic>

#include <sys/socket.h>
#include <unistd.h>

using namespace std::chrono_literals;

TEST(ConnectionThread, postsToItsOwnerInOrder)
{
    QList<int> posted;
    ConnectionThread thread;
    ASSERT_TRUE(thread.start([&, owner = QThread::currentThread()](ConnectionThread::Link& link) {
        for (const int number : {1, 2})
            link.post([&, owner, number] { posted.append(QThread::currentThread() == owner ? number : 0); });
    }));
    ASSERT_TRUE(waitUntil([&] { return posted.size() == 2; }));
    EXPECT_EQ(posted, (QList{1, 2}));
}

TEST(ConnectionThread, whenDestroyedEndsEveryWaitOfTheDialogueAndHearsNoMore)
{
    int sockets[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, sockets), 0);
    std::atomic<bool> isAboutToRead = false, hasEnded = false;
    bool hasHeard = false;

    auto thread = std::make_unique<ConnectionThread>();
    ASSERT_TRUE(thread->start([&](ConnectionThread::Link& link) {
        EXPECT_TRUE(link.watchSocket(sockets[0]));
        link.post([&] { hasHeard = true; });
        isAboutToRead = true;
        char byte = 0;
        EXPECT_EQ(read(sockets[0], &byte, 1), 0);
        EXPECT_EQ(write(sockets[0], &byte, 1), -1); // and no SIGPIPE
        EXPECT_FALSE(link.pause(1h));
        EXPECT_FALSE(link.watchSocket(sockets[1]));
        link.post([&] { hasHeard = true; });
        hasEnded = true;
    }));
    while (!isAboutToRead) // without the event loop, so that the first task is still on its way
        QThread::yieldCurrentThread();
    thread.reset();

    ASSERT_TRUE(waitUntil([&] { return hasEnded.load(); }));
    runPendingEvents();
    EXPECT_FALSE(hasHeard);
    close(sockets[0]);
    close(sockets[1]);
}
