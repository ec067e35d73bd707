#include "engine/users/DrawnPart.h"

#include <QList>
#include <QtEndian>

#include <algorithm>

namespace {

constexpr QByteArrayView PngSignature("\x89PNG\r\n\x1A\n");
constexpr QByteArrayView JpegSignature("\xFF\xD8");
constexpr QByteArrayView IcnsSignature("icns");
constexpr QByteArrayView IcoSignature("\0\0\1\0", 4), CursorSignature("\0\0\2\0", 4);

// The decoder takes long to look at an icon, and looks at all of them before it draws one. Files have up to
// thirty.
constexpr int MaxIcnsBlockCount = 100;

// The decoder walks through all parts of a profile for each that it adds. They are numbered by a byte.
constexpr int MaxJpegProfilePartCount = 255;

QByteArray drawnPartOfPng(QByteArrayView png)
{
    constexpr qsizetype FrameSize = 12; // length and type before the data of a chunk, a checksum behind
    QList<QByteArrayView> colours = {"tRNS", "gAMA", "cHRM", "sRGB", "iCCP", "pHYs"};
    QByteArray drawn = png.first(PngSignature.size()).toByteArray();
    png = png.sliced(PngSignature.size());
    while (png.size() >= FrameSize) {
        const auto size = std::min<qsizetype>(png.size(), FrameSize + qFromBigEndian<quint32>(png.data()));
        const QByteArrayView type = png.sliced(4, 4);
        const bool isPicture = type[0] >= 'A' && type[0] <= 'Z';
        if (isPicture || colours.removeOne(type)) // a decoder would log each that comes again
            drawn += png.first(size);
        png = png.sliced(size);
    }
    return drawn;
}

QByteArray drawnPartOfJpeg(QByteArrayView jpeg)
{
    constexpr uchar FirstSegment = 0xC0, FirstWithoutLength = 0xD0, End = 0xD9;
    constexpr uchar App1 = 0xE1, Profile = 0xE2, AdobeColours = 0xEE, App15 = 0xEF, Comment = 0xFE;
    constexpr uchar Filling = 0xFF; // would be a marker with what stands behind a segment that is left out
    QByteArray drawn;
    int profilePartCount = 0;
    while (!jpeg.isEmpty()) {
        const uchar marker = jpeg.size() >= 4 && jpeg[0] == '\xFF' ? jpeg[1] : 0;
        const bool hasLength =
            marker >= FirstSegment && marker != Filling && (marker < FirstWithoutLength || marker > End);
        const qsizetype size =
            hasLength ? 2 + qFromBigEndian<quint16>(jpeg.data() + 2) : jpeg.indexOf('\xFF', 1);
        const QByteArrayView piece = size < 0 || size > jpeg.size() ? jpeg : jpeg.first(size);
        jpeg = jpeg.sliced(piece.size());

        const bool isOtherData =
            marker >= App1 && marker <= App15 && marker != Profile && marker != AdobeColours;
        const bool isSurplus = marker == Profile && ++profilePartCount > MaxJpegProfilePartCount;
        if (marker != Comment && marker != Filling && !isOtherData && !isSurplus)
            drawn += piece;
        if (marker == End)
            break; // cameras append further pictures
    }
    return drawn;
}

constexpr qsizetype IcnsHeadSize = 8; // the type and length of a block, and of the whole file

QByteArray icnsBlock(QByteArrayView type, const QByteArray& data)
{
    char size[4];
    qToBigEndian(quint32(IcnsHeadSize + data.size()), size);
    return type.toByteArray().append(size, sizeof(size)).append(data);
}

QByteArray drawnPartOfIcns(QByteArrayView icns)
{
    constexpr QByteArrayView TableOfContents = "TOC ";
    constexpr QByteArrayView Containers[] = {"icns", "tile", "over", "open", "drop", "odrp"};
    QByteArray drawn;
    int blockCount = 0;
    while (icns.size() >= IcnsHeadSize && blockCount < MaxIcnsBlockCount) {
        const QByteArrayView type = icns.first(4);
        const bool isContainer = std::ranges::find(Containers, type) != std::end(Containers);
        const auto size = std::clamp<qsizetype>(isContainer ? 0 : qFromBigEndian<quint32>(icns.data() + 4),
                                                IcnsHeadSize, icns.size());
        const QByteArrayView icon = icns.first(size).sliced(IcnsHeadSize);
        icns = icns.sliced(size);
        if (icon.isEmpty() || type == TableOfContents) // which would no longer be true
            continue;
        drawn += icnsBlock(type, icon.startsWith(PngSignature) ? drawnPartOfPng(icon) : icon.toByteArray());
        ++blockCount;
    }
    return icnsBlock(IcnsSignature, drawn);
}

// The first entry of the directory tells where the icon lies that is drawn.
QByteArray firstIconOfIco(const QByteArray& ico)
{
    constexpr qsizetype SizePosition = 14, OffsetPosition = 18, EntryEnd = 22;
    if (ico.size() < EntryEnd)
        return {};
    return ico.mid(qFromLittleEndian<quint32>(ico.data() + OffsetPosition),
                   qFromLittleEndian<quint32>(ico.data() + SizePosition));
}

} // namespace

QByteArray drawnPart(const QByteArray& imageData)
{
    if (imageData.startsWith(PngSignature))
        return drawnPartOfPng(imageData);
    if (imageData.startsWith(JpegSignature))
        return drawnPartOfJpeg(imageData);
    if (imageData.startsWith(IcnsSignature))
        return drawnPartOfIcns(imageData);
    if (imageData.startsWith(IcoSignature) || imageData.startsWith(CursorSignature)) {
        if (const QByteArray icon = firstIconOfIco(imageData); icon.startsWith(PngSignature))
            return drawnPartOfPng(icon);
    }
    return imageData;
}
