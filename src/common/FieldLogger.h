#pragma once

#include "common/FieldList.h"
#include "common/LogText.h"
#include "common/ToStringHelper.h"

// Appends the fields of a FIELD_LIST to a log text.
class FieldLogger
{
public:
    explicit FieldLogger(const ToStringHelper& text) : m_text(text) {}

    template<class T>
    void operator()(const T& value, const char* name, const FieldOptions& options)
    {
        if constexpr (requires { value.size(); }) {
            if (options.sizeAs) {
                append(name, "." + QString(options.sizeAs), QString::number(value.size()), options);
                return;
            }
        }
        append(name, logSuffix<T>, logText(value), options);
    }

    QString toString() const { return m_text.toString(); }

private:
    void append(const char* name, const QString& suffix, const QString& value, const FieldOptions& options);

    ToStringHelper m_text;
    std::pair<QString, QString> m_postponed;
};
