/*
 * Wraps one stored form part in a new device, or gives null for an index out of range.
 */
#include "http_server_core/HttpRequestBody.h"

std::unique_ptr<HttpMultipartPartDevice> HttpRequestBody::multipartDevice(int index) const
{
    if (index < 0 || index >= m_parts.size())
        return nullptr;
    return std::make_unique<HttpMultipartPartDevice>(m_parts[index]);
}
