#include "network_message_processor/Reply.h"

#include "common/CommitQueue.h"
#include "diagnostics/ExecutionMonitor.h"
#include "network/TcpConnection.h"

#include <QCoreApplication>
#include <QFutureWatcher>
#include <QPromise>
#include <QThreadPool>

namespace {

constexpr char FailureText[] = "Internal server error.";

RequestResult failureOf(qint32 requestId, AnyReply::ErrorResponseFactory createErrorResponse)
{
    return createErrorResponse ? RequestResult(createErrorResponse(requestId, FailureText))
                               : RequestResult(QString(FailureText));
}

// Stays on the main thread with the reply, so that only the work and its result cross over.
class PoolWatcher : public QFutureWatcher<AnyReply::LastStep>
{
public:
    PoolWatcher(AnyReply&& reply, CommitQueue* commitQueue, TcpConnection* requester)
        : QFutureWatcher(QCoreApplication::instance()),
          m_reply(std::move(reply)),
          m_requester(requester)
    {
        if (m_requester)
            m_requester->beginWorkAside();
        connect(this, &QFutureWatcherBase::finished, this, &PoolWatcher::onFinished);

        // The work is done on what has been read so far, which may not be committed yet.
        if (commitQueue)
            commitQueue->afterCommit(this, {}, /*ifLost=*/[this] { m_reply.fail(); });
    }

private:
    void onFinished()
    {
        deleteLater();
        if (m_requester)
            m_requester->endWorkAside();
        if (future().resultCount() > 0) {
            const AnyReply::LastStep lastStep = result();
            ExecutionMonitor::execute([&] { m_reply.send(RequestResult(lastStep())); });
        }
    }

    AnyReply m_reply;
    const QPointer<TcpConnection> m_requester;
};

} // namespace

AnyReply::AnyReply(ResultReceiver receiver, qint32 requestId, ErrorResponseFactory createErrorResponse,
                   CommitQueue* commitQueue, TcpConnection* requester)
    : m_receiver(std::move(receiver)),
      m_requestId(requestId),
      m_createErrorResponse(createErrorResponse),
      m_commitQueue(commitQueue),
      m_requester(requester)
{
}

AnyReply::AnyReply(AnyReply&& other) noexcept
    : AnyReply(std::exchange(other.m_receiver, nullptr), other.m_requestId, other.m_createErrorResponse,
               other.m_commitQueue, other.m_requester)
{
}

AnyReply::~AnyReply()
{
    fail();
}

void AnyReply::fail()
{
    if (m_receiver)
        send(failureOf(m_requestId, m_createErrorResponse));
}

void AnyReply::send(const RequestResult& result, const std::optional<RequestResult>& ifWritesLost)
{
    const ResultReceiver receiver = std::exchange(m_receiver, nullptr);
    if (!receiver)
        return;
    if (!m_commitQueue || !m_commitQueue->isTransactionOpen())
        return receiver(result);

    const auto reportLoss = [receiver, ifWritesLost, id = m_requestId, factory = m_createErrorResponse] {
        receiver(ifWritesLost ? *ifWritesLost : failureOf(id, factory));
    };
    m_commitQueue->afterCommit(
        m_commitQueue, [receiver, result] { receiver(result); }, reportLoss);
}

std::shared_ptr<void> AnyReply::holdBackRequester() const
{
    return m_requester ? m_requester->holdBackMessages() : nullptr;
}

void AnyReply::sendFromPool(PoolWork work)
{
    const auto promise = std::make_shared<QPromise<LastStep>>();
    promise->start();
    (new PoolWatcher(std::move(*this), m_commitQueue, m_requester))->setFuture(promise->future());
    QThreadPool::globalInstance()->start([promise, work = std::move(work)] {
        ExecutionMonitor::execute([&] { promise->addResult(work()); });
        promise->finish();
    });
}
