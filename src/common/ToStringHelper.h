// Builds the log text of a value: a class name, then name=value pairs in brackets. Records, messages and
// events get theirs from their fields; a class whose text differs from its fields writes it so:
//
//     return ToStringHelper::forMethod(Q_FUNC_INFO)
//         .append(LOG_PAIR(m_isNull))
//         .append(LOG_PAIR(m_data.size()))
//         .toString();
//
// That gives "QString Picture[m_data.size()=3]", or "QString Picture[Null]".
#pragma once

#include "common/LogText.h"

// A value under the name of the expression that gives it.
#define LOG_PAIR(expression) QStringLiteral(#expression), (expression)

class ToStringHelper
{
public:
    // The pairs of a base class's text come first.
    explicit ToStringHelper(const QString& className, const QString& baseText = QString());

    // Takes the class name from the signature of a method.
    static ToStringHelper forMethod(const char* signature, const QString& baseText = QString());

    // What stands between the outer brackets of a finished text; any other text as it is.
    static QString extractToStringBody(const QString& text);

    // A first pair "m_isNull" or "isNull()" is not printed: it decides whether "Null" stands for all others.
    ToStringHelper& append(const QString& name, const QString& value);
    ToStringHelper& append(const QString& name, const char* value);

    template<class T>
    ToStringHelper& append(const QString& name, const T& value)
    {
        return append(name, logText(value));
    }

    QString toString() const;

private:
    QString m_className;
    QString m_body;
    bool m_hasPairs = false;
    bool m_isNull = false;
};
