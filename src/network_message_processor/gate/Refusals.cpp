#include "network_message_processor/gate/Refusals.h"

#include "client_server_protocol/NetworkMessage.h"
#include "model/users/User.h"

using client_server_protocol::NetworkMessage;

namespace gate {
namespace {

QString cut(const QString& text, qsizetype maxLength)
{
    return text.size() > maxLength ? text.first(maxLength) + "..." : text;
}

} // namespace

QString quote(const NetworkMessage& message)
{
    return cut(message.toString(), MaxQuotedLength);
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
    qWarning().noquote() << QString("Permission denied, operation '%1', user '%2', denial reason: '%3'")
                                .arg(message.type().name(), asker.findUser(asker.userId()).m_userName,
                                     reason.isEmpty() ? "Not specified" : cut(reason, MaxLoggedLength));
}

} // namespace gate
