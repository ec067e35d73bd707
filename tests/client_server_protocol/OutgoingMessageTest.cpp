#include "client_server_protocol/OutgoingMessage.h"
#include "client_server_protocol/messages/Connection.h"
#include "serialization/DataFrame.h"
#include "support/Test.h"

#include <future>
#include <latch>

using namespace client_server_protocol;

TEST(OutgoingMessage, givesTheFramedByteForm)
{
    for (int length : {251, 252}) {
        const ServerErrorEvent event(QString(length, 'x'));
        const OutgoingMessage outgoing = event;
        for (Compression compression : {Compression::Allowed, Compression::Forbidden})
            EXPECT_EQ(outgoing.frame(compression), DataFrame(event.toByteArray(compression)).toByteArray());
    }
}

TEST(OutgoingMessage, givesAllThreadsTheSameTwoFrames)
{
    constexpr int ThreadCount = 8;
    const OutgoingMessage outgoing = ServerErrorEvent(QString(1'000'000, 'x'));
    const auto compressionOf = [](int thread) {
        return thread % 2 ? Compression::Allowed : Compression::Forbidden;
    };

    std::latch start(ThreadCount);
    std::vector<std::future<QByteArray>> frames;
    for (int i = 0; i < ThreadCount; ++i) {
        frames.push_back(std::async(std::launch::async, [&, i, copy = outgoing] {
            start.arrive_and_wait();
            return copy.frame(compressionOf(i));
        }));
    }

    for (int i = 0; i < ThreadCount; ++i)
        EXPECT_TRUE(frames[i].get().isSharedWith(outgoing.frame(compressionOf(i)))) << i;
}
