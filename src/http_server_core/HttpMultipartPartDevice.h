// One part of a multipart body, as a closed file with the part's headers. The file stays on disk for as long
// as the request or any device of the part lives.
#pragma once

#include "http_server_core/HttpHeaders.h"
#include "http_server_core/HttpRequestParams.h"

#include <QFile>

#include <memory>

namespace http_server_core_impl {
class SpooledPart;
}

class HttpMultipartPartDevice : public QFile
{
public:
    explicit HttpMultipartPartDevice(std::shared_ptr<const http_server_core_impl::SpooledPart> part);
    ~HttpMultipartPartDevice() override;

    const HttpHeaders& headers() const;

    // Those of its "Content-Disposition", parsed anew: a client can make them many.
    HttpRequestParams params() const;

private:
    const std::shared_ptr<const http_server_core_impl::SpooledPart> m_part;
};
