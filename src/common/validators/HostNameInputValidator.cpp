#include "common/validators/HostNameInputValidator.h"

#include "common/validators/ValidatorTexts.h"

InputValidationResult HostNameInputValidator::validate(const QString& text) const
{
    if (const InputValidationResult length = AbstractInputValidator::validate(text); !length.m_isValid)
        return length;

    QString cleaned;
    QStringList problems;
    QChar previous;
    for (const QChar typed : text) {
        const QChar unit = typed.toLower();
        if (unit == u'.' && previous == u'.')
            problems.append(ValidatorTexts::hostNameConsecutiveDots.text());
        else if (unit.isLetter() || unit.isDigit() || QStringView(u"-:.").contains(unit))
            cleaned += unit;
        else
            problems.append(ValidatorTexts::hostNameCharacters.text());
        previous = unit;
    }
    if (cleaned.startsWith(u'.'))
        problems.append(ValidatorTexts::hostNameLeadingDot.text());
    if (cleaned.endsWith(u'.'))
        problems.append(ValidatorTexts::hostNameTrailingDot.text());
    return resultOf(cleaned, problems);
}
