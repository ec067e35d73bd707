// The one shape of the web API's answers: an indented object with "httpStatusCode", and beside it either
// what was asked for or "errorText".
#pragma once

#include "http_server_core/HttpResponseStatusCode.h"

#include <QJsonObject>

class HttpResponse;
struct QJsonParseError;

namespace client_server_protocol {
class ResponseError;
}

class JsonResponse
{
public:
    static inline const QString ContentType = QStringLiteral("application/json");

    // Makes the text at once, on whichever thread calls it.
    JsonResponse(const QJsonObject& json);
    JsonResponse(HttpResponseStatusCode statusCode, const QString& errorText);

    static JsonResponse noError();
    static JsonResponse badRequest(const QString& errorText);
    static JsonResponse unauthorized(const QString& errorText);
    static JsonResponse notFound(const QString& errorText = {});
    static JsonResponse internalServerError(const QString& errorText);
    static JsonResponse noDiskSpaceError();
    static JsonResponse pathParseError();
    static JsonResponse wrongResponseTypeError();
    static JsonResponse jsonParseError(const QJsonParseError& error);
    static JsonResponse tarnelResponseError(const client_server_protocol::ResponseError& error);

    bool isOk() const { return m_statusCode == HttpResponseStatusCode::Ok; }
    const QByteArray& body() const { return m_body; }

    // Sends it.
    void setTo(HttpResponse* response) const;

private:
    HttpResponseStatusCode m_statusCode;
    QByteArray m_body;
};
