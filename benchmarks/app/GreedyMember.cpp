/*
 * Measures how long a bystander waits during two jobs that one request of a crowd does not cover:
 * a GET over HTTP, and a user's deletion, which goes on after its answer. In both, a Bystander is
 * set up before the work and reports its longest ping after it. An unexpected HTTP status, or a
 * user who does not disappear in time, ends the program.
 */
#include "app/GreedyMember.h"

#include "client_server_protocol/messages/Users.h"
#include "support/http/HttpTestClient.h"

#include <QElapsedTimer>

using namespace client_server_protocol;

void reportGetting(ServerProgram& server, Who who, const QString& path)
{
    HttpTestClient client(server.port());
    const QByteArray credentials =
        Company::userNameOf(who).toUtf8() + ':' + Company::userNameOf(who).toUtf8();
    client.setHeader("Authorization", "Basic " + credentials.toBase64());

    Bystander bystander(server.port());
    QElapsedTimer timer;
    timer.start();
    const HttpAnswer answer = client.get("/api/v1/" + path);
    if (answer.m_status != 200)
        qFatal("Unexpected answer: %s", qPrintable(answer.toString()));
    bystander.reportLongestPing(QString("GET %1 (answered after %2 ms)").arg(path).arg(timer.elapsed()));
}

void reportDeleting(const Company& company, ServerProgram& server, Crowd& crowd, const QString& title,
                    qint64 userId)
{
    Bystander bystander(server.port());
    // Only the administrator sends something. The others are done with whatever reaches them
    // first, so the run also waits until each has heard from the server.
    crowd.run(
        [&](Crowd::Client& client) {
            if (client.index() == Admin)
                client.send(SetUserStatusRequest(1, userId, UserStatus::DeletionInProgress));
        },
        [](Crowd::Client& client, const Crowd::Arrival& arrival) {
            return client.index() != Admin || arrival.is<SetUserStatusResponse>();
        });
    const auto isGone = [&] {
        std::ignore = waitUntil([] { return false; }, /*timeoutMs=*/200); // the server waits for each query
        return company.query(QString("SELECT * FROM USER WHERE USER_ID = %1").arg(userId)).isEmpty();
    };
    if (!waitUntil(isGone))
        qFatal("The user was not deleted.");
    bystander.reportLongestPing(title);
}
