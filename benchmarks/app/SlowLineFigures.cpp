// How late a chat message comes to somebody whose line does not carry the video that he watches.
#include "Figure.h"
#include "app/SlowLine.h"
#include "app/Stage.h"
#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/ScreenSharing.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "support/client/TestClient.h"

using namespace client_server_protocol;

namespace {

constexpr qint64 BytesPerSecond = 500'000;
constexpr int FrameSize = 35'000;

// What is left over after a minute of a video that needs twice the line.
constexpr int FrameCount = 60 * BytesPerSecond / FrameSize;

constexpr double LongestDelaySeconds = 10;

void logIn(TestClient& client, int index)
{
    const QString name = Company::userNameOf(index);
    client.handshake();
    client.ask<LoginRequest>(name, /*password=*/name, ClientType::LinuxDesktop, QString(), false);
}

} // namespace

FIGURE(app, slowLine)
{
    const Company company(2, 2);
    ServerProgram server = startServer(company);
    const SlowLine line(server.port(), BytesPerSecond);
    TestClient sharer(server.port());
    TestClient viewer(line.port());
    logIn(sharer, 0);
    logIn(viewer, 1);

    // Or he would be taken for silent.
    QTimer pings;
    QObject::connect(&pings, &QTimer::timeout, [&] { viewer.send(TcpPingRequest(1, 0, 0)); });
    pings.start(10'000);

    for (int i = 0; i < FrameCount; ++i)
        sharer.ask<SendScreenVideoFrameRequest>(Company::CommonRoomId, QByteArray(FrameSize, 'x'));
    const double seconds = secondsOf([&] {
        sharer.ask(typicalMessageTo(Company::CommonRoomId));
        viewer.waitFor<TextMessageCreatedEvent>();
    });
    report("chat behind a shared screen of 8 Mbit/s on a line of 4 Mbit/s, beside the limit",
           {seconds, LongestDelaySeconds}, atMost(1));
}
