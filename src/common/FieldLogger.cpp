#include "common/FieldLogger.h"

void FieldLogger::append(const char* name, const QString& suffix, const QString& value,
                         const FieldOptions& options)
{
    const QString label = options.label ? QString(options.label) : "m_" + QString(name) + suffix;
    const bool isBlank = label.isEmpty() && value.isEmpty();
    if (options.isHidden || isBlank)
        return;
    if (options.isLoggedAfterNext) {
        m_postponed = {label, value};
        return;
    }
    m_text.append(label, value);
    if (!m_postponed.first.isEmpty())
        m_text.append(m_postponed.first, m_postponed.second);
    m_postponed = {};
}
