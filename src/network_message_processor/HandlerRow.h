// What the server does with one type of message: the rule that admits it, and the function that handles it.
// The type follows from the handler's first parameter, so a new request is one function and one row in the
// list of its family (handlers/Families.h):
//
//     RenamePublicRoomResponse renameRoom(const RenamePublicRoomRequest& request, const RequestContext&
//     context);
//
//     on(gate::moderateRoom, renameRoom),
//
// The rules stand in gate/GateRules.h. The form of a handler says how long it may take:
//
//     Response handler(const Request&, const RequestContext&);     // a few milliseconds, whatever is asked
//     for Reading<Response> handler(Request, RequestContext);          // long, but it writes nothing
//     Writing<Response> handler(Request, RequestContext);          // long: LongRequest.h has these two
//     void handler(const Request&, const RequestContext&, Reply<Response>);  // answered by somebody else
//     later void handler(const Message&, const RequestContext&);                   // for what is no request
//
// References are gone after the call. A DataLayerException may pass: the client is told.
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

template<std::derived_from<Request> Q, std::derived_from<Response> R>
HandlerRow rowOf(R (*handler)(const Q&, const RequestContext&))
{
    const auto call = [handler](const HandlerRow&, const NetworkMessage& message,
                                const RequestContext& context, AnyReply&& reply) {
        Reply<R>(std::move(reply)).send(handler(*message.as<Q>(), context));
    };
    return {.m_type = Q::Type, .m_handler = call, .m_createErrorResponse = errorResponseFactory<R>()};
}

template<std::derived_from<Request> Q, std::derived_from<Response> R>
HandlerRow rowOf(void (*handler)(const Q&, const RequestContext&, Reply<R>))
{
    const auto call = [handler](const HandlerRow&, const NetworkMessage& message,
                                const RequestContext& context, AnyReply&& reply) {
        handler(*message.as<Q>(), context, Reply<R>(std::move(reply)));
    };
    return {.m_type = Q::Type, .m_handler = call, .m_createErrorResponse = errorResponseFactory<R>()};
}

template<std::derived_from<Request> Q, class LongHandler>
HandlerRow longRowOf(LongHandler* handler)
{
    using Work = std::invoke_result_t<LongHandler, Q, RequestContext>;
    using R = typename Work::Response;
    const auto call = [handler](const HandlerRow& row, const NetworkMessage& message,
                                const RequestContext& context, AnyReply&& reply) {
        LongRequest(row.m_rule, message, context, std::move(reply)).start(handler(*message.as<Q>(), context));
    };
    return {.m_type = Q::Type, .m_handler = call, .m_createErrorResponse = errorResponseFactory<R>()};
}

template<class Q, class R>
HandlerRow rowOf(Reading<R> (*handler)(Q, RequestContext))
{
    return longRowOf<Q>(handler);
}

template<class Q, class R>
HandlerRow rowOf(Writing<R> (*handler)(Q, RequestContext))
{
    return longRowOf<Q>(handler);
}

template<class M>
HandlerRow rowOf(void (*handler)(const M&, const RequestContext&))
{
    static_assert(!std::derived_from<M, Request>, "A request needs a response");
    const auto call = [handler](const HandlerRow&, const NetworkMessage& message,
                                const RequestContext& context, AnyReply&& reply) {
        handler(*message.as<M>(), context);
        reply.dismiss();
    };
    return {.m_type = M::Type, .m_handler = call};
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

// For such a user, but without a handler. Whoever is admitted gets "Unhandled case: " and the code.
template<class M, class Rule>
HandlerRow unhandled(Rule rule)
{
    return detail::withRule<M>({.m_type = M::Type}, rule);
}

} // namespace handlers
