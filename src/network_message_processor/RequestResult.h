// What comes back for a message: a response, or where there is none that could say what went wrong, a text.
#pragma once

#include "client_server_protocol/Response.h"

#include <functional>

struct RequestResult
{
    explicit RequestResult(std::shared_ptr<const client_server_protocol::Response> response)
        : m_response(std::move(response))
    {
    }
    explicit RequestResult(const QString& errorText) : m_errorText(errorText) {}

    QString toString() const;

    std::shared_ptr<const client_server_protocol::Response> m_response;
    QString m_errorText;
};

// Called on the main thread, perhaps long after the request: it has to look whether those it serves are still
// there. It must not throw.
using ResultReceiver = std::function<void(const RequestResult&)>;
