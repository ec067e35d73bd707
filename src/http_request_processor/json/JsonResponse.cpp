#include "http_request_processor/json/JsonResponse.h"

#include "client_server_protocol/ResponseError.h"
#include "http_server_core/HttpResponse.h"

#include <QJsonDocument>

namespace {

QByteArray bodyOf(QJsonObject json, HttpResponseStatusCode statusCode)
{
    json.insert(QLatin1String("httpStatusCode"), int(statusCode.value()));
    return QJsonDocument(json).toJson(QJsonDocument::Indented);
}

} // namespace

JsonResponse::JsonResponse(const QJsonObject& json)
    : m_statusCode(HttpResponseStatusCode::Ok),
      m_body(bodyOf(json, m_statusCode))
{
}

JsonResponse::JsonResponse(HttpResponseStatusCode statusCode, const QString& errorText)
    : m_statusCode(statusCode),
      m_body(bodyOf(errorText.isEmpty() ? QJsonObject() : QJsonObject{{"errorText", errorText}}, statusCode))
{
}

JsonResponse JsonResponse::noError()
{
    return QJsonObject();
}

JsonResponse JsonResponse::badRequest(const QString& errorText)
{
    return {HttpResponseStatusCode::BadRequest, errorText};
}

JsonResponse JsonResponse::unauthorized(const QString& errorText)
{
    return {HttpResponseStatusCode::Unauthorized, errorText};
}

JsonResponse JsonResponse::notFound(const QString& errorText)
{
    return {HttpResponseStatusCode::NotFound, errorText};
}

JsonResponse JsonResponse::internalServerError(const QString& errorText)
{
    return {HttpResponseStatusCode::InternalServerError, errorText};
}

JsonResponse JsonResponse::noDiskSpaceError()
{
    return internalServerError("Too little disk space on the server");
}

JsonResponse JsonResponse::pathParseError()
{
    return badRequest("Path Parse Error");
}

JsonResponse JsonResponse::wrongResponseTypeError()
{
    return badRequest("Wrong Response Type Error");
}

JsonResponse JsonResponse::jsonParseError(const QJsonParseError& error)
{
    return badRequest("JSON Parse Error: " + error.errorString());
}

JsonResponse JsonResponse::tarnelResponseError(const client_server_protocol::ResponseError& error)
{
    return badRequest("Request Error: " + error.errorText());
}

void JsonResponse::setTo(HttpResponse* response) const
{
    response->send(m_statusCode, m_body);
}
