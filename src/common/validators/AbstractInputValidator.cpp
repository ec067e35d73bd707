#include "common/validators/AbstractInputValidator.h"

#include "common/validators/ValidatorTexts.h"

InputValidationResult AbstractInputValidator::validate(const QString& text) const
{
    if (text.size() < m_minLength)
        return resultOf(text, {ValidatorTexts::tooShort.text().arg(m_minLength)});
    if (text.size() > m_maxLength)
        return resultOf(text, {ValidatorTexts::tooLong.text().arg(m_maxLength)});
    return resultOf(text);
}

QString AbstractInputValidator::requirements() const
{
    return ValidatorTexts::fieldRequirements.text().arg(m_minLength).arg(m_maxLength);
}

InputValidationResult AbstractInputValidator::resultOf(const QString& autoreplaceText,
                                                       const QStringList& problems)
{
    return {problems.isEmpty(), autoreplaceText, problems.value(0), QStringLiteral("#ff0000")};
}
