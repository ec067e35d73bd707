// The server-wide settings. One that was never set has its default, and a setter writes and announces only
// what differs from the stored bytes. Reading is cheap: a value is decoded once.
#pragma once

#include "engine/SubEngine.h"
#include "model/settings/ServerProperty.h"

#include <QHash>

#include <any>

class ServerPropertyEngine : public SubEngine
{
public:
    using SubEngine::SubEngine;

    // The storedServerId. When there is none yet, one is made and stored.
    QByteArray serverId();

    void forgetKeptAnswers() { m_valueByType.clear(); }

    // For each row of SERVER_PROPERTIES, smtpServerOptions and setSmtpServerOptions and so on.
    // clang-format off
#define SETTING_FUNCTIONS(code, Name, getter, T)                                                             \
    T getter() const;                                                                                        \
    void set##Name(const T& value);
    SERVER_PROPERTIES(SETTING_FUNCTIONS)
#undef SETTING_FUNCTIONS
    // clang-format on

private:
    template<class T>
    T read(ServerPropertyType type, T (ServerProperty::*decode)() const) const;
    void setServerProperty(const ServerProperty& property);

    mutable QHash<ServerPropertyType, std::any> m_valueByType;
};
