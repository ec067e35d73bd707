// Requests that take long are answered by a function that gives way (tasks/LongWork.h). Whenever others have
// been served meanwhile, its message is brought before the gate again, as if it had only come now: whoever
// may no longer do it, or finds that the room is gone, is refused, and no handler has to think of that.
//
//     Reading<ThreadResponse> readThread(ThreadRequest request, RequestContext context)
//     {
//         ...
//         co_return ThreadResponse(request.requestId(), messages);
//     }
#pragma once

#include "network_message_processor/Reply.h"
#include "network_message_processor/RequestContext.h"
#include "tasks/LongWork.h"

class Asker;
class Permission;

using GateRule = std::function<Permission(const Asker&, const client_server_protocol::NetworkMessage&)>;

template<class R, LongWorkRun::Pace P>
class RequestWork : public LongWork<R>
{
public:
    using Response = R;
    static constexpr LongWorkRun::Pace Pace = P;

    RequestWork(LongWork<R> work) : LongWork<R>(std::move(work)) {}
};

// Dropped when its requester leaves. Until it is answered, his next messages wait.
template<class R>
using Reading = RequestWork<R, LongWorkRun::Pace::Reading>;

// Goes on to its end. The requester may send other messages meanwhile.
template<class R>
using Writing = RequestWork<R, LongWorkRun::Pace::Writing>;

class LongRequest
{
public:
    using NetworkMessage = client_server_protocol::NetworkMessage;

    LongRequest(const GateRule& rule, const NetworkMessage& message, const RequestContext& context,
                AnyReply&& reply);

    template<class R, LongWorkRun::Pace P>
    void start(RequestWork<R, P> work)
    {
        run(answer<R>(std::move(work), m_reply), P);
    }

private:
    template<class R>
    static LongWork<> answer(LongWork<R> work, std::shared_ptr<AnyReply> reply)
    {
        R response = co_await work;
        reply->send(RequestResult(std::make_shared<R>(std::move(response))));
    }

    void run(LongWork<> answering, LongWorkRun::Pace pace) const;

    const GateRule m_rule;
    const std::shared_ptr<const NetworkMessage> m_message;
    const RequestContext m_context;
    const std::shared_ptr<AnyReply> m_reply;
};
