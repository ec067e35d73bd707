// An HTTP server on a port of its own. It answers "/echo" with the request's body, and leaves all other paths
// to the test's `m_handle`.
#pragma once

#include "http_server_core/HttpServer.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/client/TestCertificate.h"
#include "support/http/HttpTestClient.h"

#include <QSslKey>

class ServedTest : public testing::TestWithParam<HttpTestClient::Transport>
{
protected:
    ServedTest() { restart({}); }

    void restart(const HttpLimits& limits, HttpServer::Dispatch dispatch = HttpServer::Dispatch::AfterBody)
    {
        m_server = std::make_unique<HttpServer>(dispatch, limits);
        QObject::connect(m_server.get(), &HttpServer::httpRequest, [this](HttpRequestContext* context) {
            if (context->request()->path() != "/echo")
                return m_handle(context);
            context->receiveBody(
                [context] { context->response()->send(context->request()->body()->data()); });
        });

        const TestCertificate certificate;
        if (GetParam() == HttpTestClient::Plain)
            m_server->startHttpListener("127.0.0.1", 0);
        else
            m_server->startHttpsListener("127.0.0.1", 0, QSslCertificate(certificate.m_certificatePem),
                                         QSslKey(certificate.m_privateKeyPem, QSsl::Ec));
    }

    HttpTestClient connect() const { return HttpTestClient(m_server->listenerPort(), GetParam()); }

    static bool isServed(HttpTestClient& client)
    {
        return client.ask("POST", "/echo", {}, "hi").m_body == "hi";
    }
    bool isNewcomerServed() const
    {
        HttpTestClient client = connect();
        return isServed(client);
    }

    LogCapture m_log;
    QPointer<HttpRequestContext> m_unanswered;
    std::function<void(HttpRequestContext*)> m_handle = [this](auto* context) { m_unanswered = context; };
    std::unique_ptr<HttpServer> m_server;
};

#define WITH_AND_WITHOUT_TLS(Suite)                                                                          \
    using Suite = ServedTest;                                                                                \
    INSTANTIATE_TEST_SUITE_P(                                                                                \
        , Suite, testing::Values(HttpTestClient::Tls, HttpTestClient::Plain),                                \
        [](const auto& info) { return info.param == HttpTestClient::Tls ? "tls" : "plain"; })
