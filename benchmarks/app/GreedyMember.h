// One member owns a great many of something and does what anybody may do. Does a bystander wait for him?
//
//     Crowd crowd(server.port(), WhoCount);
//     logIn(crowd);
//     reportAsking(server, crowd, Owner, "chart", UsersToRoomsChartRequest(1, QByteArray()));
#pragma once

#include "app/Bystander.h"
#include "app/Stage.h"
#include "client_server_protocol/messages/Pings.h"
#include "support/Wait.h"
#include "support/client/ResponseTo.h"

// Client 0 owns everything, client 1 is an administrator, and client 2 has joined lately.
enum Who { Owner, Admin, Newcomer, WhoCount };

inline qint64 userIdOf(Who who)
{
    return who + 1;
}

// What follows the answer counts as well: the clients are told to synchronise.
template<class Q>
void reportAsking(ServerProgram& server, Crowd& crowd, Who who, const QString& title, const Q& request)
{
    Bystander bystander(server.port());
    const double seconds = crowd.run(
        [&](Crowd::Client& client) { client.index() == who ? client.send(request) : sendPing(client); },
        [&](Crowd::Client& client, const Crowd::Arrival& arrival) {
            return client.index() == who ? arrival.is<ResponseTo<Q>>()
                                         : arrival.is<client_server_protocol::TcpPingResponse>();
        });
    std::ignore = waitUntil([] { return false; }, /*timeoutMs=*/700);
    bystander.reportLongestPing(QString("%1 (answered after %2 ms)").arg(title).arg(int(seconds * 1000)));
}

// The same over the web.
void reportGetting(ServerProgram& server, Who who, const QString& path);

// The user goes a second after the answer, and may take long.
void reportDeleting(const Company& company, ServerProgram& server, Crowd& crowd, const QString& title,
                    qint64 userId);
