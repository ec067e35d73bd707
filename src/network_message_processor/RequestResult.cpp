/*
 * Renders both fields as text, writing "nullptr" where no response is held, as with an error text.
 */
#include "network_message_processor/RequestResult.h"

#include "common/ToStringHelper.h"

QString RequestResult::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append("m_response", m_response ? m_response->toString() : "nullptr")
        .append(LOG_PAIR(m_errorText))
        .toString();
}
