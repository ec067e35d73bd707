// Accepts host names in any script and IP addresses of both versions, and offers them in lower case.
#pragma once

#include "common/validators/AbstractInputValidator.h"

class HostNameInputValidator : public AbstractInputValidator
{
public:
    HostNameInputValidator() : AbstractInputValidator(1, 253) {}

    InputValidationResult validate(const QString& text) const override;
};
