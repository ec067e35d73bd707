// FCM, APNs and the sources of their tokens in one: an HTTP/2 server on this machine that accepts everything,
// and tells what it was sent. As with APNs, the first push on a connection must be answered before the next.
//
//     PushPeer peer;
//     config().m_push = peer.config();
//     restart();
//     logIn(bob, ClientType::Android, "bob's phone");     // for iOS the token must be hex digits
//     logIn(ann).ask<SendNudgeRequest>(room.m_roomId, FlatSet<qint64>{bob.m_userId});
//     EXPECT_EQ(peer.waitForPush().payload()["type"], 3);
#pragma once

#include "push_notification_sender/PushConfig.h"

#include <QJsonObject>
#include <QProcess>
#include <QTemporaryDir>

struct PeerRequest
{
    QString header(const QString& name) const { return m_headers[name].toString(); }
    QString path() const { return header(":path"); }
    QJsonObject json() const;

    // Of a push to either service. Empty if it is encrypted and no key is given, or the other way round.
    QJsonObject payload(const QByteArray& key = {}) const;
    QString deviceToken() const;

    QJsonObject m_headers;
    QByteArray m_body;
    int m_clientPort = 0; // tells connections apart
    qint64 m_utcMillis = 0;
};

class PushPeer
{
public:
    enum Trust { Trusted, Untrusted }; // by this process

    explicit PushPeer(Trust trust = Trusted);
    ~PushPeer();

    // All addresses lead here, and a text message waits a moment only. Tokens are numbered as they are
    // fetched: "fcm-1" and "apns-1" from /tokens, "own-2" from /oauth.
    PushConfig config() const;
    QString url(const QString& path) const;
    QString urlWithoutHttp2() const; // takes pushes only

    // For another process: a proxy that leads here for the real services' names, and the certificate to
    // trust.
    QString proxyUrl() const;
    QString certificatePath() const { return m_folder.filePath("certificate.pem"); }

    // Changes the answer to the next requests whose path contains the text. A rule has "status", "headers"
    // and "body", or a "behaviour": silent, late, hold, refuse, goAway (with the number of a "reason"),
    // hangUp, trickle or flood.
    void answer(const QString& pathPart, QJsonObject rule, int times = 1);

    // As soon as they are idle. Returns when the client knows that they take no more.
    void closeConnections() { order("closeConnections"); }

    void answerHeld() { order("answerHeld"); }

    // Until it comes back, connections are refused.
    void vanish() { order("vanish"); }
    void comeBack() { order("comeBack"); }

    // These take the oldest ones. Too few end the test.
    PeerRequest waitForPush() { return waitForPushes(1).first(); }
    QList<PeerRequest> waitForPushes(qsizetype count);

    // What has come so far and has not been taken.
    const QList<PeerRequest>& pushes() const { return m_pushes; }
    const QList<PeerRequest>& tokenRequests() const { return m_tokenRequests; }

private:
    void order(const char* name) { order(QJsonObject{{"name", name}}); }
    void order(const QJsonObject& json);
    void readLines();

    QTemporaryDir m_folder;
    QProcess m_process;
    int m_port = 0;
    int m_proxyPort = 0;
    int m_oldPort = 0;
    bool m_hasObeyed = false;
    QList<PeerRequest> m_pushes;
    QList<PeerRequest> m_tokenRequests;
};
