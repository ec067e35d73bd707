// The started program, and clients that call, watch and share through it. Ann, Bob and Cat share a room with
// the administrator; Eve is in none.
#pragma once

#include "client_server_protocol/messages/All.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/client/UdpTestClient.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"

using namespace client_server_protocol;
using namespace testing;

using Ids = FlatSet<qint64>;

struct Device : LoggedInClient
{
    using LoggedInClient::LoggedInClient;

    // Listens, talks, watches and shows its camera in these rooms.
    void switchOn(const Ids& roomIds)
    {
        ask<SetUserIntercomSummaryRequest>(roomIds, roomIds, roomIds, roomIds);
    }
    void setEcho(bool UserSessionDiagnosticSettings::*echo);

    std::string m_name;
    std::optional<UdpTestClient> m_udp;
};

class Studio : public Test
{
protected:
    enum : qint64 { Admin = 1, Ann, Bob, Cat, Eve, Dan }; // Dan is a member who has not logged in
    static constexpr qint64 Lobby = 1;

    Studio();
    ~Studio() override;

    // A second device of Ann is named "ann2".
    Device& logIn(qint64 userId, ClientType type = ClientType::Windows, const QString& deviceToken = {});
    Device& resume(const Device& device);

    // The devices that have got such a message since the last call, once for each: "ann bob bob".
    template<class Message>
    std::string whoGot(const std::function<void(const Message&)>& inspect = {})
    {
        return namesOf([&](Device& device) {
            const QList<Message> messages = device.takeAll<Message>();
            if (inspect)
                std::ranges::for_each(messages, inspect);
            return messages.size();
        });
    }

    // The same for a frame that the device sends now. Without a room, a voice goes to those of the intercom.
    std::string whoHears(Device& speaker, qint64 roomId = -1);
    std::string whoSeesCamera(Device& sender);
    std::string whoSeesScreen(Device& publisher);

    const TemporaryDatabase data;
    const SslArgs sslArgs = writeTestCertificate(data.folder());
    ServerProgram program;
    std::deque<Device> devices;
    Device& admins;
    Device& anns;
    Device& bobs;
    Device& cats;
    Device& eves;

private:
    std::string namesOf(const std::function<qsizetype(Device&)>& countOf);
    Device& connectDevice(qint64 userId);
};
