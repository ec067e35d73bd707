// Accepts a port number from 1 to 65535, in digits only.
#pragma once

#include "common/validators/AbstractInputValidator.h"

class PortNumberInputValidator : public AbstractInputValidator
{
public:
    PortNumberInputValidator() : AbstractInputValidator(1, 5) {}

    InputValidationResult validate(const QString& text) const override;

    static bool isValid(int port) { return port >= 1 && port <= 65535; }
};
