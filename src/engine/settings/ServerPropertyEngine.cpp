#include "engine/settings/ServerPropertyEngine.h"

#include "common/RandomUtil.h"
#include "engine/EngineEvents.h"
#include "storage/ServerPropertyDao.h"
#include "storage/Storage.h"

namespace {

constexpr int ServerIdSize = 16;

// A record without a default value of its own has what a null property decodes as.
template<class T>
T valueOrDefault(const ServerProperty& stored, T (ServerProperty::*decode)() const)
{
    if constexpr (requires { T::defaultValue(); }) {
        if (stored.isNull())
            return T::defaultValue();
    }
    return (stored.*decode)();
}

} // namespace

template<class T>
T ServerPropertyEngine::read(ServerPropertyType type, T (ServerProperty::*decode)() const) const
{
    std::any& value = m_valueByType[type];
    if (!value.has_value())
        value = valueOrDefault(m_storage->serverPropertyDao()->findServerPropertyByServerPropertyType(type),
                               decode);
    return std::any_cast<T>(value);
}

void ServerPropertyEngine::setServerProperty(const ServerProperty& property)
{
    ServerPropertyDao* dao = m_storage->serverPropertyDao();
    const ServerProperty stored = dao->findServerPropertyByServerPropertyType(property.m_type);
    if (stored == property)
        return;

    m_valueByType.remove(property.m_type);
    dao->insertOrReplaceServerProperty(property);
    announce(ServerPropertyChangedEngineEvent(property, stored));
}

// clang-format off
#define DEFINE_SETTING(T, getter, Name)                                                                      \
    T ServerPropertyEngine::getter() const                                                                   \
    {                                                                                                        \
        return read(ServerPropertyType::Name, &ServerProperty::to##Name);                                    \
    }                                                                                                        \
    void ServerPropertyEngine::set##Name(const T& value)                                                     \
    {                                                                                                        \
        setServerProperty(ServerProperty::from##Name(value));                                                \
    }

DEFINE_SETTING(GlobalPermissions,               basicGlobalPermissions,          BasicGlobalPermissions)
DEFINE_SETTING(RoomPermissions,                 basicPublicRoomPermissions,      BasicPublicRoomPermissions)
DEFINE_SETTING(RoomPermissions,                 basicPrivateRoomPermissions,     BasicPrivateRoomPermissions)
DEFINE_SETTING(WebApiAccessTokens,              webApiAccessTokens,              WebApiAccessTokens)
DEFINE_SETTING(ServerPushNotificationOptions,   serverPushNotificationOptions,   ServerPushNotificationOptions)
DEFINE_SETTING(DirectoryServerOptions,          directoryServerOptions,          DirectoryServerOptions)
DEFINE_SETTING(SmtpServerOptions,               smtpServerOptions,               SmtpServerOptions)
DEFINE_SETTING(UserSelfRegistrationOptions,     userSelfRegistrationOptions,     UserSelfRegistrationOptions)
DEFINE_SETTING(SelfSignedSslCertificateOptions, selfSignedSslCertificateOptions, SelfSignedSslCertificateOptions)
DEFINE_SETTING(WebClientOptions,                webClientOptions,                WebClientOptions)
// clang-format on

QByteArray ServerPropertyEngine::serverId()
{
    QByteArray id = read(ServerPropertyType::ServerId, &ServerProperty::toServerId);
    if (id.isEmpty()) {
        id = RandomUtil::randomByteArray(ServerIdSize);
        setServerId(id);
    }
    return id;
}

void ServerPropertyEngine::setServerId(const QByteArray& serverId)
{
    setServerProperty(ServerProperty::fromServerId(serverId));
}
