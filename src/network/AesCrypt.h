// AES-256 in counter mode, for UDP datagrams and push payloads. The encrypted form is a random 16-byte IV and
// then as many bytes as the plain text has. Nothing in it proves the sender: a wrong key gives wrong bytes.
//
// One object serves one thread at a time. It keeps the schedule of the last key, so have one for each key
// that is used often. A failure is logged and gives empty bytes.
#pragma once

#include "network/impl/OpenSslPointer.h"

#include <QByteArray>

class AesCrypt
{
public:
    AesCrypt();

    static constexpr int keyLength() { return 32; }
    static constexpr int ivLength() { return 16; }
    static constexpr int blockSize() { return 1; }

    static QByteArray generateCryptKey();

    // Counter mode never pads, so the output is the same either way.
    bool setPaddingEnabled(bool isEnabled);

    QByteArray encrypt(QByteArrayView data, QByteArrayView key);
    QByteArray decrypt(QByteArrayView data, QByteArrayView key);

private:
    bool hasContext() const;
    bool accepts(QByteArrayView data, QByteArrayView key, int leastDataSize) const;
    bool cipherData(QByteArrayView input, QByteArrayView key, const char* iv, char* output);

    OpenSslPointer<EVP_CIPHER_CTX> m_ctx;
    QByteArray m_scheduledKey;
};
