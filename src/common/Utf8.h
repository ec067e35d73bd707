// Decodes a text so that it comes back as it was written. QString::fromUtf8 alone drops a leading U+FEFF.
#pragma once

#include <QString>
#include <QStringDecoder>

inline QString fromUtf8Exactly(QByteArrayView bytes)
{
    if (bytes.isEmpty() || bytes.front() != '\xef')
        return QString::fromUtf8(bytes);
    using enum QStringDecoder::Flag;
    return QStringDecoder(QStringDecoder::Utf8, QStringDecoder::Flags(ConvertInitialBom) | Stateless)(bytes);
}
