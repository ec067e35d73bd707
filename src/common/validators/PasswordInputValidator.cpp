#include "common/validators/PasswordInputValidator.h"

#include "common/validators/PasswordValidationMath.h"
#include "common/validators/ValidatorTexts.h"

#include <algorithm>

InputValidationResult PasswordInputValidator::validate(const QString& text) const
{
    const InputValidationResult length = AbstractInputValidator::validate(text);
    if (!length.m_isValid || m_mode == LengthOnly)
        return length;
    if (!std::ranges::all_of(text, isPrintableAscii))
        return resultOf(text, {ValidatorTexts::passwordCharacters.text()});

    const PasswordStrength strength = PasswordValidationMath::passwordStrength(text);
    return {true, text, ValidatorTexts::strength.text() + ": " + strength.displayName(),
            strength.colorName()};
}

QString PasswordInputValidator::requirements() const
{
    return ValidatorTexts::passwordRequirements.text().arg(m_minLength).arg(m_maxLength);
}
