// How a person makes his own account, if the administrator allows that. The code that he may need for it
// comes from MailHandlers.cpp.
#include "client_server_protocol/messages/SelfRegistration.h"
#include "common/validators/PasswordInputValidator.h"
#include "engine/DatabaseFailure.h"
#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/NewUser.h"
#include "engine/users/TarnelUserNameInputValidator.h"
#include "engine/users/UserEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"
#include "network_message_processor/routines/EmailAddressVerificationDataPool.h"

namespace handlers {
namespace {

bool isValidAndFree(const QString& userName, const Engine* engine)
{
    return TarnelUserNameInputValidator(engine).validate(userName).m_isValid;
}

UserSelfRegistrationRequirementsResponse requirements(const UserSelfRegistrationRequirementsRequest& request,
                                                      const RequestContext& context)
{
    const auto options = context.engine()->serverPropertyEngine()->userSelfRegistrationOptions();
    return UserSelfRegistrationRequirementsResponse(
        request.requestId(), options.m_isUserSelfRegistrationEnabled, options.m_isEmailVerificationRequired);
}

IsUserNameAvailableResponse isUserNameAvailable(const IsUserNameAvailableRequest& request,
                                                const RequestContext& context)
{
    return IsUserNameAvailableResponse(request.requestId(),
                                       isValidAndFree(request.userName(), context.engine()));
}

UserSelfRegistrationError tryToRegister(const UserSelfRegistrationRequest& request,
                                        const RequestContext& context)
{
    const auto options = context.engine()->serverPropertyEngine()->userSelfRegistrationOptions();
    if (!options.m_isUserSelfRegistrationEnabled)
        return UserSelfRegistrationError::UserSelfRegistrationDisabled;
    if (!isValidAndFree(request.userName(), context.engine()))
        return UserSelfRegistrationError::InvalidUserName;
    if (!PasswordInputValidator(PasswordInputValidator::Strict).validate(request.password()).m_isValid)
        return UserSelfRegistrationError::InvalidPassword;

    // An address that nobody has verified is not kept.
    UserProperties properties;
    if (options.m_isEmailVerificationRequired) {
        if (!context.verificationCodes()->isValid(request.userName(), request.emailAddress(),
                                                  request.verificationCode()))
            return UserSelfRegistrationError::EmailAddressVerificationFailed;
        properties.setEmailAddress(request.emailAddress());
    }

    UserEngine* users = context.engine()->userEngine();
    const User user = newUser(users, request.userName(), User::passwordHash(request.password()), properties);
    return users->createUser(user) ? UserSelfRegistrationError::NoError
                                   : UserSelfRegistrationError::CannotCreateUserInDatabase;
}

void registerUser(const UserSelfRegistrationRequest& request, const RequestContext& context,
                  Reply<UserSelfRegistrationResponse> reply)
{
    const UserSelfRegistrationError notStored = UserSelfRegistrationError::CannotCreateUserInDatabase;
    UserSelfRegistrationError error = notStored;
    catchDatabaseFailure(context.engine(), [&] { error = tryToRegister(request, context); });
    reply.send(UserSelfRegistrationResponse(request.requestId(), error),
               /*ifWritesLost=*/UserSelfRegistrationResponse(request.requestId(), notStored));
}

} // namespace

HandlerRows selfRegistrationRows()
{
    // Requests that are served before login have no rule, and the gate refuses them to whoever asks it alone.
    // This one it admits.
    HandlerRow nameCheck = beforeLogin(isUserNameAvailable);
    nameCheck.m_rule = gate::always;

    return {
        beforeLogin(requirements),
        nameCheck,
        beforeLogin(registerUser),
    };
}

} // namespace handlers
