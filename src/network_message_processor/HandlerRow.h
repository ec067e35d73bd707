// What the server does with one type of message: the rule that admits it, and the function that handles it.
// The type follows from the handler's first parameter, so a new request is one function and one row in the
// list of its family (handlers/Families.h):
//
//     RenamePublicRoomResponse rename(const RenamePublicRoomRequest& request, const RequestContext& context);
//
//     on(gate::moderateRoom, rename),
//
// The rules stand in gate/GateRules.h. The form of a handler says how long it may take:
//
//     Response handler(const Request&, const RequestContext&);
//         A few milliseconds, whatever is asked for.
//     Reading<Response> handler(Request, RequestContext);
//     Prompt<Response> handler(Request, RequestContext);
//     Writing<Response> handler(Request, RequestContext);
//         As long as it likes: it gives way to others. See LongRequest.h.
//     void handler(const Request&, const RequestContext&, Reply<Response>);
//         Somebody else will have the answer. See Reply.h.
//     void handler(const Message&, const RequestContext&);
//         For what is no request.
//
// What a handler gets by reference is gone after the call. It may let a DataLayerException pass: the client
// is told of a failure. And it need not measure what a client sends: if that exceeds the limits of the
// message's fields, he is refused in place of the call.
#pragma once

#include "client_server_protocol/Request.h"
#include "engine/permissions/Asker.h"
#include "network_message_processor/LongRequest.h"
#include "network_message_processor/Reply.h"
#include "network_message_processor/RequestContext.h"

#include <vector>

struct HandlerRow
{
    using NetworkMessage = client_server_protocol::NetworkMessage;

    client_server_protocol::NetworkMessageType m_type;
    bool m_isServedBeforeLogin = false;

    // Empty for what is served before login.
    GateRule m_rule = nullptr;

    // Empty for a message that is admitted but not handled.
    std::function<void(const HandlerRow&, const NetworkMessage&, const RequestContext&, AnyReply&&)>
        m_handler = nullptr;

    // Null if the response cannot carry an error: an empty one would pass for a success.
    AnyReply::ErrorResponseFactory m_createErrorResponse = nullptr;
};

using HandlerRows = std::vector<HandlerRow>;

namespace handlers {

using namespace client_server_protocol;

namespace detail {

template<class R>
AnyReply::ErrorResponseFactory errorResponseFactory()
{
    if constexpr (std::derived_from<R, BareResponse>) {
        return nullptr;
    } else {
        return [](qint32 requestId, const QString& text) -> std::shared_ptr<const Response> {
            return std::make_shared<R>(requestId, ResponseError(text));
        };
    }
}

// The message as its handler gets it. Null, after an answer, if it brings more than its fields take.
template<class M>
const M* admit(const NetworkMessage& message, AnyReply& reply)
{
    const M* admitted = message.as<M>();
    const char* refusal = admitted->checkSizes().m_refusal;
    if (!refusal)
        return admitted;
    reply.refuse(refusal);
    return nullptr;
}

// Every handler is called through here, and so never gets a message that exceeds its limits.
template<class M, class Call>
HandlerRow rowCalling(Call call, AnyReply::ErrorResponseFactory createErrorResponse = nullptr)
{
    const auto handler = [call](const HandlerRow& row, const NetworkMessage& message,
                                const RequestContext& context, AnyReply&& reply) {
        if (const M* admitted = admit<M>(message, reply))
            call(row, *admitted, context, std::move(reply));
    };
    return {.m_type = M::Type, .m_handler = handler, .m_createErrorResponse = createErrorResponse};
}

template<std::derived_from<Request> Q, std::derived_from<Response> R>
HandlerRow rowOf(R (*handler)(const Q&, const RequestContext&))
{
    const auto call = [handler](const HandlerRow&, const Q& request, const RequestContext& context,
                                AnyReply&& reply) {
        Reply<R>(std::move(reply)).send(handler(request, context));
    };
    return rowCalling<Q>(call, errorResponseFactory<R>());
}

template<std::derived_from<Request> Q, std::derived_from<Response> R>
HandlerRow rowOf(void (*handler)(const Q&, const RequestContext&, Reply<R>))
{
    const auto call = [handler](const HandlerRow&, const Q& request, const RequestContext& context,
                                AnyReply&& reply) { handler(request, context, Reply<R>(std::move(reply))); };
    return rowCalling<Q>(call, errorResponseFactory<R>());
}

template<std::derived_from<Request> Q, std::derived_from<Response> R, LongWorkRun::Pace P>
HandlerRow rowOf(RequestWork<R, P> (*handler)(Q, RequestContext))
{
    const auto call = [handler](const HandlerRow& row, const Q& request, const RequestContext& context,
                                AnyReply&& reply) {
        if constexpr (P == LongWorkRun::Pace::Reading) {
            reply.askAgainIfWritesAreLost([handler, rule = row.m_rule, request, context](AnyReply&& reply) {
                LongRequest again(rule, request, context, std::move(reply));
                if (again.mayGoOn())
                    again.start(handler(request, context));
            });
        }
        LongRequest(row.m_rule, request, context, std::move(reply)).start(handler(request, context));
    };
    return rowCalling<Q>(call, errorResponseFactory<R>());
}

template<class M>
HandlerRow rowOf(void (*handler)(const M&, const RequestContext&))
{
    static_assert(!std::derived_from<M, Request>, "A request needs a response");
    const auto call = [handler](const HandlerRow&, const M& message, const RequestContext& context,
                                AnyReply&& reply) {
        handler(message, context);
        reply.dismiss();
    };
    return rowCalling<M>(call);
}

template<class M, class Rule>
HandlerRow withRule(HandlerRow row, Rule rule)
{
    row.m_rule = [rule](const Asker& asker, const NetworkMessage& message) -> Permission {
        return rule(asker, *message.as<M>());
    };
    return row;
}

} // namespace detail

// For a user who is logged in and whom the rule admits.
template<class Rule, class Result, class M, class... Rest>
HandlerRow on(Rule rule, Result (*handler)(M, Rest...))
{
    return detail::withRule<std::remove_cvref_t<M>>(detail::rowOf(handler), rule);
}

// For anybody, logged in or not.
template<class Handler>
HandlerRow beforeLogin(Handler* handler)
{
    HandlerRow row = detail::rowOf(handler);
    row.m_isServedBeforeLogin = true;
    return row;
}

// For a request that is known but not carried out: a user who is logged in, and whom the rule admits, gets
// "Unhandled case: " and its code.
template<class M, class Rule>
HandlerRow unhandled(Rule rule)
{
    return detail::withRule<M>({.m_type = M::Type}, rule);
}

} // namespace handlers
