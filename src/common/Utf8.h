// What Qt lacks for texts in UTF-8.
#pragma once

#include <QString>
#include <QStringDecoder>

#include <cstring>

// Decodes a text so that it comes back as it was written. QString::fromUtf8 alone drops a leading U+FEFF.
inline QString fromUtf8Exactly(QByteArrayView bytes)
{
    if (bytes.isEmpty() || bytes.front() != '\xef')
        return QString::fromUtf8(bytes);
    using enum QStringDecoder::Flag;
    return QStringDecoder(QStringDecoder::Utf8, QStringDecoder::Flags(ConvertInitialBom) | Stateless)(bytes);
}

// The size of text.toUtf8(), which would take three times the memory of the text, and much longer.
inline qsizetype utf8SizeOf(QStringView text)
{
    constexpr qsizetype BlockSize = 16;
    const auto isAscii = [](const char16_t* block) {
        quint64 words[BlockSize * sizeof(char16_t) / sizeof(quint64)];
        std::memcpy(words, block, sizeof words);
        return ((words[0] | words[1] | words[2] | words[3]) & 0xff80'ff80'ff80'ff80) == 0;
    };
    const auto hasPairAt = [&](qsizetype i) {
        return text[i].isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate();
    };

    qsizetype size = 0;
    for (qsizetype i = 0; i < text.size();) {
        const qsizetype endOfBlock = std::min(i + BlockSize, text.size());
        if (endOfBlock - i == BlockSize && isAscii(text.utf16() + i)) {
            size += BlockSize;
            i = endOfBlock;
        }
        while (i < endOfBlock) {
            const char16_t unit = text[i].unicode();
            const bool isPair = hasPairAt(i);
            // Half a pair becomes a question mark.
            size += isPair ? 4 : unit < 0x80 || QChar::isSurrogate(unit) ? 1 : unit < 0x800 ? 2 : 3;
            i += isPair ? 2 : 1;
        }
    }
    return size;
}
