#include "network_message_processor/LongRequest.h"

#include "engine/Engine.h"
#include "network/TcpConnection.h"
#include "network_message_processor/gate/Refusals.h"
#include "tasks/LongWorkScheduler.h"

namespace {

// Counts as one of the few things that a client can have done aside at the same time.
class WorkAside
{
public:
    explicit WorkAside(TcpConnection* connection) : m_connection(connection)
    {
        m_connection->beginWorkAside();
    }
    ~WorkAside()
    {
        if (m_connection)
            m_connection->endWorkAside();
    }
    Q_DISABLE_COPY_MOVE(WorkAside)

private:
    const QPointer<TcpConnection> m_connection;
};

} // namespace

LongRequest::LongRequest(const GateRule& rule, const NetworkMessage& message, const RequestContext& context,
                         AnyReply&& reply)
    : m_rule(rule),
      m_message(message.clone()),
      m_context(context),
      m_reply(std::make_shared<AnyReply>(std::move(reply)))
{
}

void LongRequest::refuse(const Permission& permission) const
{
    gate::logRefusal(Asker(m_context.userId(), m_context.engine()), *m_message, permission);
    m_reply->send(gate::refusalOf(*m_message, permission.displayText()));
}

bool LongRequest::mayGoOn() const
{
    const Permission permission = m_rule(Asker(m_context.userId(), m_context.engine()), *m_message);
    if (permission.isDenied())
        refuse(permission);
    return permission.isGranted();
}

void LongRequest::run(LongWork<> answering, LongWorkRun::Pace pace) const
{
    const bool endsWithClient = pace != LongWorkRun::Pace::Writing;
    if (endsWithClient && m_context.hasClientLeft())
        return;
    const auto mayGoOn = [request = *this, endsWithClient] {
        return !(endsWithClient && request.m_context.hasClientLeft()) && request.mayGoOn();
    };
    const auto holdBack = [context = m_context](LongWorkRun::Requester requester) -> std::shared_ptr<void> {
        TcpConnection* connection = context.findRequesterConnection();
        if (!connection)
            return nullptr;
        if (requester == LongWorkRun::Requester::Waits)
            return connection->holdBackMessages();
        return std::make_shared<WorkAside>(connection);
    };
    LongWorkScheduler* turns = m_context.engine()->longWork();
    turns->start(std::move(answering), {.m_pace = pace,
                                        .m_mayGoOn = mayGoOn,
                                        .m_holdBack = holdBack,
                                        .m_account = turns->accountOf(m_context.userId())});
}
