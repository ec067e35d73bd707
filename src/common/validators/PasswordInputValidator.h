// Accepts passwords of 1 to 128 characters. A weak one is reported, never refused.
#pragma once

#include "common/validators/AbstractInputValidator.h"

class PasswordInputValidator : public AbstractInputValidator
{
public:
    enum ValidationMode {
        LengthOnly, // for accounts elsewhere, such as on the mail server
        Strict,     // for our own users: printable ASCII only, and the strength as the message
    };

    explicit PasswordInputValidator(ValidationMode mode) : AbstractInputValidator(1, 128), m_mode(mode) {}

    InputValidationResult validate(const QString& text) const override;
    QString requirements() const override;

private:
    ValidationMode m_mode;
};
