/*
 * Checks encryption in counter mode with a key of 32 bytes, where the 16 bytes of the starting
 * counter precede the encrypted data. A published vector fixes the format for decryption, a round
 * trip covers encryption, and wrong sizes must give an empty result.
 */
#include "network/AesCrypt.h"
#include "support/LogCapture.h"
#include "support/Test.h"

using namespace testing;

namespace {

TEST(AesCrypt, readsTheStandardsTestVector)
{
    // NIST SP 800-38A, F.5.6. The counter carries over a byte between the two blocks.
    const QByteArray key = hex("603deb1015ca71be2b73aef0857d7781 1f352c073b6108d72d9810a30914dff4");
    const QByteArray encrypted = hex("f0f1f2f3f4f5f6f7f8f9fafbfcfdfeff"
                                     "601ec313775789a5b7a7f504bbf3d228 f443e3ca4d62b59aca84e990cacaf5c5");

    EXPECT_EQ(AesCrypt().decrypt(encrypted, key),
              hex("6bc1bee22e409f96e93d7e117393172a ae2d8a571e03ac9c9eb76fac45af8e51"));
}

TEST(AesCrypt, encryptsAnewEveryTimeForTheRightKeyOnly)
{
    AesCrypt crypt;
    EXPECT_TRUE(crypt.setPaddingEnabled(true));
    const QByteArray key = AesCrypt::generateCryptKey();
    const QByteArray plain = "not a whole number of blocks";

    const QByteArray encrypted = crypt.encrypt(plain, key);

    // The text has 28 bytes, so the result has 44. Counter mode needs no whole blocks, and nothing
    // is added even with padding enabled.
    EXPECT_EQ(encrypted.size(), 16 + plain.size());
    EXPECT_NE(crypt.encrypt(plain, key).first(16), encrypted.first(16));
    // A wrong key is not detected: it gives other bytes of the same length.
    EXPECT_THAT(crypt.decrypt(encrypted, AesCrypt::generateCryptKey()),
                AllOf(SizeIs(plain.size()), Ne(plain)));
    EXPECT_EQ(crypt.decrypt(encrypted, key), plain);
}

TEST(AesCrypt, refusesWrongSizes)
{
    LogCapture log;
    AesCrypt crypt;
    const QByteArray key(32, 'k');

    // The key sizes 31 and 33 enclose the valid 32.
    EXPECT_EQ(crypt.encrypt("data", QByteArray(31, 'k')), "");
    EXPECT_EQ(crypt.decrypt(QByteArray(20, 'd'), QByteArray(33, 'k')), "");
    EXPECT_EQ(crypt.encrypt("", key), "");
    EXPECT_EQ(crypt.decrypt(QByteArray(15, 'd'), key), "");
    EXPECT_EQ(crypt.decrypt(QByteArray(16, 'd'), key), "");

    EXPECT_THAT(log.take(), ElementsAre("Invalid crypt key size.", "Invalid crypt key size.",
                                        "Insufficient input data", "Insufficient input data"));
}

} // namespace
