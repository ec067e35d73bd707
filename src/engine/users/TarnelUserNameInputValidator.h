// Accepts a well-formed user name that nobody has yet. Case matters.
#pragma once

#include "common/validators/UserNameInputValidator.h"

class Engine;

class TarnelUserNameInputValidator : public UserNameInputValidator
{
public:
    explicit TarnelUserNameInputValidator(const Engine* engine) : m_engine(engine) {}

    InputValidationResult validate(const QString& text) const override;

private:
    const Engine* m_engine;
};
