// All routes of the web API. A new one is a function in routes/, a row in RouteTable.cpp and a section in
// docs/web-api.md.
#pragma once

#include "http_request_processor/api/ApiCall.h"
#include "http_server_core/HttpRequestMethod.h"

#include <QRegularExpression>

struct Route
{
    enum Access {
        LoggedIn,
        Anybody,
        LoggedInEvenIfApiIsOff, // the mobile clients need it
    };

    HttpRequestMethod m_method;
    QRegularExpression m_path;
    ApiCall::Step<> m_handler;
    Access m_access;

    // Runs before the body is taken, if there is one. Whoever gets his answer here sends in vain.
    ApiCall::Step<> m_judge;
};

// Nullptr if there is none.
const Route* findRoute(const HttpRequest& request);
