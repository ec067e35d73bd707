// What the server does with one type of message: the rule that admits it, and the function that handles it.
// The type follows from the handler's first parameter, so a new request is one function and one row in the
// list of its family (handlers/Families.h):
//
//     DeleteRoomResponse deleteRoom(const DeleteRoomRequest& request, const RequestContext& context);
//
//     on(gate::deleteRoom, deleteRoom),
//
// The rules stand in gate/GateRules.h. A handler has one of three forms:
//
//     Response handler(const Request&, const RequestContext&);                // answers at once
//     void handler(const Request&, const RequestContext&, Reply<Response>);   // answers later: see Reply.h
//     void handler(const Message&, const RequestContext&);                    // for what is no request
//
// Message and context are gone after the call. A DataLayerException may pass: the client is told. So he is,
// in place of the call, if he sends more than the limits of the message's fields allow.
#pragma once

#include "client_server_protocol/Request.h"
#include "engine/permissions/Asker.h"
#include "network_message_processor/Reply.h"
#include "network_message_processor/RequestContext.h"

#include <vector>

struct HandlerRow
{
    using NetworkMessage = client_server_protocol::NetworkMessage;

    client_server_protocol::NetworkMessageType m_type;
    bool m_isServedBeforeLogin = false;
    bool m_standsInLine = false; // see WaitingLine.h

    // Empty for what is served before login.
    std::function<Permission(const Asker&, const NetworkMessage&)> m_rule = nullptr;

    // Empty for a message that is admitted but not handled.
    std::function<void(const NetworkMessage&, const RequestContext&, AnyReply&&)> m_handler = nullptr;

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

template<std::derived_from<Request> Q, std::derived_from<Response> R>
HandlerRow rowOf(R (*handler)(const Q&, const RequestContext&))
{
    const auto call = [handler](const NetworkMessage& message, const RequestContext& context,
                                AnyReply&& reply) {
        if (const Q* request = admit<Q>(message, reply))
            Reply<R>(std::move(reply)).send(handler(*request, context));
    };
    return {.m_type = Q::Type, .m_handler = call, .m_createErrorResponse = errorResponseFactory<R>()};
}

template<std::derived_from<Request> Q, std::derived_from<Response> R>
HandlerRow rowOf(void (*handler)(const Q&, const RequestContext&, Reply<R>))
{
    const auto call = [handler](const NetworkMessage& message, const RequestContext& context,
                                AnyReply&& reply) {
        if (const Q* request = admit<Q>(message, reply))
            handler(*request, context, Reply<R>(std::move(reply)));
    };
    return {.m_type = Q::Type, .m_handler = call, .m_createErrorResponse = errorResponseFactory<R>()};
}

template<class M>
HandlerRow rowOf(void (*handler)(const M&, const RequestContext&))
{
    static_assert(!std::derived_from<M, Request>, "A request needs a response");
    const auto call = [handler](const NetworkMessage& message, const RequestContext& context,
                                AnyReply&& reply) {
        if (const M* admitted = admit<M>(message, reply)) {
            handler(*admitted, context);
            reply.dismiss();
        }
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
HandlerRow on(Rule rule, Result (*handler)(const M&, Rest...))
{
    return detail::withRule<M>(detail::rowOf(handler), rule);
}

// For a request that may look at all rooms of its user. Its handler may run a while after its rule.
inline HandlerRow inLine(HandlerRow row)
{
    row.m_standsInLine = true;
    return row;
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
