#include "http_server_core/HttpMultipartPartDevice.h"

#include "http_server_core/impl/SpooledPart.h"

HttpMultipartPartDevice::HttpMultipartPartDevice(
    std::shared_ptr<const http_server_core_impl::SpooledPart> part)
    : QFile(part->path()),
      m_part(std::move(part)),
      m_params(HttpRequestParams::fromContentDisposition(m_part->headers().contentDisposition()))
{
}

HttpMultipartPartDevice::~HttpMultipartPartDevice()
{
    close();
}

const HttpHeaders& HttpMultipartPartDevice::headers() const
{
    return m_part->headers();
}
