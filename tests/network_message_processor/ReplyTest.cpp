/*
 * Checks that a reply answers its receiver one time and in step with the commit queue, and that a
 * flood of requests on one connection does not starve another. The first two tests drive the reply
 * by hand: a receiver appends each response to a shared list, which is then compared as short
 * texts. Whether a response arrives at once or later depends on what the commit queue was told
 * before it was sent. The last test runs a whole server with a blocked pool and counts the
 * requests taken.
 */
#include "network_message_processor/Reply.h"

#include "client_server_protocol/messages/Login.h"
#include "client_server_protocol/messages/Synchronisation.h"
#include "common/CommitQueue.h"
#include "network/TcpConnection.h"
#include "network_message_processor/HandlerRow.h"
#include "server/TarnelServer.h"
#include "support/BlockedPool.h"
#include "support/server/ServerFixture.h"

using namespace client_server_protocol;

namespace {

class Replies : public testing::Test
{
protected:
    // The receiver captures this, so a reply must not outlive the fixture. The factory supplies
    // the error response for a reply that is dropped unsent or whose commit fails.
    Reply<LogoutResponse> replyTo(qint32 requestId)
    {
        const auto receiver = [this](const RequestResult& result) {
            EXPECT_EQ(QThread::currentThread(), m_mainThread);
            m_responses.append(result.m_response);
        };
        return Reply<LogoutResponse>(AnyReply(
            receiver, requestId, handlers::detail::errorResponseFactory<LogoutResponse>(), &m_commitQueue));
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
    CommitQueue m_commitQueue;
    QThread* const m_mainThread = QThread::currentThread();
    QList<std::shared_ptr<const Response>> m_responses;
};

TEST_F(Replies, answerExactlyOnceHoweverOftenTheyAreMovedOrSent)
{
    {
        Reply<LogoutResponse> first = replyTo(1);
        // The emptied first dies in this scope too; if it still felt bound to answer, a "1!" would
        // appear.
        Reply<LogoutResponse> moved = std::move(first);
        moved.send(LogoutResponse(1));
        moved.send(LogoutResponse(2));

        // Nothing is sent, so the closing brace must produce the error "3!".
        const Reply<LogoutResponse> forgotten = replyTo(3);
    }
    EXPECT_EQ(answers(), (QStringList{"1", "3!"}));
}

TEST_F(Replies, waitForTheCommitAndFailWithIt)
{
    m_commitQueue.onTransactionBegun();
    replyTo(1).send(LogoutResponse(1));
    EXPECT_EQ(answers(), QStringList());
    m_commitQueue.onTransactionEnded();

    m_commitQueue.onTransactionBegun();
    replyTo(2).send(LogoutResponse(2));
    // The response already waits in the queue as a success; the rollback, told before the end,
    // turns it into an error with the same id.
    m_commitQueue.onRolledBack();
    m_commitQueue.onTransactionEnded();

    EXPECT_EQ(answers(), (QStringList{"1", "2!"}));
}

using BusyPool = ServerFixture;

TEST_F(BusyPool, holdsBackOnlyTheClientThatFillsIt)
{
    const User ann = addUser("ann");
    const Room room = addPublicRoom({ann});
    TestClient& greedy = logIn(ann);
    // The same user again, so what is held back is one connection and not all of a user's.
    TestClient& other = logIn(ann);

    BlockedPool pool;
    int takenCount = 0;
    // Declared after takenCount and so destroyed before it, which ends the connection while the
    // counter still exists.
    QObject scope;
    QObject::connect(server(), &TarnelServer::networkMessage, &scope, [&](const NetworkMessage& message) {
        takenCount += !!message.as<TextMessagePagesRequest>();
    });
    constexpr int Count = 1000;
    for (int id = 0; id < Count; ++id)
        greedy.send(TextMessagePagesRequest(id, room.m_roomId, 1));
    EXPECT_TRUE(waitUntil([&] { return takenCount > 0; }));
    // These rounds must complete while the pool is blocked, and they give the server time to take
    // too many of the greedy requests.
    for (int i = 0; i < 20; ++i)
        other.catchUp();
    EXPECT_LE(takenCount, 4);

    pool.release();
    // Held back does not mean dropped: all 1000 requests are answered in the end.
    for (int i = 0; i < Count; ++i)
        greedy.waitFor<TextMessagePagesResponse>();
}

} // namespace
