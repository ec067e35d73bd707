#include "common/ByteArrayUtil.h"

#include <QDebug>

#include <openssl/crypto.h>

qint64 ByteArrayUtil::int64HashCode(QByteArrayView bytes, qint64 hashOfEarlierBytes)
{
    quint64 hash = hashOfEarlierBytes;
    for (const char byte : bytes)
        hash = hash * 31 + static_cast<qint8>(byte);
    return static_cast<qint64>(hash);
}

bool ByteArrayUtil::fromHex(const QByteArray& hexEncoded, QByteArray* bytes)
{
    const std::optional<QByteArray> decoded = fromSecretHex(hexEncoded);
    if (!decoded) {
        qCritical() << "Wrong hexEncoded arg:" << QString::fromUtf8(hexEncoded);
        return false;
    }
    *bytes = *decoded;
    return true;
}

std::optional<QByteArray> ByteArrayUtil::fromSecretHex(const QByteArray& hexEncoded)
{
    if (hexEncoded.size() % 2 != 0)
        return std::nullopt;
    if (std::ranges::all_of(hexEncoded, [](uchar byte) { return std::isxdigit(byte); }))
        return QByteArray::fromHex(hexEncoded); // the usual case, and much quicker

    QByteArray bytes;
    bytes.reserve(hexEncoded.size() / 2);
    for (qsizetype i = 0; i < hexEncoded.size(); i += 2) {
        bool isNumber = false;
        bytes += static_cast<char>(hexEncoded.sliced(i, 2).toUShort(&isNumber, 16));
        if (!isNumber)
            return std::nullopt;
    }
    return bytes;
}

bool ByteArrayUtil::areSecretsEqual(QByteArrayView left, QByteArrayView right)
{
    return left.size() == right.size() && CRYPTO_memcmp(left.data(), right.data(), left.size()) == 0;
}
