// Hashing and comparing of bytes, and a decoding of hexadecimal text that, unlike Qt's, notices wrong
// characters.
#pragma once

#include <QByteArray>

#include <optional>

namespace ByteArrayUtil {

// The same in every process. To hash bytes in pieces, pass the result for those in front.
qint64 int64HashCode(QByteArrayView bytes, qint64 hashOfEarlierBytes = 0);

// Logs a text that it cannot decode, and leaves the bytes untouched then.
[[nodiscard]] bool fromHex(const QByteArray& hexEncoded, QByteArray* bytes);

// The same without the log line: for tokens, keys and session ids.
std::optional<QByteArray> fromSecretHex(const QByteArray& hexEncoded);

// Takes the same time wherever the two differ. Their lengths are not kept secret.
bool areSecretsEqual(QByteArrayView left, QByteArrayView right);

} // namespace ByteArrayUtil
