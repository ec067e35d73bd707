#include "http_server_core/HttpMultipartPartDevice.h"

#include "http_server_core/impl/SpooledPart.h"

HttpMultipartPartDevice::HttpMultipartPartDevice(
    std::shared_ptr<const http_server_core_impl::SpooledPart> part)
    : QFile(part->path()),
      m_part(std::move(part))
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

HttpRequestParams HttpMultipartPartDevice::params() const
{
    return HttpRequestParams::fromContentDisposition(headers().contentDisposition());
}
