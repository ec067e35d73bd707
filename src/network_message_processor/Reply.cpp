#include "network_message_processor/Reply.h"

#include "diagnostics/ExecutionMonitor.h"
#include "network/TcpConnection.h"

#include <QCoreApplication>
#include <QFutureWatcher>
#include <QPromise>
#include <QThreadPool>

namespace {

constexpr char FailureText[] = "Internal server error.";

// Stays on the main thread with the reply, so that only the work and its result cross over.
class PoolWatcher : public QFutureWatcher<AnyReply::LastStep>
{
public:
    PoolWatcher(AnyReply&& reply, TcpConnection* requester)
        : QFutureWatcher(QCoreApplication::instance()),
          m_reply(std::move(reply)),
          m_requester(requester)
    {
        if (m_requester)
            m_requester->beginWorkAside();
        connect(this, &QFutureWatcherBase::finished, this, &PoolWatcher::onFinished);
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
                   TcpConnection* requester)
    : m_receiver(std::move(receiver)),
      m_requestId(requestId),
      m_createErrorResponse(createErrorResponse),
      m_requester(requester)
{
}

AnyReply::AnyReply(AnyReply&& other) noexcept
    : AnyReply(std::exchange(other.m_receiver, nullptr), other.m_requestId, other.m_createErrorResponse,
               other.m_requester)
{
}

AnyReply::~AnyReply()
{
    if (!m_receiver)
        return;
    send(m_createErrorResponse ? RequestResult(m_createErrorResponse(m_requestId, FailureText))
                               : RequestResult(QString(FailureText)));
}

void AnyReply::send(const RequestResult& result)
{
    if (const ResultReceiver receiver = std::exchange(m_receiver, nullptr))
        receiver(result);
}

void AnyReply::sendFromPool(PoolWork work)
{
    const auto promise = std::make_shared<QPromise<LastStep>>();
    promise->start();
    (new PoolWatcher(std::move(*this), m_requester))->setFuture(promise->future());
    QThreadPool::globalInstance()->start([promise, work = std::move(work)] {
        ExecutionMonitor::execute([&] { promise->addResult(work()); });
        promise->finish();
    });
}
