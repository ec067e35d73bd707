#include "model/ByteForm.h"
#include "model/settings/SelfSignedSslCertificateOptions.h"
#include "model/settings/ServerPushNotificationOptions.h"
#include "model/settings/SmtpServerOptions.h"
#include "model/settings/UserSelfRegistrationOptions.h"
#include "model/settings/WebClientOptions.h"

namespace {

using Push = ServerPushNotificationOptions;

Push pushOptions(bool toAndroid, bool toIOS, bool useCustom, const CustomPushOptionsForAndroid& custom = {})
{
    return Push::of(toAndroid, toIOS, useCustom, false, custom, CustomPushOptionsForIOS());
}

CustomPushOptionsForAndroid serviceAccount(const char* privateKey)
{
    return CustomPushOptionsForAndroid::of("a", "b", "c", "d", privateKey, "f", "g");
}

} // namespace

TEST(SmtpServerOptions, areEightItemsEvenWhenNull)
{
    expectByteForm(SmtpServerOptions::of("h", 25, "u", "p", "e", "n", true, false),
                   hex("1a01000000 68  05 1900  1a01000000 75  1a01000000 70  1a01000000 65  1a01000000 6e"
                       "0101 0100"));
    expectByteForm(SmtpServerOptions::defaultValue(),
                   hex("1a00000000 054b02 1a00000000 1a00000000 1a00000000 1a00000000 0100 0100"));
    expectRead(SmtpServerOptions().toByteArray(), SmtpServerOptions::of("", 0, "", "", "", "", false, false));
}

TEST(SmtpServerOptions, areNullRatherThanHalfRead)
{
    expectRead({}, SmtpServerOptions(), {cannotRead("QString", 0)});
    expectRead(hex("ff"), SmtpServerOptions(), {R"("Cannot create ArgList from QByteArray")"});
    expectRead(hex("1a0100000068 051900 1a00000000 1a00000000 1a00000000 1a00000000 0201 0100"),
               SmtpServerOptions(), {cannotRead("bool", 6)});
}

TEST(SmtpServerOptions, needHostPortAccountAndSenderForEmailing)
{
    const auto isValid = [](auto... values) {
        return SmtpServerOptions::of(values..., "", false, false).isValidForEmailing();
    };
    EXPECT_TRUE(isValid("mail.example.org", 25, "bot", "any wörd", "bot@example.org"));
    EXPECT_FALSE(isValid("", 25, "bot", "p", "bot@example.org"));
    EXPECT_FALSE(isValid("mail.example.org", 0, "bot", "p", "bot@example.org"));
    EXPECT_FALSE(isValid("mail.example.org", 25, "", "p", "bot@example.org"));
    EXPECT_FALSE(isValid("mail.example.org", 25, "bot", "", "bot@example.org"));
    EXPECT_FALSE(isValid("mail.example.org", 25, "bot", "p", "bot"));
}

TEST(SmtpServerOptions, printTheLengthOfThePassword)
{
    EXPECT_EQ(SmtpServerOptions::of("h", 25, "u", "secret", "e", "n", true, false).toString(),
              "QString SmtpServerOptions[m_smtpServerHost=h, m_smtpServerPort=25, m_userName=u, "
              "m_password.size()=6, m_senderEmail=e, m_senderDisplayName=n, m_useSmtpsProtocol=true, "
              "m_isUnencryptedSmtpConnectionAllowed=false]");
    EXPECT_EQ(SmtpServerOptions().toString(), "QString SmtpServerOptions[Null]");
}

TEST(ServerPushNotificationOptions, areFourSwitchesAndTwoNestedRecords)
{
    expectByteForm(Push::defaultValue(), hex("0101 0101 0100 0100 1800000000 1800000000"));
    expectByteForm(pushOptions(true, false, true, serviceAccount("e")),
                   hex("0101 0100 0101 0100  182a000000 1a0100000061 1a0100000062 1a0100000063 1a0100000064"
                       "1a0100000065 1a0100000066 1a0100000067  1800000000"));
    expectRead(Push().toByteArray(), pushOptions(false, false, false));
    expectRead({}, Push(), {cannotRead("bool", 0)});
}

TEST(ServerPushNotificationOptions, readTheOlderSingleSwitch)
{
    expectRead(hex("0101"), pushOptions(true, true, false));
    expectRead(hex("0100"), pushOptions(false, false, false));
    expectRead(hex("0601000000"), Push(), {cannotRead("bool", 0)});
    expectRead(hex("0101 0101"), Push(), {cannotRead("bool", 2)});
}

TEST(ServerPushNotificationOptions, outliveADamagedServiceAccount)
{
    expectRead(hex("0101 0101 0101 0100 1806000000 1a0100000061 1800000000"), pushOptions(true, true, true),
               {cannotRead("QString", 1)});
}

TEST(ServerPushNotificationOptions, areEnabledByEitherPlatform)
{
    EXPECT_TRUE(pushOptions(true, false, false).isPushNotificationsEnabledForAndroidOrIOS());
    EXPECT_TRUE(pushOptions(false, true, false).isPushNotificationsEnabledForAndroidOrIOS());
    EXPECT_FALSE(pushOptions(false, false, true).isPushNotificationsEnabledForAndroidOrIOS());
}

TEST(ServerPushNotificationOptions, nameTheFirebaseProjectOnlyWhileItIsInUse)
{
    EXPECT_EQ(pushOptions(true, true, true, serviceAccount("e")).toFirebaseOptions().toString(),
              "QString FirebaseOptions[m_projectId=a, m_applicationId=b, m_apiKey.size()=1]");
    EXPECT_EQ(pushOptions(true, true, false, serviceAccount("e")).toFirebaseOptions(), FirebaseOptions());
}

TEST(ServerPushNotificationOptions, haveTheirPrivateKeyReplacedAndNeverPrinted)
{
    Push options = pushOptions(true, false, true, serviceAccount(""));
    Push::setPrivateKeyInCustomPushOptionsForAndroid("secret", &options);
    EXPECT_EQ(options, pushOptions(true, false, true, serviceAccount("secret")));
    EXPECT_EQ(options.toString(),
              "QString ServerPushNotificationOptions[m_isPushNotificationsEnabledForAndroid=true, "
              "m_isPushNotificationsEnabledForIOS=false, m_isUseCustomPushOptionsForAndroid=true, "
              "m_isUseCustomPushOptionsForIOS=false, m_customPushOptionsForAndroid=QString "
              "CustomPushOptionsForAndroid[m_projectId=a, m_applicationId=b, m_apiKey.size()=1, "
              "m_privateKeyId=d, "
              "m_privateKey.size()=6, m_clientEmail=f, m_tokenUri=g], "
              "m_customPushOptionsForIOS=QString CustomPushOptionsForIOS[]]");

    options = Push::defaultValue();
    Push::setPrivateKeyInCustomPushOptionsForAndroid("", &options);
    EXPECT_FALSE(options.m_customPushOptionsForAndroid.isNull());
}

TEST(UserSelfRegistrationOptions, areTwoSwitchesEvenWhenNull)
{
    expectByteForm(UserSelfRegistrationOptions::of(true, false), hex("0101 0100"));
    expectByteForm(UserSelfRegistrationOptions::defaultValue(), hex("0100 0100"));
    EXPECT_EQ(UserSelfRegistrationOptions().toByteArray(), hex("0100 0100"));
    expectRead({}, UserSelfRegistrationOptions(), {cannotRead("bool", 0)});
    EXPECT_EQ(UserSelfRegistrationOptions::of(true, false).toString(),
              "QString UserSelfRegistrationOptions[m_isUserSelfRegistrationEnabled=true, "
              "m_isEmailVerificationRequired=false]");
}

TEST(WebClientOptions, areTwoSwitchesOrNothing)
{
    expectByteForm(WebClientOptions::defaultValue(), hex("0101 0101"));
    expectByteForm(WebClientOptions(), {});
    expectRead(hex("0101"), WebClientOptions(), {cannotRead("bool", 1)});
    EXPECT_EQ(WebClientOptions::fromByteArray(hex("0101 0100 0101")).toString(),
              "QString WebClientOptions[m_isWebApiEnabled=true, m_isWebClientEnabled=false]");
}

TEST(SelfSignedSslCertificateOptions, areTwoByteArraysThatPrintTheirLengths)
{
    const auto options = SelfSignedSslCertificateOptions::of("CA", "key");
    expectByteForm(options, hex("1802000000 4341 1803000000 6b6579"));
    expectByteForm(SelfSignedSslCertificateOptions(), {});
    expectRead(hex("1800000000 1a00000000"), SelfSignedSslCertificateOptions(),
               {cannotRead("QByteArray", 1)});
    EXPECT_EQ(options.toString(), "QString SelfSignedSslCertificateOptions[m_caCertificateInPem.size()=2, "
                                  "m_privateKeyInPem.size()=3]");
}
