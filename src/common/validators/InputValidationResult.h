// What a validator says of a text.
#pragma once

#include "common/Record.h"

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
