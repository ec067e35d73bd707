/*
 * Plays many voice clients on one thread, each with its own UDP socket and cipher, and with a
 * single epoll instance that watches them all. The constructor pings the relay from every socket,
 * and the answers are read away before anyone speaks. A spoken frame carries its sending time at
 * its end, and receive() sets that against the arrival time stamped by the system when a list for
 * delays is given. Both ways of speaking alternate between sending and receive(), so nothing is
 * read unless one of them runs.
 */
#include "app/media/Voices.h"

#include "client_server_protocol/messages/Pings.h"
#include "client_server_protocol/messages/Voice.h"

#include <QtEndian>

#include <netinet/in.h>
#include <sys/epoll.h>
#include <sys/time.h>
#include <unistd.h>

using namespace client_server_protocol;

namespace {

constexpr int FrameSize = 80; // 32 kbit/s
constexpr int SilenceMs = 500;
constexpr int LossTimeoutMs = 10'000;

quint32 microsOf(const timeval& time)
{
    // Cut to 32 bits, the value wraps about every 71 minutes. Unsigned differences survive that:
    // sent at 4,294,967,290 and received at 5 gives 11 microseconds.
    return quint32(time.tv_sec * 1'000'000 + time.tv_usec);
}

// Travels as the time stamp of a frame, with which every message of it ends.
quint32 nowMicros()
{
    timeval now{};
    // The wall clock, because the system's stamps on arriving datagrams use it too.
    gettimeofday(&now, nullptr);
    return microsOf(now);
}

} // namespace

Voices::Voices(quint16 port, const std::vector<UdpCredentials>& clients, qint64 (*roomIdOf)(int))
    : m_poller(epoll_create1(EPOLL_CLOEXEC))
{
    const sockaddr_in address{AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}, {}};
    for (const UdpCredentials& client : clients) {
        // The poller keeps the address of each voice, and a deque does not move its elements when
        // it grows at the end. The size is read before the new voice is in, so it is that voice's
        // index.
        Voice& voice = m_voices.emplace_back(
            Voice{client.m_userSessionIdHash, DatagramCipher(client.m_userSessionId),
                  roomIdOf(int(m_voices.size())), socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0)});
        voice.m_cipher.setKey(client.m_key);
        if (connect(voice.m_descriptor, reinterpret_cast<const sockaddr*>(&address), sizeof address) < 0)
            qFatal("A voice gets no socket: %s", strerror(errno));
        const int yes = 1;
        setsockopt(voice.m_descriptor, SOL_SOCKET, SO_TIMESTAMP, &yes, sizeof yes);
        epoll_event event{EPOLLIN, {.ptr = &voice}};
        epoll_ctl(m_poller, EPOLL_CTL_ADD, voice.m_descriptor, &event);
        send(voice, UdpPingRequest(1));
    }
    while (receive(SilenceMs) > 0) {
    }
}

Voices::~Voices()
{
    for (const Voice& voice : m_voices)
        close(voice.m_descriptor);
    close(m_poller);
}

void Voices::speakInRounds(int speakerCount, int roundCount, int arrivalsPerRound)
{
    for (int round = 0; round < roundCount; ++round) {
        for (int i = 0; i < speakerCount; ++i)
            speak(m_voices[i]);
        // receive() may return fewer than are missing, so it is repeated; a result of 0 means that
        // nothing came for ten seconds.
        for (int missing = arrivalsPerRound; missing > 0;) {
            const int count = receive(LossTimeoutMs);
            if (count == 0)
                qFatal("%d frames are lost.", missing);
            missing -= count;
        }
    }
}

Voices::Delays Voices::speakInRealTime(int seconds)
{
    const qint64 perSecond = qint64(m_voices.size()) * FramesPerSecond;
    const qint64 total = perSecond * seconds;
    const quint32 start = nowMicros();
    Delays delays;
    for (qint64 sent = 0; sent < total;) {
        // With 400 voices 20,000 frames are due each second, so after 1,500 microseconds it is 30.
        // Whatever a slow pass left over is made up for in the next.
        const qint64 due = std::min(total, (nowMicros() - start) * perSecond / 1'000'000);
        // Going round the voices gives each of them a frame every 20 ms.
        for (; sent < due; ++sent)
            speak(m_voices[sent % m_voices.size()]);
        receive(/*timeoutMs=*/1, &delays);
    }
    // The last frames are still under way when sending ends.
    while (receive(SilenceMs, &delays) > 0) {
    }
    std::ranges::sort(delays);
    return delays;
}

void Voices::send(Voice& voice, const NetworkMessage& message)
{
    // Compressed, the message would no longer end with the plain time stamp that receive() looks
    // for.
    const QByteArray block = voice.m_cipher.seal(message.toByteArray(Compression::Forbidden));
    const QByteArray datagram = ClientDatagram{voice.m_userSessionIdHash, block}.toByteArray();
    if (write(voice.m_descriptor, datagram.data(), datagram.size()) < 0)
        qFatal("A voice cannot send: %s", strerror(errno));
}

void Voices::speak(Voice& voice)
{
    static const QByteArray sound(FrameSize, 'v');
    send(voice, TransmitOpusFrameCommand(voice.m_roomId, TarnelAudioFrame::of(sound, 1, nowMicros())));
}

int Voices::receive(int timeoutMs, Delays* delays)
{
    epoll_event events[512];
    int count = 0;
    do {
        count = epoll_wait(m_poller, events, std::size(events), timeoutMs);
    } while (count < 0 && errno == EINTR);

    // One datagram is read per ready socket, so the count is also the number of datagrams. If more
    // wait in a socket, epoll reports it again at the next call.
    for (int i = 0; i < count; ++i) {
        Voice& voice = *static_cast<Voice*>(events[i].data.ptr);
        char block[2048];
        iovec room{block, sizeof block};
        alignas(cmsghdr) char control[CMSG_SPACE(sizeof(timeval))];
        msghdr header{nullptr, 0, &room, 1, control, sizeof control, 0};
        const ssize_t size = recvmsg(voice.m_descriptor, &header, 0);
        // Without a list the datagram is taken off the socket but not decrypted, which keeps the
        // rounds cheap; it still counts.
        if (!delays || size < 0)
            continue;
        if (const std::optional<QByteArray> message = voice.m_cipher.open(QByteArrayView(block, size))) {
            const auto sentMicros = qFromLittleEndian<quint32>(message->cend() - sizeof(quint32));
            // By the system's stamp: how long this one thread of all clients takes to read it is not the
            // relay's.
            const timeval arrival = *reinterpret_cast<const timeval*>(CMSG_DATA(CMSG_FIRSTHDR(&header)));
            delays->push_back((microsOf(arrival) - sentMicros) / 1e6);
        }
    }
    return count;
}
