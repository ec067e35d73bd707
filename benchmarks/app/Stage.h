// What the figures of the whole server share: its data, the two servers, and the clients' first steps.
#pragma once

#include "app/Crowd.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "support/server/ServerProgram.h"
#include "support/storage/TemporaryStorage.h"

// Users who share a private room two by two, the first of them also a common one. Client i is user i + 1.
class Company : public TemporaryDatabase
{
public:
    static constexpr qint64 CommonRoomId = 1;
    static QString userNameOf(int clientIndex)
    {
        return QString("user%1").arg(clientIndex + 1);
    } // and password
    static qint64 privateRoomIdOf(int clientIndex) { return CommonRoomId + 1 + clientIndex / 2; }

    // The old messages are spread evenly over the users, each in his private room.
    Company(int userCount, int commonRoomSize, int oldMessageCount = 0);

    void makeModerator(qint64 userId, qint64 roomId) const;
    void makeAdministrator(qint64 userId) const;
};

// Both with the kind of certificate that the server makes for itself, and the real one with its default log.
ServerProgram startServer(const Company& company);
ServerProgram startBareServer(const QString& program = BARE_SERVER, const QStringList& moreArguments = {});

// Connection, handshake and login, and for the bare server the echoes of the same frames. Both give seconds.
double logIn(Crowd& crowd);
double exchangeLoginFrames(Crowd& crowd);

struct UdpCredentials
{
    QByteArray m_userSessionId;
    QByteArray m_userSessionIdHash;
    QByteArray m_key;
};

// Logs in as well, and gives what each client needs for the UDP port.
std::vector<UdpCredentials> logInForUdp(Crowd& crowd);

void sendPing(Crowd::Client& client);

// Reads away all that has been sent so far.
void catchUp(Crowd& crowd);

client_server_protocol::CreateTextMessageRequest typicalMessageTo(qint64 roomId);

// What a server has used since this object was made.
class CpuMeter
{
public:
    explicit CpuMeter(const ServerProgram& server) : m_server(server) {}

    double seconds() const { return m_server.cpuSeconds() - m_start; }
    double mainThreadSeconds() const { return m_server.mainThreadCpuSeconds() - m_mainThreadStart; }

private:
    const ServerProgram& m_server;
    const double m_start = m_server.cpuSeconds();
    const double m_mainThreadStart = m_server.mainThreadCpuSeconds();
};
