/*
 * Encrypts and decrypts through one OpenSSL context that lives as long as the object. The
 * constructor fixes the cipher, and each call then supplies only the IV and, if it differs from
 * the last one, the key. Both directions check their input first and share cipherData; they differ
 * in where the IV comes from and where the output begins.
 */
#include "network/AesCrypt.h"

#include "network/tls/OpenSslUtil.h"

#include <QDebug>

#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

namespace {

void printError(const char* message)
{
    // Peeking leaves the error in OpenSSL's queue for this thread.
    const unsigned long code = ERR_peek_last_error();
    const char* reason = ERR_reason_error_string(code);
    qCritical("%s: %s (0x%08lx)", message, reason ? reason : "", code);
}

// OpenSSL's functions give 1 for success.
bool succeeded(int result, const char* errorMessage)
{
    if (result != 1)
        printError(errorMessage);
    return result == 1;
}

uchar* bytes(char* data)
{
    return reinterpret_cast<uchar*>(data);
}

const uchar* bytes(const char* data)
{
    return reinterpret_cast<const uchar*>(data);
}

} // namespace

AesCrypt::AesCrypt()
{
    OpenSslUtil::loadDefaultProvider();
    // The cipher is set here without key or IV, which is why cipherData can pass null for it.
    m_ctx.reset(EVP_CIPHER_CTX_new());
    if (!m_ctx)
        printError("Failed to create cipher context.");
    else if (!EVP_EncryptInit_ex(m_ctx.get(), EVP_aes_256_ctr(), nullptr, nullptr, nullptr))
        printError("Failed to init cipher context.");
}

QByteArray AesCrypt::generateCryptKey()
{
    QByteArray key(keyLength(), Qt::Uninitialized);
    if (!succeeded(RAND_bytes(bytes(key.data()), keyLength()), "Failed to generate crypt key."))
        return {};
    return key;
}

bool AesCrypt::setPaddingEnabled(bool isEnabled)
{
    return hasContext()
           && succeeded(EVP_CIPHER_CTX_set_padding(m_ctx.get(), isEnabled), "Failed to set padding mode.");
}

QByteArray AesCrypt::encrypt(QByteArrayView data, QByteArrayView key)
{
    // Empty data is refused, so an empty result of encryption means failure.
    if (!accepts(data, key, 1))
        return {};
    // The IV goes in front of the cipher text, in the same buffer: 100 bytes of data give 116.
    QByteArray output(ivLength() + data.size(), Qt::Uninitialized);
    char* iv = output.data();
    // Each call needs a fresh IV, because counter mode with the same key and IV repeats its key
    // stream.
    if (!succeeded(RAND_bytes(bytes(iv), ivLength()), "Failed to generate IV"))
        return {};
    return cipherData(data, key, iv, iv + ivLength()) ? output : QByteArray();
}

QByteArray AesCrypt::decrypt(QByteArrayView data, QByteArrayView key)
{
    // Data of exactly 16 bytes is an IV alone. It passes, but its empty result looks the same as a
    // failure.
    if (!accepts(data, key, ivLength()))
        return {};
    QByteArray output(data.size() - ivLength(), Qt::Uninitialized);
    return cipherData(data.sliced(ivLength()), key, data.data(), output.data()) ? output : QByteArray();
}

bool AesCrypt::hasContext() const
{
    if (!m_ctx)
        qCritical() << "m_ctx == nullptr";
    return m_ctx != nullptr;
}

bool AesCrypt::accepts(QByteArrayView data, QByteArrayView key, int leastDataSize) const
{
    if (!hasContext())
        return false;
    if (key.size() != keyLength()) {
        qCritical() << "Invalid crypt key size.";
        return false;
    }
    if (data.size() < leastDataSize) {
        qCritical() << "Insufficient input data";
        return false;
    }
    return true;
}

// Counter mode is its own inverse, and holds no bytes back for a last block.
bool AesCrypt::cipherData(QByteArrayView input, QByteArrayView key, const char* iv, char* output)
{
    // No key is scheduled at first, and an accepted key has 32 bytes, so the first call always
    // counts as new.
    const bool isNewKey = key != m_scheduledKey;
    // A null key tells OpenSSL to keep its key schedule and take only the new IV, which spares the
    // expansion of the key.
    const uchar* newKey = isNewKey ? bytes(key.data()) : nullptr;
    if (!succeeded(EVP_EncryptInit_ex(m_ctx.get(), nullptr, nullptr, newKey, bytes(iv)),
                   "Failed to init context with key and IV.")) {
        // After a failure it is uncertain which key the context holds. Forgetting it makes the
        // next call pass its key again.
        m_scheduledKey.clear();
        return false;
    }
    // Remembered only after success, since a match here later means that the context already has
    // this key.
    if (isNewKey)
        m_scheduledKey = key.toByteArray();

    int length = 0;
    return succeeded(
        EVP_EncryptUpdate(m_ctx.get(), bytes(output), &length, bytes(input.data()), int(input.size())),
        "Failed to process data.");
}
