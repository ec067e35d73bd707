/*
 * Answers requests for the web client's files. The path is first held against a fixed form, then
 * "/" is turned into the start page, and the content comes from the directory if one is set, else
 * from the archive unpacked in memory. Either way the answer is the content with the type that the
 * path's ending gives, or an error status.
 */
#include "http_request_processor/web_client/StaticHtmlRequestHandler.h"

#include "common/files/ZipUtil.h"
#include "http_server_core/HttpRequestContext.h"

#include <QDir>
#include <QRegularExpression>
#include <QResource>

namespace {

bool isWebClientPath(const QString& path)
{
    // The whole path has to match: "/" passes, "/my page.html" does not, since \S+ takes no white
    // space.
    static const QRegularExpression pattern(QRegularExpression::anchoredPattern(R"(/|\S+.(html|js|css|ico))"),
                                            QRegularExpression::UseUnicodePropertiesOption);
    return pattern.match(path).hasMatch();
}

// Browsers run no module that has no type. Pages and scripts tell their character set themselves.
QString typeOf(const QString& path)
{
    if (path.endsWith(u".html"))
        return "text/html";
    if (path.endsWith(u".js"))
        return "text/javascript";
    return path.endsWith(u".css") ? "text/css" : "image/x-icon";
}

QByteArray wrapBodyHtml(const QString& html)
{
    return "<html>\r\n<body>\r\n" + html.toUtf8() + "\r\n</body>\r\n</html>\r\n";
}

} // namespace

QByteArray WebClientSources::fileData(const QString& path)
{
    if (m_files.isEmpty()) {
        const QResource archive(":/http_request_processor_impl/tarnel_web_client.zip");
        if (!ZipUtil::extractToMemory(archive.uncompressedData(), &m_files))
            return {};
    }
    // "/index.html" is looked up as "tarnel_web_client/index.html". An unknown name gives an empty
    // array.
    return m_files.value("tarnel_web_client" + path);
}

void StaticHtmlRequestHandler::handle(HttpRequestContext* context)
{
    const QString& path = context->request()->path();
    if (!isWebClientPath(path))
        return context->response()->send(HttpResponseStatusCode::NotFound);

    const QString filePath = path == "/" ? "/index.html" : path;
    if (m_webRootDir.isEmpty())
        sendFromArchive(filePath, context->response());
    else
        sendFromDirectory(filePath, context->response());
}

void StaticHtmlRequestHandler::sendFromDirectory(const QString& path, HttpResponse* response) const
{
    QString root = QDir::cleanPath(QDir(m_webRootDir).absolutePath());
    // The slash keeps neighbours out of the comparison below: with the root "/srv/web/", the path
    // "/../web2/a.js" becomes "/srv/web2/a.js" and is refused, though it begins with "/srv/web".
    // The root "/" has its slash already.
    if (!root.endsWith('/'))
        root += '/';
    const QString filePath = QDir::cleanPath(root + path);
    if (!filePath.startsWith(root) || !QFileInfo(filePath).isFile()) {
        return response->send(
            HttpResponseStatusCode::NotFound,
            wrapBodyHtml("Resource not found: " + path.toHtmlEscaped() + "<br/>" + filePath.toHtmlEscaped()));
    }

    auto file = std::make_unique<QFile>(filePath);
    if (!file->open(QIODevice::ReadOnly))
        return response->send(HttpResponseStatusCode::InternalServerError,
                              wrapBodyHtml("Cannot read file: " + filePath.toHtmlEscaped()));
    // Set only once the file is open, so that the error pages above do not get the type of the
    // file.
    response->setContentType(typeOf(path));
    response->send(std::move(file));
}

void StaticHtmlRequestHandler::sendFromArchive(const QString& path, HttpResponse* response)
{
    const QByteArray bytes = m_sources.fileData(path);
    // An empty file counts as missing too, and so does every file if the archive cannot be
    // unpacked.
    if (bytes.isEmpty())
        return response->send(HttpResponseStatusCode::NotFound, "Resource not found: " + path.toUtf8());
    response->setContentType(typeOf(path));
    response->send(bytes);
}
