// The UDP side of many clients, on plain sockets and the caller's thread.
#pragma once

#include "app/Stage.h"
#include "network/udp/UdpDatagram.h"

class Voices
{
public:
    static constexpr int FramesPerSecond = 50;

    // In seconds, one for each frame that has arrived.
    using Delays = std::vector<double>;

    // The relay knows all their addresses afterwards. Each will speak into the room that the function gives
    // for his index.
    Voices(quint16 port, const std::vector<UdpCredentials>& clients, qint64 (*roomIdOf)(int));
    ~Voices();

    // The first so many clients send a frame each, round after round, and each round waits until so many
    // frames have arrived.
    void speakInRounds(int speakerCount, int roundCount, int arrivalsPerRound);

    // All speak, their frames spread evenly. The delays are ascending.
    Delays speakInRealTime(int seconds);

private:
    struct Voice
    {
        QByteArray m_userSessionIdHash;
        DatagramCipher m_cipher;
        qint64 m_roomId;
        int m_descriptor;
    };

    void send(Voice& voice, const client_server_protocol::NetworkMessage& message);
    void speak(Voice& voice);
    int receive(int timeoutMs, Delays* delays = nullptr);

    const int m_poller;
    std::deque<Voice> m_voices;
};
