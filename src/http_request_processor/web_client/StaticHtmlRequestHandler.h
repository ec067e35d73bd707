// Serves the pages, scripts, style sheets and icons of the web client, to anybody: from a directory, or
// without one from the archive in the program. Everything else is not found.
#pragma once

#include <QMap>
#include <QString>

class HttpRequestContext;
class HttpResponse;

// The files of the web client that are built into the program, as a ZIP archive that is unpacked when the
// first of them is asked for.
class WebClientSources
{
public:
    // The path begins with "/". Empty if there is no such file.
    QByteArray fileData(const QString& path);

private:
    QMap<QString, QByteArray> m_files;
};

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
