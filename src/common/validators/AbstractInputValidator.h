// The base of the checks of one line that a person typed. By itself it checks the length, in UTF-16 units.
//
//     const InputValidationResult result = UserNameInputValidator().validate(userName);
//     if (!result.m_isValid)
//         return refuse(result.m_message);
#pragma once

#include "common/Record.h"

// What a validator says of a text.
struct InputValidationResult : Record<InputValidationResult>
{
    bool m_isValid = false;
    QString m_autoreplaceText; // the input, cleaned up. Of a password it is the password: do not log that
    QString m_message;         // the first problem found; of a valid password, its strength
    QString m_color;           // "#rrggbb", in which to show the message

    InputValidationResult() = default;
    InputValidationResult(bool isValid, const QString& autoreplaceText, const QString& message,
                          const QString& color)
        : m_isValid(isValid),
          m_autoreplaceText(autoreplaceText),
          m_message(message),
          m_color(color)
    {
    }

    FIELDS(m_isValid, m_autoreplaceText, m_message, m_color)
};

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
