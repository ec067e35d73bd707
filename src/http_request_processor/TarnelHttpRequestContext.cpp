/*
 * Holds a web answer back until the commit queue lets it go, and fills in the failure that takes
 * its place if the writes are lost. The two overrides share the work: one decides when the
 * response is released, the other what a failed one says.
 */
#include "http_request_processor/TarnelHttpRequestContext.h"

#include "common/CommitQueue.h"
#include "http_request_processor/json/JsonResponse.h"

TarnelHttpRequestContext::TarnelHttpRequestContext(HttpServer* server, std::unique_ptr<HttpRequest> request,
                                                   CommitQueue* commitQueue)
    : HttpRequestContext(server, std::move(request)),
      m_commitQueue(commitQueue)
{
}

void TarnelHttpRequestContext::addCrossOriginAndCacheHeaders(HttpResponse* response)
{
    static const HttpHeader headers[] = {
        {"Access-Control-Allow-Headers",
         "Authorization, Origin, X-Requested-With, Content-Type, Accept, X-Filter"},
        {"Access-Control-Allow-Methods", "HEAD, GET, OPTIONS, POST, PUT, DELETE"},
        {"Cache-Control", "private, max-age=0, s-maxage=0, no-cache, no-store"},
    };
    for (const HttpHeader& header : headers)
        response->headers().append(header);
}

void TarnelHttpRequestContext::releaseResponse()
{
    const auto release = [this] { HttpRequestContext::releaseResponse(); };
    // In the lost case the answer is replaced first and released second, so that no client is told
    // of a success that was not stored.
    m_commitQueue->afterCommit(this, release, /*ifLost=*/[this, release] {
        replaceResponseByFailure();
        release();
    });
}

void TarnelHttpRequestContext::describeFailure(HttpResponse* response) const
{
    addCrossOriginAndCacheHeaders(response);
    response->setContentType(JsonResponse::ContentType);
    response->setMessageBody(JsonResponse::internalServerError("Internal server error.").body());
}
