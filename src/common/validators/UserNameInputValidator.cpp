#include "common/validators/UserNameInputValidator.h"

#include "common/validators/ValidatorTexts.h"

InputValidationResult UserNameInputValidator::validate(const QString& text) const
{
    if (const InputValidationResult length = AbstractInputValidator::validate(text); !length.m_isValid)
        return length;

    const QString cleaned = QString(text).removeIf(std::not_fn(isPrintableAscii)).toLower();
    if (cleaned.size() != text.size())
        return resultOf(cleaned, {ValidatorTexts::userNameCharacters.text()});
    return resultOf(cleaned);
}

QString UserNameInputValidator::requirements() const
{
    return ValidatorTexts::userNameRequirements.text().arg(m_minLength).arg(m_maxLength);
}
