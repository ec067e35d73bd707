// Accepts the usual ASCII form of an e-mail address. The lengths only appear in the requirements.
#pragma once

#include "common/validators/AbstractInputValidator.h"

class EmailAddressInputValidator : public AbstractInputValidator
{
public:
    EmailAddressInputValidator() : AbstractInputValidator(1, 253) {}

    InputValidationResult validate(const QString& text) const override;
};
