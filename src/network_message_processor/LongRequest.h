// Requests that take long are answered by a function that gives way (tasks/LongWork.h). Whenever others have
// been served meanwhile, its message is brought before the gate again, as if it had only come now: whoever
// may no longer do it, or finds that the room is gone, is refused, and no handler has to think of that.
//
//     Reading<ThreadResponse> readThread(ThreadRequest request, RequestContext context)
//     {
//         ...
//         co_return ThreadResponse(request.requestId(), messages);
//     }
//
// A rule that would take long itself is asked by the function, which throws a RequestRefused.
#pragma once

#include "engine/permissions/Permission.h"
#include "network_message_processor/Reply.h"
#include "network_message_processor/RequestContext.h"
#include "tasks/LongWork.h"

class Asker;

using GateRule = std::function<Permission(const Asker&, const client_server_protocol::NetworkMessage&)>;

// The client is told the same as by the gate.
struct RequestRefused
{
    Permission m_permission;
};

template<class R, LongWorkRun::Pace P>
class RequestWork : public LongWork<R>
{
public:
    using Response = R;
    static constexpr LongWorkRun::Pace Pace = P;

    RequestWork(LongWork<R> work) : LongWork<R>(std::move(work)) {}
};

// Dropped when its requester leaves. Until it is answered, his next messages wait. It must not write, as it
// may be begun a second time: when others lose their writes, which it may have read.
template<class R>
using Reading = RequestWork<R, LongWorkRun::Pace::Reading>;

// The same, for what others are to hear of in this moment: it begins at once, whoever else is reading.
template<class R>
using Prompt = RequestWork<R, LongWorkRun::Pace::Prompt>;

// Goes on to its end. The requester may send other messages meanwhile. If the request can be large, its type
// belongs into LongWrites.cpp.
template<class R>
using Writing = RequestWork<R, LongWorkRun::Pace::Writing>;

class LongRequest
{
public:
    using NetworkMessage = client_server_protocol::NetworkMessage;

    LongRequest(const GateRule& rule, const NetworkMessage& message, const RequestContext& context,
                AnyReply&& reply);

    // Asks the rule again. If it refuses, the client is told.
    bool mayGoOn() const;

    template<class R, LongWorkRun::Pace P>
    void start(RequestWork<R, P> work)
    {
        run(answer<R>(std::move(work), *this), P);
    }

private:
    template<class R>
    static LongWork<> answer(LongWork<R> work, LongRequest request)
    {
        try {
            R response = co_await work;
            LongWorkRun* run = co_await thisRun();
            constexpr qsizetype LargeSize = 1024 * 1024;
            if (!run->placeInMemory() && response.roughSize() > LargeSize)
                run->takePlaceInMemory();
            // The place is free when the response has been encoded.
            const auto deleteLast = [place = run->placeInMemory()](const R* sent) { delete sent; };
            request.m_reply->send(
                RequestResult(std::shared_ptr<const R>(new R(std::move(response)), deleteLast)));
        } catch (const RequestRefused& refusal) {
            request.refuse(refusal.m_permission);
        } catch (const WritesLost&) {
            request.m_reply->onWritesLost();
        }
    }

    void refuse(const Permission& permission) const;
    void run(LongWork<> answering, LongWorkRun::Pace pace) const;

    const GateRule m_rule;
    const std::shared_ptr<const NetworkMessage> m_message;
    const RequestContext m_context;
    const std::shared_ptr<AnyReply> m_reply;
};
