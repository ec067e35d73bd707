// One message, long and formatted, to a room whose members are all away with their phones.
#include "Figure.h"
#include "engine/messages/TextMessageEngine.h"
#include "support/LogCapture.h"
#include "support/Wait.h"
#include "support/push/PushPeer.h"
#include "support/server/TestServer.h"

#include <QDateTime>
#include <QElapsedTimer>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>

namespace {

constexpr int PhoneCount = 1'000;
constexpr double AllowedSeconds = 2;

// Needs a list that is not empty and is in order of arrival, since its last entry stands for the
// latest push.
double secondsUntilLast(const QList<PeerRequest>& pushes, qint64 startUtcMillis)
{
    return double(pushes.last().m_utcMillis - startUtcMillis) / 1000;
}

// The same requests, ready-made and all at once. Not to the paths of APNs, which would refuse all but one.
double secondsOfBareRequests(PushPeer& peer, const QList<PeerRequest>& pushes)
{
    // Has to outlive the wait below, because destroying the manager would abort requests still
    // under way.
    QNetworkAccessManager manager;
    const qint64 start = QDateTime::currentMSecsSinceEpoch();
    for (const PeerRequest& push : pushes) {
        QNetworkRequest request(peer.url("/bare"));
        request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
        manager.post(request, push.m_body);
    }
    return secondsUntilLast(peer.waitForPushes(pushes.size()), start);
}

} // namespace

FIGURE(app, pushToAbsentPhones)
{
    const LogCapture quiet;
    PushPeer peer;
    TestServer server;
    server.config().m_push = peer.config();
    // Lets the server start again with the push settings that were just put into its
    // configuration.
    server.restart();

    QList<User> members{server.addUser("author")};
    for (int i = 0; i < PhoneCount; ++i) {
        members += server.addUser(QString("user%1").arg(i));
        const ClientType type = i % 2 == 0 ? ClientType::Android : ClientType::iOS;
        // Phones alternate, 500 with Android and 500 with iOS, and the number at the end makes
        // each token unique. Each logs in and leaves at once, so its user is absent but still has
        // a device to push to.
        server.disconnect(server.logIn(members.last(), type, QString(60, u'f') + QString::number(i)));
    }
    const Room room = server.addPublicRoom(members);
    server.waitForLateEvents();

    qint64 longestPassMs = 0;
    QElapsedTimer pass;
    QTimer pulse;
    // The timer is due every millisecond but fires only when the event loop gets its turn. The
    // longest gap between two calls therefore shows how long the main thread was held up.
    pulse.callOnTimeout([&] { longestPassMs = std::max(longestPassMs, pass.restart()); });
    pass.start();
    pulse.start(1);

    // Pushes are held back by a configured delay. Counting from the end of it keeps that intended
    // wait out of the result.
    const qint64 due = QDateTime::currentMSecsSinceEpoch() + server.config().m_push.m_textMessageDelayMs;
    server.engine()->textMessageEngine()->createTextMessage(
        members.first().m_userId, room.m_roomId, /*parentTextMessageId=*/0, TextMessageType(),
        TextMarkupType::TextMarkdown, QString("**bold** & ").repeated(1000), {});
    const QList<PeerRequest> pushes = peer.waitForPushes(PhoneCount);
    // Stopped before the bare requests are made, which run in the same thread and would lengthen
    // the gaps.
    pulse.stop();

    QSet<int> connections;
    // Each open connection has a client port of its own, so the number of different ports is the
    // number of connections. Two services allow two, however many pushes there are.
    for (const PeerRequest& push : pushes)
        connections += push.m_clientPort;
    const double seconds = secondsUntilLast(pushes, due);
    report("1,000 pushes, from their due time, token and handshakes included / what is allowed", seconds,
           AllowedSeconds, "s", atMost(1));
    report("the same / their requests alone", Times{seconds, secondsOfBareRequests(peer, pushes)});
    report("their connections / the services", double(connections.size()), 2, "", atMost(1));
    report("the longest pass of the main thread meanwhile / what a ping may take", double(longestPassMs), 100,
           "ms", atMost(1));
}
