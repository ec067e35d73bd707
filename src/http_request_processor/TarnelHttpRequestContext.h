// The context of every web request. Its answer waits for the commit that it may depend on, and becomes a
// failure if those writes are lost.
#pragma once

#include "http_server_core/HttpRequestContext.h"

class CommitQueue;

class TarnelHttpRequestContext : public HttpRequestContext
{
public:
    TarnelHttpRequestContext(HttpServer* server, std::unique_ptr<HttpRequest> request,
                             CommitQueue* commitQueue);

    // No origin is ever allowed, so pages of other sites can read no answer.
    static void addCrossOriginAndCacheHeaders(HttpResponse* response);

private:
    void releaseResponse() override;
    void describeFailure(HttpResponse* response) const override;

    CommitQueue* const m_commitQueue;
};
