// What one camera costs the real server when a hundred watch it.
#include "Figure.h"
#include "app/Stage.h"
#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/Presence.h"
#include "client_server_protocol/messages/Video.h"
#include "common/RandomUtil.h"
#include "support/client/TestClient.h"

#include <thread>

using namespace client_server_protocol;
using namespace std::chrono_literals;

namespace {

constexpr int WatcherCount = 100;
// At about 30 frames a second, 45 frames make a turn of 1.5 seconds.
constexpr int FramesPerTurn = 45;
constexpr int TurnCount = 5;
constexpr auto FrameInterval = 33'333us;

// The first client is the camera.
struct Show
{
    // Only references, so server and crowd must outlive the show. Two shows may share the same
    // pair, which works because they run one after the other.
    ServerProgram& m_server;
    Crowd& m_crowd;
    QByteArray m_frame;
    // Set for scalable frames, where each watcher answers the frame with a confirmation.
    bool m_isConfirmed = false;
};

bool isVideo(const Crowd::Arrival& arrival)
{
    return arrival.is<VideoFrameEvent>() || arrival.is<SvcVideoFrameEvent>();
}

// Sends the frames at the pace of a camera and divides the processor time that the server used
// meanwhile. If 45 frames took 0.09 seconds, the result would be 0.002.
double cpuSecondsPerFrame(const Show& show)
{
    const CpuMeter meter(show.m_server);
    auto due = std::chrono::steady_clock::now();
    for (int i = 0; i < FramesPerTurn; ++i) {
        // The due time advances by a fixed step whatever the last frame took, so a late frame does
        // not push back those after it.
        std::this_thread::sleep_until(due += FrameInterval);
        show.m_crowd.run(
            [&](Crowd::Client& client) {
                if (client.index() == 0)
                    client.sendFrame(show.m_frame);
            },
            [&](Crowd::Client& client, const Crowd::Arrival& arrival) {
                // Any arrival will do for the camera: the bare server sends it its own frame back,
                // while the real one answers with a response.
                if (client.index() == 0)
                    return true;
                // A plain frame has no id to confirm, so the flag must be false for shows that
                // send VideoFrameEvent.
                if (show.m_isConfirmed && isVideo(arrival))
                    client.send(SvcVideoFrameEventConfirmationCommand(
                        arrival.as<SvcVideoFrameEvent>().svcVideoFrameEventId(), /*clientTime=*/0));
                return isVideo(arrival);
            });
    }
    return meter.seconds() / FramesPerTurn;
}

// They take turns, and the best turn of each counts.
std::vector<double> leastCpuSecondsPerFrame(const std::vector<Show>& shows)
{
    // Starts at the greatest value so that the first turn replaces it. Disturbances from the
    // machine add time, so the least turn comes closest to the true cost.
    std::vector<double> least(shows.size(), std::numeric_limits<double>::max());
    for (int turn = 0; turn < TurnCount; ++turn) {
        for (size_t i = 0; i < shows.size(); ++i)
            least[i] = std::min(least[i], cpuSecondsPerFrame(shows[i]));
    }
    return least;
}

// One by one with a frame in between, so that no two of them count their events alike.
void beginToWatch(Crowd& crowd, const SvcVideoFrame& frame)
{
    const FlatSet<qint64> room{Company::CommonRoomId};
    // Runs to WatcherCount inclusive, because the camera is client 0 and takes part as well.
    for (int newcomer = 0; newcomer <= WatcherCount; ++newcomer) {
        crowd.run(
            [&](Crowd::Client& client) {
                if (client.index() == newcomer)
                    client.send(SetUserIntercomSummaryRequest(1, {}, {}, room, room));
            },
            [](Crowd::Client&, const Crowd::Arrival& arrival) {
                // All clients wait for the change, not just the newcomer, so nobody is behind when
                // the frame goes out.
                return arrival.is<UserIntercomSummaryChangedEvent>();
            });
        crowd.run(
            [&](Crowd::Client& client) {
                client.index() == 0 ? client.send(TransmitSvcVideoFrameRequest(1, frame))
                                    : client.send(TcpPingRequest(1, 0, 0));
            },
            [&](Crowd::Client& client, const Crowd::Arrival& arrival) {
                if (isVideo(arrival))
                    client.send(SvcVideoFrameEventConfirmationCommand(
                        arrival.as<SvcVideoFrameEvent>().svcVideoFrameEventId(), /*clientTime=*/0));
                if (client.index() == 0)
                    return arrival.is<TransmitSvcVideoFrameResponse>();
                // Those who do not watch yet get no frame, and the ping gives them something to
                // wait for. With newcomer 3, clients 1 to 3 wait for the frame and 4 to 100 for
                // the answer to their ping.
                return client.index() <= newcomer ? isVideo(arrival) : arrival.is<TcpPingResponse>();
            });
    }
}

} // namespace

FIGURE(app, camera)
{
    TarnelVideoFrame plain;
    plain.m_isNull = false;
    plain.m_encodedData = RandomUtil::randomByteArray(20'000);
    QList<SvcVideoFrameLayer> layers;
    // The layers add up to 20,000 bytes, as many as the plain frame has, so the two kinds can be
    // compared. Random bytes hardly compress, which keeps the size as given.
    for (const int size : {2000, 6000, 12'000})
        layers += SvcVideoFrameLayer::of(QSize(640, 480), size * 240, RandomUtil::randomByteArray(size));
    const SvcVideoFrame scalable = SvcVideoFrame::of(1, false, layers, QSize(640, 480));

    ServerProgram bareServer = startBareServer();
    Crowd bareCrowd(bareServer.port(), WatcherCount + 1);
    exchangeLoginFrames(bareCrowd);

    const Company company(WatcherCount + 1, WatcherCount + 1);
    ServerProgram server = startServer(company);
    Crowd crowd(server.port(), WatcherCount + 1);
    logIn(crowd);
    beginToWatch(crowd, scalable);
    catchUp(crowd);

    // The reports below go by position: 0 and 1 are the plain frame on the bare and the real
    // server, 2 and 3 the scalable one. The bare server is sent the event itself, since it passes
    // on the bytes unchanged and spreads only events to all clients; the real one gets the
    // request.
    const std::vector<double> seconds = leastCpuSecondsPerFrame({
        {bareServer, bareCrowd, TestClient::frameOf(VideoFrameEvent(1, plain))},
        {server, crowd, TestClient::frameOf(TransmitVideoFrameRequest(1, plain))},
        {bareServer, bareCrowd, TestClient::frameOf(SvcVideoFrameEvent(1, 1, scalable)), true},
        {server, crowd, TestClient::frameOf(TransmitSvcVideoFrameRequest(1, scalable)), true},
    });
    report("processor time for 20 KB to 100 watchers, beside a bare TLS server", {seconds[1], seconds[0]},
           atMost(1.5));
    report("for a scalable frame, with both reading 100 confirmations", {seconds[3], seconds[2]},
           atMost(1.5));
    report("the same beside the bare server without confirmations", {seconds[3], seconds[0]});
}
