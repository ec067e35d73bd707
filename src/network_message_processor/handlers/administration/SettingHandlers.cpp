// The settings of the whole server and its basic permissions are read and replaced. Nothing is checked here:
// whoever uses a setting reads it afresh and judges it then. Clients hear of a change from the server.
#include "client_server_protocol/messages/Permissions.h"
#include "client_server_protocol/messages/ServerOptions.h"
#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "model/settings/WithoutSecret.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"

namespace handlers {
namespace {

using Settings = ServerPropertyEngine;

template<class Q, class R, auto Getter>
R read(const Q& request, const RequestContext& context)
{
    return R(request.requestId(), (context.engine()->serverPropertyEngine()->*Getter)());
}

template<class Q, class R, auto Getter>
R readWithoutSecret(const Q& request, const RequestContext& context)
{
    return R(request.requestId(), withoutSecret((context.engine()->serverPropertyEngine()->*Getter)()));
}

template<class Q, class R, auto Field, auto Setter>
R replace(const Q& request, const RequestContext& context)
{
    (context.engine()->serverPropertyEngine()->*Setter)((request.*Field)());
    return R(request.requestId());
}

// The client has not been given the password, so it says whether it brings a new one.
SetDirectoryServerOptionsResponse setDirectoryOptions(const SetDirectoryServerOptionsRequest& request,
                                                      const RequestContext& context)
{
    Settings* settings = context.engine()->serverPropertyEngine();
    DirectoryServerOptions options = request.directoryServerOptions();
    options.m_isNull = false;
    if (!request.changeAdminPassword())
        options.m_adminPassword = settings->directoryServerOptions().m_adminPassword;
    settings->setDirectoryServerOptions(options);
    return SetDirectoryServerOptionsResponse(request.requestId());
}

// Nor has it been given the private key. An empty one keeps the stored one.
SetServerPushNotificationOptionsResponse
setPushOptions(const SetServerPushNotificationOptionsRequest& request, const RequestContext& context)
{
    Settings* settings = context.engine()->serverPropertyEngine();
    ServerPushNotificationOptions options = request.serverPushNotificationOptions();
    if (options.m_customPushOptionsForAndroid.m_privateKey.isEmpty()) {
        ServerPushNotificationOptions::setPrivateKeyInCustomPushOptionsForAndroid(
            settings->serverPushNotificationOptions().m_customPushOptionsForAndroid.m_privateKey, &options);
    }
    settings->setServerPushNotificationOptions(options);
    return SetServerPushNotificationOptionsResponse(request.requestId());
}

} // namespace

// The messages of a setting, and the engine's functions for it, are all called after it.
// clang-format off
#define READ(Name, name)                read<Name##Request, Name##Response, &Settings::name>
#define READ_WITHOUT_SECRET(Name, name) readWithoutSecret<Name##Request, Name##Response, &Settings::name>
#define REPLACE(Name, name) \
    replace<Set##Name##Request, Set##Name##Response, &Set##Name##Request::name, &Settings::set##Name>

HandlerRows settingRows()
{
    return {
        on(gate::always,    READ(BasicGlobalPermissions, basicGlobalPermissions)),
        on(gate::adminOnly, REPLACE(BasicGlobalPermissions, basicGlobalPermissions)),
        on(gate::always,    READ(BasicPublicRoomPermissions, basicPublicRoomPermissions)),
        on(gate::adminOnly, REPLACE(BasicPublicRoomPermissions, basicPublicRoomPermissions)),
        on(gate::always,    READ(BasicPrivateRoomPermissions, basicPrivateRoomPermissions)),
        on(gate::adminOnly, REPLACE(BasicPrivateRoomPermissions, basicPrivateRoomPermissions)),

        on(gate::adminOnly, READ_WITHOUT_SECRET(DirectoryServerOptions, directoryServerOptions)),
        on(gate::adminOnly, setDirectoryOptions),
        on(gate::adminOnly, READ_WITHOUT_SECRET(ServerPushNotificationOptions, serverPushNotificationOptions)),
        on(gate::adminOnly, setPushOptions),
        on(gate::adminOnly, READ(SmtpServerOptions, smtpServerOptions)),
        on(gate::adminOnly, REPLACE(SmtpServerOptions, smtpServerOptions)),
        on(gate::adminOnly, READ(UserSelfRegistrationOptions, userSelfRegistrationOptions)),
        on(gate::adminOnly, REPLACE(UserSelfRegistrationOptions, userSelfRegistrationOptions)),
        on(gate::adminOnly, READ(WebClientOptions, webClientOptions)),
        on(gate::adminOnly, REPLACE(WebClientOptions, webClientOptions)),
    };
}
// clang-format on

} // namespace handlers
