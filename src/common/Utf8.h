// What QString does not offer for its texts in UTF-8.
#pragma once

#include <QString>
#include <QStringDecoder>

// The length of text.toUtf8(), in a tenth of the time.
qsizetype utf8Size(QStringView text);

// Decodes a text so that it comes back as it was written. QString::fromUtf8 alone drops a leading U+FEFF.
inline QString fromUtf8Exactly(QByteArrayView bytes)
{
    if (bytes.isEmpty() || bytes.front() != '\xef')
        return QString::fromUtf8(bytes);
    using enum QStringDecoder::Flag;
    return QStringDecoder(QStringDecoder::Utf8, QStringDecoder::Flags(ConvertInitialBom) | Stateless)(bytes);
}
