/*
 * Turns a refusal into what the client receives and what the log keeps. The answer is the
 * request's own error response where one can be made, and otherwise a plain text. Quoted text is
 * cut at two lengths, the longer for the client, the shorter for the log.
 */
#include "network_message_processor/gate/Refusals.h"

#include "client_server_protocol/Request.h"
#include "model/users/User.h"

using client_server_protocol::NetworkMessage;

namespace gate {
namespace {

QString cut(const QString& text, qsizetype maxLength)
{
    // The dots come on top of the limit: 1000 gives up to 1003 characters.
    return text.size() > maxLength ? text.first(maxLength) + "..." : text;
}

} // namespace

QString quote(const NetworkMessage& message)
{
    return cut(message.toString(), MaxQuotedLength);
}

RequestResult refusalOf(const NetworkMessage& message, const QString& text)
{
    if (message.isRequest()) {
        const auto& request = static_cast<const client_server_protocol::Request&>(message);
        if (auto response =
                NetworkMessage::createErrorResponse(request, client_server_protocol::ResponseError(text)))
            return RequestResult(std::move(response));
    }
    return RequestResult(text);
}

Permission refuseUnexpected(const NetworkMessage& message)
{
    const QString complaint = "Unexpected NetworkMessage: " + quote(message);
    qWarning().noquote() << cut(complaint, MaxLoggedLength);
    return Permission::denied("PermissionManager: " + complaint);
}

void logRefusal(const Asker& asker, const NetworkMessage& message, const Permission& refusal)
{
    const QString& reason = refusal.denialReason();
    // One arg() call fills all three places, so a "%1" within a user name or a reason stays as it
    // is.
    qWarning().noquote() << QString("Permission denied, operation '%1', user '%2', denial reason: '%3'")
                                .arg(message.type().name(), asker.findUser(asker.userId()).m_userName,
                                     reason.isEmpty() ? "Not specified" : cut(reason, MaxLoggedLength));
}

} // namespace gate
