// An answer may be several times as large as a frame where its client reads the compressed form. How much of
// it fits can only be tried. So it is collected once more when that is known, from what is stored by then.
//
//     return withinFrame<UsersResponse>(context, [=](AnswerBudget* budget) { return users(budget, request);
//     });
#pragma once

#include "network/TcpConnection.h"
#include "network_message_processor/RequestContext.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "serialization/DataFrame.h"
#include "tasks/LongWork.h"

namespace handlers {

// What one answer may take of the memory, however well it can be compressed.
inline constexpr qsizetype MaxAnswerInMemory = 32 * 1024 * 1024;

template<class Response>
using Collect = std::function<LongWork<Response>(AnswerBudget*)>;

template<class Response>
LongWork<Response> withinFrame(RequestContext context, Collect<Response> collect)
{
    // What has changed since the trial may make the answer a little larger.
    constexpr qsizetype MaxTriedSize = DataFrame::MaxPayloadSize / 100 * 95;
    constexpr qsizetype Growth = 64 * 1024;

    const TcpConnection* connection = context.findRequesterConnection();
    const bool isForPlainFrame = connection && !connection->readsCompressed();
    bool isTried = !connection || isForPlainFrame; // without a connection there is no frame
    AnswerBudget budget(isForPlainFrame ? AnswerBudget::Total : MaxAnswerInMemory);
    for (;;) {
        LongWork<Response> collecting = collect(&budget);
        Response response = co_await collecting;
        if (isTried || budget.taken() <= AnswerBudget::Total)
            co_return response;

        co_await memoryForMuch();
        auto packing = onPool(
            [response] { return response.toByteArray(client_server_protocol::Compression::Allowed).size(); });
        const qsizetype packedSize = co_await packing;
        isTried = packedSize <= MaxTriedSize;
        budget = AnswerBudget(isTried ? budget.taken() + Growth
                                      : qsizetype(0.95 * budget.taken() * MaxTriedSize / packedSize));
    }
}

} // namespace handlers
