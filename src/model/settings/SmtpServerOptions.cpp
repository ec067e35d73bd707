/*
 * Supplies the default mail settings and checks whether a set of them is complete enough to send
 * with.
 */
#include "model/settings/SmtpServerOptions.h"

#include "common/validators/EmailAddressInputValidator.h"
#include "common/validators/HostNameInputValidator.h"
#include "common/validators/PasswordInputValidator.h"
#include "common/validators/PortNumberInputValidator.h"
#include "common/validators/UserNameInputValidator.h"

namespace {

constexpr quint16 MailSubmissionPort = 587;

} // namespace

const SmtpServerOptions& SmtpServerOptions::defaultValue()
{
    // Built once, on the first call, and shared by reference afterwards. The defaults are not
    // null, although just the port differs from a fresh record.
    static const SmtpServerOptions defaults = [] {
        SmtpServerOptions options;
        options.m_isNull = false;
        options.m_smtpServerPort = MailSubmissionPort;
        return options;
    }();
    return defaults;
}

bool SmtpServerOptions::isValidForEmailing() const
{
    // Stops at the first part that fails. The password is checked for length alone, and the
    // display name and the two connection flags play no part.
    return HostNameInputValidator().validate(m_smtpServerHost).m_isValid
           && PortNumberInputValidator::isValid(m_smtpServerPort)
           && UserNameInputValidator().validate(m_userName).m_isValid
           && PasswordInputValidator(PasswordInputValidator::LengthOnly).validate(m_password).m_isValid
           && EmailAddressInputValidator().validate(m_senderEmail).m_isValid;
}
