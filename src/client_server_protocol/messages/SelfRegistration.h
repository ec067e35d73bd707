// How a person without an account gets one. All of this works before a login.
#pragma once

#include "client_server_protocol/Message.h"

namespace client_server_protocol {

class SendEmailAddressVerificationCodeError : public EnumValue<SendEmailAddressVerificationCodeError>
{
public:
    enum Value : qint8 {
        NoError,
        UserSelfRegistrationDisabled,
        EmailAddressVerificationDisabled,
        UsernameIsAlreadyInUse,
        EmailAddressIsAlreadyInUse,
        InvalidSmtpServerOptions,
        EmailSendingError,
        TimedOut,
        UnspecifiedError,
    };
    static constexpr Value fallback = UnspecifiedError;
    static constexpr const char* unknownNumberText = "Unhandled case:";
    static constexpr EnumRow rows[] = {
        {NoError, "NoError"},
        {UserSelfRegistrationDisabled, "UserSelfRegistrationDisabled"},
        {EmailAddressVerificationDisabled, "EmailAddressVerificationDisabled"},
        {UsernameIsAlreadyInUse, "UsernameIsAlreadyInUse"},
        {EmailAddressIsAlreadyInUse, "EmailAddressIsAlreadyInUse"},
        {InvalidSmtpServerOptions, "InvalidSmtpServerOptions"},
        {EmailSendingError, "EmailSendingError"},
        {TimedOut, "TimedOut"},
        {UnspecifiedError, "UnspecifiedError"},
    };

    SendEmailAddressVerificationCodeError(Value value = NoError) : EnumValue(value) {}
};

class UserSelfRegistrationError : public EnumValue<UserSelfRegistrationError>
{
public:
    enum Value : qint8 {
        NoError,
        UserSelfRegistrationDisabled,
        InvalidUserName,
        InvalidPassword,
        EmailAddressVerificationFailed,
        CannotCreateUserInDatabase,
        UnspecifiedError,
    };
    static constexpr Value fallback = UnspecifiedError;
    static constexpr const char* unknownNumberText = "Unhandled case:";
    static constexpr EnumRow rows[] = {
        {NoError, "NoError"},
        {UserSelfRegistrationDisabled, "UserSelfRegistrationDisabled"},
        {InvalidUserName, "InvalidUserName"},
        {InvalidPassword, "InvalidPassword"},
        {EmailAddressVerificationFailed, "EmailAddressVerificationFailed"},
        {CannotCreateUserInDatabase, "CannotCreateUserInDatabase"},
        {UnspecifiedError, "UnspecifiedError"},
    };

    UserSelfRegistrationError(Value value = NoError) : EnumValue(value) {}
};

REQUEST(UserSelfRegistrationRequirementsRequest);
BARE_RESPONSE(UserSelfRegistrationRequirementsResponse, (bool, isUserSelfRegistrationEnabled),
              (bool, isEmailVerificationRequired));

REQUEST(IsUserNameAvailableRequest, (QString, userName));
BARE_RESPONSE(IsUserNameAvailableResponse, (bool, isUserNameAvailable));

REQUEST(SendEmailAddressVerificationCodeRequest, (QString, userName), (QString, emailAddress));
BARE_RESPONSE(SendEmailAddressVerificationCodeResponse,
              (SendEmailAddressVerificationCodeError, sendEmailAddressVerificationCodeError),
              (QString, errorString));

REQUEST(CheckEmailAddressVerificationCodeRequest, (QString, userName), (QString, emailAddress),
        (Secret<QString>, verificationCode));
BARE_RESPONSE(CheckEmailAddressVerificationCodeResponse, (bool, isVerificationCodeValid));

REQUEST(UserSelfRegistrationRequest, (QString, userName), (Secret<QString>, password),
        (QString, emailAddress), (Secret<QString>, verificationCode));
BARE_RESPONSE(UserSelfRegistrationResponse, (UserSelfRegistrationError, userSelfRegistrationError));

} // namespace client_server_protocol
