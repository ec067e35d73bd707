// Where the tokens come from, and how long they are used.
#include "SenderFixture.h"
#include "support/client/TestCertificate.h"

#include <QJsonDocument>
#include <QUrlQuery>

#include <openssl/pem.h>

using namespace testing;

namespace {

class PushTokens : public SenderFixture
{
protected:
    QString tokenUsedFor(const Phone& device)
    {
        return testPushTo(device).header("authorization").remove("Bearer ");
    }

    void useOwnAccount(const QByteArray& keyPem, const QString& tokenUri)
    {
        changeOptions([&](auto& options) {
            options.m_isUseCustomPushOptionsForAndroid = true;
            options.m_customPushOptionsForAndroid = CustomPushOptionsForAndroid::of(
                "my/project", "", QString(), "key-7", QString(keyPem), "push@example.org", tokenUri);
        });
    }

    static QJsonObject fcmOnly(const QString& accessToken, int lifetimeInSeconds)
    {
        const QJsonObject fcm{
            {"accessToken", accessToken}, {"expiresIn", lifetimeInSeconds}, {"projectId", "p"}};
        return {{"body", QJsonObject{{"fcm", fcm}}}};
    }
};

bool isSignedBy(const TestCertificate& signer, const QByteArray& text, const QByteArray& signature)
{
    const QSslCertificate certificate(signer.m_certificatePem);
    const auto* x509 = static_cast<const X509*>(certificate.handle());
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    return EVP_DigestVerifyInit(context.get(), nullptr, EVP_sha256(), nullptr, X509_get0_pubkey(x509)) == 1
           && EVP_DigestVerify(context.get(), reinterpret_cast<const uchar*>(signature.data()),
                               signature.size(), reinterpret_cast<const uchar*>(text.data()), text.size())
                  == 1;
}

TEST_F(PushTokens, areKeptUntilTheOptionsChange)
{
    EXPECT_EQ(tokenUsedFor(android()), "fcm-1");
    EXPECT_EQ(tokenUsedFor(iPhone()), "apns-1");
    EXPECT_EQ(tokenUsedFor(android()), "fcm-1");
    changeOptions([](auto& options) { options.m_isUseCustomPushOptionsForIOS = true; });
    EXPECT_EQ(tokenUsedFor(iPhone()), "apns-2");
    EXPECT_EQ(peer.tokenRequests().last().header(":method"), "GET");
}

TEST_F(PushTokens, inTheirLastMinuteServeOnlyThePushesThatWaited)
{
    peer.answer("/tokens", fcmOnly("brief", 60));
    EXPECT_EQ(tokenUsedFor(android()), "brief");
    EXPECT_EQ(tokenUsedFor(android()), "fcm-1");
}

TEST_F(PushTokens, thatAreRefusedAreRenewedOnce)
{
    peer.answer("messages:send", {{"status", 401}, {"headers", QJsonObject{{"www-authenticate", "Bearer"}}}});
    EXPECT_EQ(tokenUsedFor(android()), "fcm-1");
    EXPECT_EQ(peer.waitForPush().header("authorization"), "Bearer fcm-2");

    peer.answer("messages:send", {{"status", 401}});
    EXPECT_EQ(tokenUsedFor(android()), "fcm-2");
    EXPECT_EQ(peer.waitForPush().header("authorization"), "Bearer fcm-3");

    peer.answer("/3/device", {{"status", 403}}, 2);
    EXPECT_EQ(tokenUsedFor(iPhone()), "apns-3");
    EXPECT_EQ(peer.waitForPush().header("authorization"), "Bearer apns-4");
    EXPECT_EQ(waitForWarning(), "A push notification to user 2 through APNs failed: status 403");
    expectNoPush();
}

TEST_F(PushTokens, ofTheOperatorsOwnAccountAreGivenForASignedClaim)
{
    const TestCertificate key(TestCertificate::Rsa);
    useOwnAccount(key.m_privateKeyPem, peer.url("/oauth"));
    const PeerRequest push = testPushTo(android());
    EXPECT_EQ(push.path(), "/v1/projects/my%2Fproject/messages:send");
    EXPECT_EQ(push.header("authorization"), "Bearer own-1");
    EXPECT_EQ(tokenUsedFor(iPhone()), "apns-2");

    const PeerRequest request = peer.tokenRequests().first();
    EXPECT_EQ(request.header("content-type"), "application/x-www-form-urlencoded");
    const QUrlQuery form(request.m_body);
    EXPECT_EQ(form.queryItemValue("grant_type"), "urn:ietf:params:oauth:grant-type:jwt-bearer");

    const QByteArrayList parts = form.queryItemValue("assertion").toLatin1().split('.');
    ASSERT_THAT(parts, SizeIs(3));
    EXPECT_FALSE(parts.join().contains('='));
    const auto decoded = [&](int i) {
        return QByteArray::fromBase64(parts[i], QByteArray::Base64UrlEncoding);
    };
    const qint64 now = QJsonDocument::fromJson(decoded(1))["iat"].toInteger();
    EXPECT_NEAR(now, request.m_utcMillis / 1000, 60);
    EXPECT_EQ(decoded(0), R"({"alg":"RS256","kid":"key-7","typ":"JWT"})");
    EXPECT_EQ(decoded(1), QString(R"({"aud":"%1","exp":%2,"iat":%3,"iss":"push@example.org",)"
                                  R"("scope":"https://www.googleapis.com/auth/firebase.messaging"})")
                              .arg(peer.url("/oauth"))
                              .arg(now + 3600)
                              .arg(now)
                              .toUtf8());
    EXPECT_TRUE(isSignedBy(key, parts[0] + '.' + parts[1], decoded(2)));
}

TEST_F(PushTokens, areNotAskedForWithAnUnusableKeyOrInTheClear)
{
    const std::tuple<QByteArray, QString, const char*> cases[] = {
        {"nonsense", peer.url("/oauth"), "no RSA key"},
        {TestCertificate().m_privateKeyPem, peer.url("/oauth"), "no RSA key"},
        {TestCertificate(TestCertificate::Rsa, "phrase").m_privateKeyPem, peer.url("/oauth"), "no RSA key"},
        {TestCertificate(TestCertificate::Rsa).m_privateKeyPem, "http://127.0.0.1:1/",
         "not an https address"},
    };
    for (const auto& [key, tokenUri, reason] : cases) {
        useOwnAccount(key, tokenUri);
        sender().sendTestPushNotification(android());
        EXPECT_THAT(waitForWarning(), HasSubstr(reason));
    }
    EXPECT_THAT(peer.tokenRequests(), IsEmpty());
}

TEST_F(PushTokens, thatCannotBeHadCostThePushesAndGiveTheSourceARest)
{
    config.m_pauseAfterFailedTokenFetchMs = 3'600'000;
    const std::pair<QJsonObject, const char*> cases[] = {
        {{{"status", 403}}, "status 403"},
        {{{"body", "no object"}}, "no usable token"},
        {fcmOnly("a\r\nx-injected: 1", 3600), "no usable token"},
    };
    for (const auto& [rule, reason] : cases) {
        const qsizetype fetchCount = peer.tokenRequests().size();
        peer.answer("/tokens", rule);
        sender().sendTestPushNotification(android());
        sender().sendTestPushNotification(android());
        EXPECT_THAT(waitForWarning(), HasSubstr(reason));

        sender().sendTestPushNotification(android());
        runPendingEvents();
        changeOptions([](auto& options) { options.m_isUseCustomPushOptionsForIOS ^= true; });
        expectNoPush();
        EXPECT_EQ(peer.tokenRequests().size(), fetchCount + 2);
        changeOptions([](auto& options) { options.m_isUseCustomPushOptionsForIOS ^= true; });
    }
}

TEST_F(PushTokens, areWaitedForWhileTheirSourceIsOutOfOrder)
{
    config.m_pauseAfterFailedTokenFetchMs = config.m_pauseInOutageMs = 10;
    peer.answer("/tokens", {{"status", 503}}, 2);
    sender().sendTestPushNotification(android());
    EXPECT_THAT(waitForWarning(), HasSubstr("wait, as no access token was obtained: status 503"));
    EXPECT_EQ(peer.waitForPush().deviceToken(), "phone");
    expectNoPush();
}

TEST_F(PushTokens, areAskedForAgainAfterTheRest)
{
    config.m_pauseAfterFailedTokenFetchMs = 0;
    peer.answer("/tokens", {{"status", 403}});
    sender().sendTestPushNotification(android());
    waitForWarning();
    expectNoPush();
}

TEST_F(PushTokens, thatAreOnTheirWayWhenTheOptionsChangeAreAskedForAnew)
{
    peer.answer("/tokens", {{"behaviour", "silent"}});
    sender().sendTestPushNotification(android());
    ASSERT_TRUE(waitUntil([&] { return !peer.tokenRequests().isEmpty(); }));
    useOwnAccount(TestCertificate(TestCertificate::Rsa).m_privateKeyPem, peer.url("/oauth"));
    EXPECT_EQ(peer.waitForPush().header("authorization"), "Bearer own-1");
}

TEST_F(PushTokens, needAServiceWhoseAbsenceIsToldOnce)
{
    config.m_tokenServiceUrl.clear();
    sender().sendTestPushNotification(android());
    sender().sendTestPushNotification(android());
    EXPECT_THAT(waitForWarning(), HasSubstr("TARNEL_PUSH_TOKEN_URL"));
}

} // namespace
