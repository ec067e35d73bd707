#include "network_message_processor/Reply.h"

#include "diagnostics/ExecutionMonitor.h"

#include <QCoreApplication>
#include <QFutureWatcher>
#include <QPromise>
#include <QThreadPool>

namespace {

constexpr char FailureText[] = "Internal server error.";

// Each holds the data that it will work on. Beyond so many the main thread does the work itself, which keeps
// clients from asking faster than they can be answered.
constexpr int MaxRepliesWaitingForPool = 256;

// Stays on the main thread with the reply, so that only the work and its result cross over.
class PoolWatcher : public QFutureWatcher<AnyReply::LastStep>
{
public:
    explicit PoolWatcher(AnyReply&& reply)
        : QFutureWatcher(QCoreApplication::instance()),
          m_reply(std::move(reply))
    {
        ++s_count;
        connect(this, &QFutureWatcherBase::finished, this, &PoolWatcher::onFinished);
    }

    ~PoolWatcher() override { --s_count; }

    static int count() { return s_count; }

private:
    void onFinished()
    {
        deleteLater();
        if (future().resultCount() > 0) {
            const AnyReply::LastStep lastStep = result();
            ExecutionMonitor::execute([&] { m_reply.send(RequestResult(lastStep())); });
        }
    }

    static inline int s_count = 0;

    AnyReply m_reply;
};

} // namespace

AnyReply::AnyReply(ResultReceiver receiver, qint32 requestId, ErrorResponseFactory createErrorResponse)
    : m_receiver(std::move(receiver)),
      m_requestId(requestId),
      m_createErrorResponse(createErrorResponse)
{
}

AnyReply::AnyReply(AnyReply&& other) noexcept
    : AnyReply(std::exchange(other.m_receiver, nullptr), other.m_requestId, other.m_createErrorResponse)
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
    if (PoolWatcher::count() >= MaxRepliesWaitingForPool) {
        AnyReply reply = std::move(*this);
        ExecutionMonitor::execute([&] {
            const LastStep lastStep = work();
            reply.send(RequestResult(lastStep()));
        });
        return;
    }

    const auto promise = std::make_shared<QPromise<LastStep>>();
    promise->start();
    (new PoolWatcher(std::move(*this)))->setFuture(promise->future());
    QThreadPool::globalInstance()->start([promise, work = std::move(work)] {
        ExecutionMonitor::execute([&] { promise->addResult(work()); });
        promise->finish();
    });
}
