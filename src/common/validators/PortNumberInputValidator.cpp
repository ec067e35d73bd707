#include "common/validators/PortNumberInputValidator.h"

#include "common/validators/ValidatorTexts.h"

InputValidationResult PortNumberInputValidator::validate(const QString& text) const
{
    if (const InputValidationResult length = AbstractInputValidator::validate(text); !length.m_isValid)
        return length;

    const QString digits = QString(text).removeIf([](QChar unit) { return !unit.isDigit(); });
    if (digits.size() != text.size())
        return resultOf(digits, {ValidatorTexts::portNumberCharacters.text()});
    if (!isValid(digits.toInt())) // digits of other scripts read as 0
        return resultOf(digits, {ValidatorTexts::portNumberRange.text()});
    return resultOf(digits);
}
