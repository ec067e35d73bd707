#include "client_server_protocol/messages/Users.h"

QString UserToImport::toString() const
{
    ToStringHelper text = ToStringHelper::forMethod(Q_FUNC_INFO);
    text.append("m_isNull", m_isNull);
    text.append("m_userName", m_userName);
    text.append("m_password.size()", m_password.size());
    text.append("m_userStatus", int(m_userStatus.value()));
    text.append("m_isAdmin", m_isAdmin);
    text.append("m_properties", m_properties);
    text.append("m_regularInRooms", m_regularInRooms);
    text.append("m_moderatorInRooms", m_moderatorInRooms);
    return text.toString();
}
