#include "network_message_processor/Reply.h"

#include "common/CommitQueue.h"
#include "network/TcpConnection.h"

namespace {

constexpr char FailureText[] = "Internal server error.";

RequestResult failureOf(qint32 requestId, AnyReply::ErrorResponseFactory createErrorResponse,
                        const QString& text = FailureText)
{
    return createErrorResponse ? RequestResult(createErrorResponse(requestId, text)) : RequestResult(text);
}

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
    m_askAgain = std::move(other.m_askAgain);
}

AnyReply::~AnyReply()
{
    fail();
}

void AnyReply::fail()
{
    refuse(FailureText);
}

void AnyReply::onWritesLost()
{
    if (const auto askAgain = std::exchange(m_askAgain, nullptr))
        askAgain(std::move(*this));
    else
        fail();
}

void AnyReply::refuse(const QString& text)
{
    if (m_receiver)
        send(failureOf(m_requestId, m_createErrorResponse, text));
}

void AnyReply::send(const RequestResult& result, const std::optional<RequestResult>& ifWritesLost)
{
    const ResultReceiver receiver = std::exchange(m_receiver, nullptr);
    if (!receiver)
        return;
    if (!m_commitQueue || !m_commitQueue->isTransactionOpen())
        return receiver(result);

    const auto reportLoss = [receiver, ifWritesLost, id = m_requestId, factory = m_createErrorResponse,
                             queue = m_commitQueue, requester = m_requester, askAgain = m_askAgain] {
        if (askAgain)
            askAgain(AnyReply(receiver, id, factory, queue, requester));
        else
            receiver(ifWritesLost ? *ifWritesLost : failureOf(id, factory));
    };
    m_commitQueue->afterCommit(
        m_commitQueue, [receiver, result] { receiver(result); }, reportLoss);
}

std::shared_ptr<void> AnyReply::holdBackRequester() const
{
    return m_requester ? m_requester->holdBackMessages() : nullptr;
}
