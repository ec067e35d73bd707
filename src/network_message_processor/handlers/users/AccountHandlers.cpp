// Accounts are created and changed. The server, which listens to the engine, tells the other clients and ends
// the sessions of a user whose name, password or status no longer admits them.
#include "client_server_protocol/messages/Permissions.h"
#include "client_server_protocol/messages/Users.h"
#include "common/RandomUtil.h"
#include "common/TimeUtil.h"
#include "common/validators/PasswordInputValidator.h"
#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/NewUser.h"
#include "engine/users/TarnelUserNameInputValidator.h"
#include "engine/users/UserEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/CredentialLimit.h"
#include "network_message_processor/handlers/Families.h"

namespace handlers {
namespace {

// Creates accounts and changes stored ones, and answers each request with a ResponseError that is
// empty on success. Every change of an existing account goes through changeUser, which loads a
// copy, lets the handler's lambda alter or reject it, stamps it and stores it. The handlers differ
// mainly in that lambda. Who may call them is settled by the gates in the rows at the end. Only
// the password change looks at the requester again, to decide whether the current password must be
// proved.
constexpr int TemporaryPasswordByteCount = 16;

ResponseError userNotFound(qint64 userId)
{
    return ResponseError(EngineError::msgUserNotFoundByUserId(userId));
}

// Turns a validator's result into the form that changeUser and createUser test with hasError(): a
// default ResponseError means that the input is accepted.
ResponseError errorOf(const InputValidationResult& result)
{
    return result.m_isValid ? ResponseError() : ResponseError(result.m_message);
}

ResponseError checkNewUserName(const QString& userName, const RequestContext& context)
{
    return errorOf(TarnelUserNameInputValidator(context.engine()).validate(userName));
}

// Applies to passwords that somebody has chosen, at creation and at a change. The temporary one
// from resetPassword does not pass through here.
ResponseError checkNewPassword(const QString& password)
{
    return errorOf(PasswordInputValidator(PasswordInputValidator::Strict).validate(password));
}

// An administrator need not know the password that he replaces.
ResponseError checkCurrentPassword(const QString& password, const User& user, const RequestContext& context)
{
    // Two users are involved: the requester, whose role counts, and the user passed in, whose hash
    // is compared. They differ when one changes another's password.
    const User requester = context.engine()->userEngine()->findUserByUserId(context.userId());
    if (requester.isNull())
        return userNotFound(context.userId());
    // This holds for an administrator's own account too.
    if (requester.m_isAdmin)
        return ResponseError();
    // The length is tested first, so that an overlong input is never hashed. Unlike at login, the
    // hash itself is not accepted in place of the password.
    if (password.size() > MaxCredentialLength || User::passwordHash(password) != user.m_passwordHash)
        return ResponseError("Provided current password and real current password do not match.");
    return ResponseError();
}

// The change is made to a copy, which is stored unless the change gives an error.
template<class Change>
ResponseError changeUser(qint64 userId, const RequestContext& context, Change change)
{
    UserEngine* users = context.engine()->userEngine();
    User user = users->findUserByUserId(userId);
    if (user.isNull())
        return userNotFound(userId);
    // Leaving here drops the copy before anything is stored, so a change may alter the user first
    // and reject him afterwards, as the one in setUserName does.
    if (const ResponseError error = change(user); error.hasError())
        return error;

    // The new time is worked out from the stored one, so a change must leave this field as it was
    // loaded.
    user.m_lastModifiedUtcMillis = TimeUtil::timeOfNextChange(user.m_lastModifiedUtcMillis);
    return users->updateUser(user) ? ResponseError() : ResponseError("Cannot update user");
}

// The answer holds the hash of the password that the administrator has just chosen.
CreateUserResponse createUser(const CreateUserRequest& request, const RequestContext& context)
{
    // Both checks run before the loop starts, and the first error in the list is the one reported:
    // if name and password are both bad, the client hears of the name only. Nothing has been
    // stored by then.
    for (const ResponseError& error :
         {checkNewUserName(request.userName(), context), checkNewPassword(request.password())}) {
        if (error.hasError())
            return {request.requestId(), error};
    }

    UserEngine* users = context.engine()->userEngine();
    const User user =
        newUser(users, request.userName(), User::passwordHash(request.password()), request.userProperties());
    if (!users->createUser(user))
        return {request.requestId(), ResponseError("Cannot create user")};
    // Read back from the engine, so that the client gets the account as the engine now holds it
    // and not the local object.
    return CreateUserResponse(request.requestId(), users->findUserByUserId(user.m_userId));
}

SetUserNameResponse setUserName(const SetUserNameRequest& request, const RequestContext& context)
{
    // The name is set before it is checked. That is harmless, because an error makes changeUser
    // discard the copy.
    const auto rename = [&](User& user) {
        user.m_userName = request.userName();
        return checkNewUserName(request.userName(), context);
    };
    return {request.requestId(), changeUser(request.userId(), context, rename), request.userId()};
}

SetUserPasswordResponse setPassword(const SetUserPasswordRequest& request, const RequestContext& context)
{
    const auto change = [&](User& user) {
        // The current password is compared with the hash in the copy, so this must come before the
        // new hash is written below. Both checks are always made, and a wrong current password is
        // reported ahead of a weak new one.
        for (const ResponseError& error : {checkCurrentPassword(request.currentPassword(), user, context),
                                           checkNewPassword(request.newPassword())}) {
            if (error.hasError())
                return error;
        }
        user.m_passwordHash = User::passwordHash(request.newPassword());
        // Ends the state that resetPassword sets, whether the user or an administrator has chosen
        // the new password.
        user.m_properties.m_isUserForcedToChangeItsPassword = false;
        return ResponseError();
    };
    return {request.requestId(), changeUser(request.userId(), context, change), request.userId()};
}

ForceUserToChangeItsPasswordResponse resetPassword(const ForceUserToChangeItsPasswordRequest& request,
                                                   const RequestContext& context)
{
    // Refused for the whole server while the directory is enabled, even for an account that is
    // kept only locally.
    if (context.engine()->serverPropertyEngine()->directoryServerOptions().m_isDirectoryServerEnabled) {
        const ResponseError error("User password reset is not available when using Directory Server");
        return {request.requestId(), error, request.userId(), QString()};
    }

    // Each byte gives two hex digits, so 16 random bytes make a password of 32 characters from 0-9
    // and A-F.
    const QString password = RandomUtil::randomByteArray(TemporaryPasswordByteCount).toHex().toUpper();
    const ResponseError error = changeUser(request.userId(), context, [&](User& user) {
        user.m_passwordHash = User::passwordHash(password);
        user.m_properties.m_isUserForcedToChangeItsPassword = true;
        return ResponseError();
    });
    // The account keeps only the hash, so this answer is where the administrator learns the
    // password. If the change failed it is left out, since it would not open the account.
    return {request.requestId(), error, request.userId(), error.hasError() ? QString() : password};
}

SetUserStatusResponse setStatus(const SetUserStatusRequest& request, const RequestContext& context)
{
    const auto change = [&](User& user) {
        // Login admits only UserStatus::Active, so any other value keeps the user from logging in
        // with his password.
        user.m_status = request.userStatus();
        return ResponseError();
    };
    return {request.requestId(), changeUser(request.userId(), context, change)};
}

SetUserAdminRoleResponse setAdminRole(const SetUserAdminRoleRequest& request, const RequestContext& context)
{
    const auto change = [&](User& user) {
        // checkCurrentPassword reads this flag from the engine at each request, so a change of
        // role counts from the next password change on.
        user.m_isAdmin = request.isAdmin();
        return ResponseError();
    };
    return {request.requestId(), changeUser(request.userId(), context, change)};
}

SetPersonalGlobalPermissionsResponse setPermissions(const SetPersonalGlobalPermissionsRequest& request,
                                                    const RequestContext& context)
{
    const auto change = [&](User& user) {
        // The permissions are replaced as a whole, not merged with the former ones, so the request
        // must carry all that are to remain.
        user.m_properties.m_personalGlobalPermissions = request.personalGlobalPermissions();
        return ResponseError();
    };
    return {request.requestId(), changeUser(request.userId(), context, change)};
}

// The request carries permissions and flags as well. What is taken of it is named, so that a field added
// later is not for a user to set until somebody decides so.
void copyProfile(const UserProperties& from, UserProperties* to)
{
    // Each field is overwritten even if the request leaves it empty: a client that sends only a
    // new phone number would erase the title and the names. It must send the full profile.
    to->m_title = from.m_title;
    to->m_firstName = from.m_firstName;
    to->m_middleName = from.m_middleName;
    to->m_lastName = from.m_lastName;
    to->m_nickname = from.m_nickname;
    to->m_dateOfBirth = from.m_dateOfBirth;
    to->m_jobTitle = from.m_jobTitle;
    to->m_jobDepartment = from.m_jobDepartment;
    to->m_jobDescription = from.m_jobDescription;
    to->m_phoneNumbers = from.m_phoneNumbers;
    to->setEmailAddress(from.emailAddress());
    to->m_socialProfileUrls = from.m_socialProfileUrls;
    to->m_postalAddresses = from.m_postalAddresses;
}

SetUserProfileFieldsResponse setProfile(const SetUserProfileFieldsRequest& request,
                                        const RequestContext& context)
{
    // An unknown user is logged here and answered without an error text, whereas the other
    // handlers pass on the one from changeUser. The user found is used for this test only;
    // changeUser loads its own copy.
    if (context.engine()->userEngine()->findUserByUserId(request.userId()).isNull()) {
        qCritical().noquote() << EngineError::msgUserNotFoundByUserId(request.userId());
        return SetUserProfileFieldsResponse(request.requestId());
    }

    const auto change = [&](User& user) {
        copyProfile(request.userProfileFields(), &user.m_properties);
        return ResponseError();
    };
    return {request.requestId(), changeUser(request.userId(), context, change)};
}

} // namespace

HandlerRows accountRows()
{
    // Apart from the current password, the handlers do not ask who is calling, so a new row needs
    // a gate that fits what its handler can change.
    return {
        on(gate::adminOnly, createUser),     on(gate::adminOnly, setUserName),
        on(gate::setPassword, setPassword),  on(gate::adminOnly, resetPassword),
        on(gate::setUserStatus, setStatus),  on(gate::setAdminRole, setAdminRole),
        on(gate::adminOnly, setPermissions), on(gate::updateProfile, setProfile),
    };
}

} // namespace handlers
