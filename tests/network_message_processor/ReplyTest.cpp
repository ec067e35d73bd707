#include "network_message_processor/Reply.h"

#include "client_server_protocol/messages/Login.h"
#include "network_message_processor/HandlerRow.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"

#include <QSemaphore>
#include <QThread>

using namespace client_server_protocol;

namespace {

class Replies : public testing::Test
{
protected:
    Reply<LogoutResponse> replyTo(qint32 requestId)
    {
        const auto receiver = [this](const RequestResult& result) {
            EXPECT_EQ(QThread::currentThread(), m_mainThread);
            m_responses.append(result.m_response);
        };
        return Reply<LogoutResponse>(
            AnyReply(receiver, requestId, handlers::detail::errorResponseFactory<LogoutResponse>()));
    }

    // The id of each response, with a "!" if it has an error.
    QStringList answers() const
    {
        QStringList texts;
        for (const auto& response : m_responses)
            texts.append(QString::number(response->requestId()) + (response->error().hasError() ? "!" : ""));
        return texts;
    }

    LogCapture m_log;
    QThread* const m_mainThread = QThread::currentThread();
    QList<std::shared_ptr<const Response>> m_responses;
};

TEST_F(Replies, answerExactlyOnceHoweverOftenTheyAreMovedOrSent)
{
    {
        Reply<LogoutResponse> first = replyTo(1);
        Reply<LogoutResponse> moved = std::move(first);
        moved.send(LogoutResponse(1));
        moved.send(LogoutResponse(2));

        const Reply<LogoutResponse> forgotten = replyTo(3);
    }
    EXPECT_EQ(answers(), (QStringList{"1", "3!"}));
}

TEST_F(Replies, workOnThePoolAndAnswerOnTheMainThread)
{
    replyTo(1).sendFromPool(
        [this] { return LogoutResponse(QThread::currentThread() == m_mainThread ? 0 : 1); });
    EXPECT_EQ(answers(), QStringList());

    ASSERT_TRUE(waitUntil([&] { return !m_responses.isEmpty(); }));
    runPendingEvents();
    EXPECT_EQ(answers(), QStringList{"1"});
}

TEST_F(Replies, reportAFailureWhenTheWorkThrows)
{
    replyTo(1).sendFromPool([]() -> LogoutResponse { throw std::runtime_error("out of luck"); });

    ASSERT_TRUE(waitUntil([&] { return !m_responses.isEmpty(); }));
    EXPECT_EQ(answers(), QStringList{"1!"});
    EXPECT_TRUE(m_log.contains("out of luck"));
}

TEST_F(Replies, doNotPileUpBehindABusyPool)
{
    constexpr int Count = 1000;
    QSemaphore poolMayWork;
    for (int requestId = 0; requestId < Count; ++requestId) {
        replyTo(requestId).sendFromPool([&, requestId] {
            if (QThread::currentThread() != m_mainThread)
                poolMayWork.acquire();
            return LogoutResponse(requestId);
        });
    }
    EXPECT_GT(m_responses.size(), Count / 2);

    poolMayWork.release(Count);
    ASSERT_TRUE(waitUntil([&] { return m_responses.size() == Count; }));
    EXPECT_EQ(answers().filter("!"), QStringList());
}

} // namespace
