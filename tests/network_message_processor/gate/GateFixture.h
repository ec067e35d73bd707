// The organisation on a running server, with a connection for each role that can log in.
#pragma once

#include "client_server_protocol/Request.h"
#include "client_server_protocol/Response.h"
#include "engine/Engine.h"
#include "engine/users/UserEngine.h"
#include "network_message_processor/NetworkMessageProcessor.h"
#include "support/organisation/Organisation.h"
#include "support/server/ServerFixture.h"

namespace organisation {

using namespace client_server_protocol;

// What a client is told. "Yes" stands for no refusal.
inline const QString Yes = "Permission granted.";
inline const QString No = "Permission denied.";

inline QString no(const QString& reason)
{
    return "Permission denied: " + reason + ".";
}

inline QString notIn(qint64 roomId, qint64 userId = Stranger)
{
    return no(QString("UserToRoomRelation not found by userId=%1 and roomId=%2").arg(userId).arg(roomId));
}

enum RefusedBy { ItsResponse, ServerError };

class GateFixture : public ServerFixture
{
protected:
    static constexpr std::array Roles = {Stranger, Member, Moderator, Administrator};

    GateFixture()
    {
        for (const qint64 userId : Roles)
            m_clients[userId] = &logIn(engine()->userEngine()->findUserByUserId(userId));
        settle();
    }

    TestClient& clientOf(qint64 userId) { return *m_clients.value(userId); }

    // The gate's answer alone: no handler runs.
    QString verdict(qint64 userId, const NetworkMessage& message) const
    {
        return networkMessageProcessor()->checkPermission(message, userId).displayText();
    }

    // Sends a message that must get a refusal of that form and nothing else. Gives its text.
    QString refusalOf(qint64 userId, const NetworkMessage& message, RefusedBy form)
    {
        clientOf(userId).send(message);
        const TestClient::Messages answers = clientOf(userId).takeEverything();
        if (answers.size() != 1)
            return QString("(%1 answers)").arg(answers.size());

        const NetworkMessage& answer = *answers.front();
        if (form == ServerError && answer.as<ServerErrorEvent>())
            return answer.as<ServerErrorEvent>()->explanation();
        if (form == ServerError || answer.type().value() != message.type().value() + 1)
            return answer.toString();

        const auto& response = static_cast<const Response&>(answer);
        EXPECT_EQ(response.requestId(), static_cast<const Request&>(message).requestId());
        EXPECT_EQ(response.error().errorCode(), 1);
        return response.error().errorText();
    }

    Organisation m_organisation{engine()};

private:
    QMap<qint64, TestClient*> m_clients;
};

} // namespace organisation
