// What became of a mail.
#pragma once

#include "common/EnumValue.h"

// Names the outcomes of sending a mail, and gives for each a name in a table of rows and a text to
// show. The constructor is implicit, so a plain enumerator can stand wherever an error is
// expected.
class SmtpClientError : public EnumValue<SmtpClientError>
{
public:
    enum Value : qint8 { NoError, ConnectionError, AuthError, SmtpServerError, InconsistentStateError };
    static constexpr EnumRow rows[] = {
        {NoError, "NoError"},
        {ConnectionError, "ConnectionError"},
        {AuthError, "AuthError"},
        {SmtpServerError, "SmtpServerError"},
        {InconsistentStateError, "InconsistentStateError"},
    };

    SmtpClientError(Value value = NoError) : EnumValue(value) {}

    // For an administrator. Empty for NoError.
    QString description() const
    {
        // Indexed by the value, so the texts must keep the order of the enum: AuthError is 2 and
        // takes the third.
        static constexpr const char* texts[] = {
            "",
            "Connection to SMTP server failed",
            "Authentication to SMTP server failed",
            "SMTP server internal error occurred",
            "Inconsistent state error",
        };
        return texts[value()];
    }
};
