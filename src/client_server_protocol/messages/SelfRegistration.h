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

REQUEST(IsUserNameAvailableRequest, (QString, userName, .limit = SizeLimit::OnlyCompared));
BARE_RESPONSE(IsUserNameAvailableResponse, (bool, isUserNameAvailable));

REQUEST(SendEmailAddressVerificationCodeRequest, (QString, userName, .limit = SizeLimit::JudgedByHandler),
        (QString, emailAddress, .limit = SizeLimit::JudgedByHandler));
BARE_RESPONSE(SendEmailAddressVerificationCodeResponse,
              (SendEmailAddressVerificationCodeError, sendEmailAddressVerificationCodeError),
              (QString, errorString));

REQUEST(CheckEmailAddressVerificationCodeRequest, (QString, userName, .limit = SizeLimit::OnlyCompared),
        (QString, emailAddress, .limit = SizeLimit::OnlyCompared),
        (Secret<QString>, verificationCode, .limit = SizeLimit::OnlyCompared));
BARE_RESPONSE(CheckEmailAddressVerificationCodeResponse, (bool, isVerificationCodeValid));

// The address is stored only if it is the one that a code was sent to.
REQUEST(UserSelfRegistrationRequest, (QString, userName, .limit = SizeLimit::JudgedByHandler),
        (Secret<QString>, password, .limit = SizeLimit::JudgedByHandler),
        (QString, emailAddress, .limit = SizeLimit::OnlyCompared),
        (Secret<QString>, verificationCode, .limit = SizeLimit::OnlyCompared));
BARE_RESPONSE(UserSelfRegistrationResponse, (UserSelfRegistrationError, userSelfRegistrationError));

} // namespace client_server_protocol
