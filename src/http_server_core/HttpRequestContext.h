// One request and the duty to answer it exactly once: a second answer is ignored, and an exception that
// passes through the work for it leaves a failure as the answer.
//
// The context is deleted from the event loop, after its response is written or its peer has gone. Work that
// goes on later is its child or holds a QPointer, and runs its steps through `run`.
#pragma once

#include "http_server_core/HttpRequest.h"
#include "http_server_core/HttpResponse.h"
#include "http_server_core/HttpSession.h"

#include <QPointer>
#include <QScopeGuard>

class HttpServer;

class HttpRequestContext : public QObject
{
    Q_OBJECT

public:
    HttpRequestContext(HttpServer* server, std::unique_ptr<HttpRequest> request);

    HttpServer* server() const { return m_server; }
    HttpRequest* request() const { return m_request.get(); }
    HttpResponse* response() { return &m_response; }

    // Whether the connection is encrypted.
    bool isSslSecured() const;

    // The one that the request's cookie names, or a new one, whose cookie the response then sets.
    HttpSession* session();
    bool hasSession() const { return m_session != nullptr; }

    // Has the rest of the request read: no body is taken before somebody asks for it. The step comes at once
    // if all is there, and also if the disk has no space for it. A request that is answered without being
    // asked for its body loses what is still to come.
    void receiveBody(const std::function<void()>& then);

    // Runs a step of the work. If it throws, the request fails and the exception goes on its way.
    template<class Step>
    void run(const Step& step)
    {
        auto failure = qScopeGuard([this] { failUnlessAnswered(); });
        step();
        failure.dismiss();
    }

    void failUnlessAnswered();

    // In place of an answer: ends the connection without a word.
    void abortConnection();

    // In place of an answer: the connection, for somebody else to read this request from it.
    QTcpSocket* releaseConnection();

signals:
    void bodyWanted();
    void bodyEnded();

    // The response may be written now.
    void responseReady();

    void connectionReleased();

protected:
    // Called when the response is sent. A subclass may hold it back, and call this version later.
    virtual void releaseResponse() { emit responseReady(); }

    // Puts a failure in place of whatever the response holds, sent or not. For one that is being held back.
    void replaceResponseByFailure();

    // Fills in a new response whose status is 500 already, without sending it.
    virtual void describeFailure(HttpResponse*) const {}

private:
    HttpServer* const m_server;
    const std::unique_ptr<HttpRequest> m_request;
    HttpResponse m_response;
    std::shared_ptr<HttpSession> m_session;
};
