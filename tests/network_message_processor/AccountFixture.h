// What the tests of accounts and settings stand on: the people of the ConversationFixture, and Root, an
// administrator who is in no room.
#pragma once

#include "ConversationFixture.h"
#include "client_server_protocol/messages/Sessions.h"
#include "client_server_protocol/messages/Users.h"
#include "engine/settings/ServerPropertyEngine.h"

class AccountFixture : public ConversationFixture
{
protected:
    AccountFixture() { settle(); }

    UserEngine* users() const { return engine()->userEngine(); }
    ServerPropertyEngine* settings() const { return engine()->serverPropertyEngine(); }
    User storedUser(const User& user) const { return users()->findUserByUserId(user.m_userId); }

    LoginResponseStatus tryLogin(const QString& userName, const QString& password)
    {
        TestClient& client = connectClient();
        const auto response = client.ask<LoginRequest>(userName, password, ClientType::Windows, "", false);
        disconnect(client);
        return response.status();
    }

    const User root = addAdmin("root");
    TestClient& roots = logIn(root);
};
