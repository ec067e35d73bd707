// The base of the checks of one line that a person typed. By itself it checks the length, in UTF-16 units.
//
//     const InputValidationResult result = UserNameInputValidator().validate(userName);
//     if (!result.m_isValid)
//         return refuse(result.m_message);
#pragma once

#include "common/validators/InputValidationResult.h"

class AbstractInputValidator
{
public:
    AbstractInputValidator(int minLength, int maxLength) : m_minLength(minLength), m_maxLength(maxLength) {}
    virtual ~AbstractInputValidator() = default;

    virtual InputValidationResult validate(const QString& text) const;

    // The rules in words, for help screens.
    virtual QString requirements() const;

protected:
    // Valid when there is no problem, otherwise invalid with the first.
    static InputValidationResult resultOf(const QString& autoreplaceText, const QStringList& problems = {});

    // The space does not count as printable.
    static bool isPrintableAscii(QChar unit) { return unit.unicode() >= 33 && unit.unicode() <= 126; }

    const int m_minLength;
    const int m_maxLength;
};
