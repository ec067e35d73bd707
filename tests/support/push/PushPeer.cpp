/*
 * Runs a Node script as a child process and talks with it in lines of JSON. Orders go to its
 * standard input; its ports, its word that an order is carried out and the requests it has
 * received come back on its standard output. readLines() turns those lines into members, and the
 * constructor, order() and waitForPushes() wait for these to change.
 */
#include "support/push/PushPeer.h"

#include "common/files/FileUtil.h"
#include "network/AesCrypt.h"
#include "support/Require.h"
#include "support/Wait.h"
#include "support/client/TestCertificate.h"

#include <QJsonDocument>

QJsonObject PeerRequest::json() const
{
    return QJsonDocument::fromJson(m_body).object();
}

QJsonObject PeerRequest::payload(const QByteArray& key) const
{
    const QJsonValue body = json();
    // FCM wraps the data in a message object, while other bodies carry the fields at the top.
    const QJsonValue holder = body["message"].isObject() ? body["message"]["data"] : body;
    // The key decides which field is read. An encrypted push read without a key has no "payload",
    // so the text is empty, does not parse and gives an empty object.
    const QByteArray text = holder[key.isEmpty() ? "payload" : "encryptedPayload"].toString().toUtf8();
    return QJsonDocument::fromJson(key.isEmpty() ? text
                                                 : AesCrypt().decrypt(QByteArray::fromBase64(text), key))
        .object();
}

QString PeerRequest::deviceToken() const
{
    // Without a token in the body, the last part of the path is taken: "/3/device/abc" gives
    // "abc".
    return QJsonValue(json())["message"]["token"].toString(path().section(u'/', -1));
}

PushPeer::PushPeer(Trust trust)
{
    const TestCertificate certificate = TestCertificate::forHosts(
        {"127.0.0.1", "fcm.googleapis.com", "api.push.apple.com", "api.sandbox.push.apple.com"});
    const QString keyPath = m_folder.filePath("key.pem");
    require(FileUtil::writeAll(certificatePath(), certificate.m_certificatePem)
                && FileUtil::writeAll(keyPath, certificate.m_privateKeyPem),
            "The push peer did not get its certificate.");
    if (trust == Trusted)
        certificate.trustInThisProcess();

    QObject::connect(&m_process, &QProcess::readyReadStandardOutput, [this] { readLines(); });
    // Errors of the script show up among those of the test, and its standard output carries
    // nothing but the lines for readLines().
    m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    m_process.start("node", {PUSH_PEER_SCRIPT, certificatePath(), keyPath});
    require(m_process.waitForStarted() && waitUntil([this] { return m_port != 0; }),
            "The push peer did not start.");
}

PushPeer::~PushPeer()
{
    // Ended here, while all members still exist: output that arrives during the wait can call
    // readLines(), and the lists it fills are destroyed before m_process is.
    m_process.kill();
    m_process.waitForFinished();
}

PushConfig PushPeer::config() const
{
    PushConfig config;
    config.m_fcmUrl = url({});
    config.m_apnsUrl = url({});
    config.m_apnsSandboxUrl = url("/sandbox");
    // readLines() tells token requests from pushes by this path, so the two must stay the same.
    config.m_tokenServiceUrl = url("/tokens");
    config.m_textMessageDelayMs = 1;
    config.m_patienceMs = 3'600'000;
    return config;
}

QString PushPeer::url(const QString& path) const
{
    return QString("https://127.0.0.1:%1").arg(m_port) + path;
}

QString PushPeer::urlWithoutHttp2() const
{
    return QString("https://127.0.0.1:%1").arg(m_oldPort);
}

QString PushPeer::proxyUrl() const
{
    return QString("http://127.0.0.1:%1").arg(m_proxyPort);
}

void PushPeer::answer(const QString& pathPart, QJsonObject rule, int times)
{
    rule["path"] = pathPart;
    rule["times"] = times;
    order(rule);
}

void PushPeer::order(const QJsonObject& json)
{
    // Cleared before the order is written, so that the answer to an earlier one cannot count for
    // this one.
    m_hasObeyed = false;
    // Compact JSON has no line breaks of its own, so the one added here marks the end of the
    // order.
    m_process.write(QJsonDocument(json).toJson(QJsonDocument::Compact) + '\n');
    require(waitUntil([&] { return m_hasObeyed; }), "The push peer did not take an order.");
}

QList<PeerRequest> PushPeer::waitForPushes(qsizetype count)
{
    require(waitUntil([&] { return m_pushes.size() >= count; }), "The push peer did not get the pushes.");
    const QList<PeerRequest> taken = m_pushes.first(count);
    // What came beyond the count stays for the next call: of three pushes, a count of 2 leaves the
    // third.
    m_pushes.remove(0, count);
    return taken;
}

void PushPeer::readLines()
{
    // A line that has arrived only in part stays in the buffer until its end comes.
    while (m_process.canReadLine()) {
        const QJsonDocument line = QJsonDocument::fromJson(m_process.readLine());
        // Most fields are missing from any one line. The old value as the default, and the |=
        // below, keep such a line from undoing what an earlier one has set.
        m_port = line["port"].toInt(m_port);
        m_proxyPort = line["proxyPort"].toInt(m_proxyPort);
        m_oldPort = line["oldPort"].toInt(m_oldPort);
        m_hasObeyed |= line["hasObeyed"].toBool();
        if (line["headers"].isObject()) {
            const PeerRequest request{line["headers"].toObject(), line["body"].toString().toUtf8(),
                                      line["clientPort"].toInt(), line["utcMillis"].toInteger()};
            const bool isForToken = request.path() == "/tokens" || request.path() == "/oauth";
            (isForToken ? m_tokenRequests : m_pushes).append(request);
        }
    }
}
