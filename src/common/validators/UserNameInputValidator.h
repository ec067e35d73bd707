// Accepts 1 to 128 printable ASCII characters without a space, and offers them in lower case. Whether the
// name is taken is the engine's question.
#pragma once

#include "common/validators/AbstractInputValidator.h"

class UserNameInputValidator : public AbstractInputValidator
{
public:
    UserNameInputValidator() : AbstractInputValidator(1, 128) {}

    InputValidationResult validate(const QString& text) const override;
    QString requirements() const override;
};
