#include "common/Utf8.h"

qsizetype utf8Size(QStringView text)
{
    // The compiler makes wide instructions only of a loop whose length it knows, and whose sums are as small
    // as the characters.
    constexpr qsizetype BlockSize = 4096;
    const char16_t* const units = text.utf16();
    qsizetype size = text.size();
    bool hasSurrogates = false;
    const auto count = [&](qsizetype begin, qsizetype length) {
        quint16 moreBytes = 0;
        quint16 surrogates = 0;
        for (qsizetype i = 0; i < length; ++i) {
            const char16_t unit = units[begin + i];
            moreBytes += quint16(unit >= 0x80) + quint16(unit >= 0x800);
            surrogates |= quint16((unit & 0xf800) == 0xd800);
        }
        size += moreBytes;
        hasSurrogates |= surrogates != 0;
    };
    qsizetype done = 0;
    for (; done + BlockSize <= text.size(); done += BlockSize)
        count(done, BlockSize);
    count(done, text.size() - done);
    // One that has lost its other half takes more than half of the pair.
    return hasSurrogates ? text.toUtf8().size() : size;
}
