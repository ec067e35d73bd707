// Serves the pages, scripts, style sheets and icons of the web client, to anybody: from a directory, or
// without one from the archive in the program. Everything else is not found.
#pragma once

#include "http_request_processor/web_client/WebClientSources.h"

class HttpRequestContext;
class HttpResponse;

class StaticHtmlRequestHandler
{
public:
    explicit StaticHtmlRequestHandler(const QString& webRootDir) : m_webRootDir(webRootDir) {}

    void handle(HttpRequestContext* context);

private:
    void sendFromDirectory(const QString& path, HttpResponse* response) const;
    void sendFromArchive(const QString& path, HttpResponse* response);

    const QString m_webRootDir;
    WebClientSources m_sources;
};
