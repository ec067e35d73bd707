#include "app/GreedyMember.h"

#include "support/http/HttpTestClient.h"

#include <QElapsedTimer>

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
