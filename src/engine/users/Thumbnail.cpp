#include "engine/users/Thumbnail.h"

#include "engine/users/DrawnPart.h"

#include <QBuffer>
#include <QColorSpace>
#include <QImage>
#include <QImageReader>
#include <QSemaphore>
#include <QtEndian>

namespace {

constexpr QSize ThumbnailSize(64, 64);

// A few bytes can announce any size. This is 128 MiB in memory, and about a second of work.
constexpr qint64 MaxPixelCount = 32 << 20;

// For all large pictures that are being decoded. One that may take more waits until it is alone.
constexpr qint64 MaxMemory = 256 << 20;
constexpr qint64 MemoryOfSmallPicture = 8 << 20;

// The most that a decoder and Qt's scaling take together. A JPEG takes four, unless it is progressive.
constexpr qint64 MaxBytesPerPixel = 12;

// Each scan of a progressive JPEG takes a dozen bytes and a walk over the whole picture. Cameras write ten.
constexpr qsizetype MaxJpegScanCount = 200;
constexpr char JpegScanMarker[] = "\xFF\xDA";

// Clients apply the colour profile of a thumbnail. It has a few kilobytes, but a picture can bring megabytes.
constexpr qsizetype MaxProfileSize = 4096;

// No other decoder gets to see an upload. An SVG can name any file of this machine, which would be drawn into
// the thumbnail, and an MNG of 200 bytes can loop without end. The formats without a signature come last.
constexpr const char* AllowedFormats[] = {"jpeg", "png",  "gif", "webp", "bmp",
                                          "tiff", "icns", "ico", "tga",  "wbmp"};

// Qt takes memory for an animation as soon as it is asked for the size.
bool isLargeAnimation(const QByteArray& imageData)
{
    constexpr qint64 MaxAnimationPixelCount = 8 << 20;
    constexpr qsizetype Flags = 20, Width = 24, Height = 27, HeadSize = 31;
    constexpr char AnimationFlag = 2;
    if (imageData.size() < HeadSize || imageData.sliced(8, 8) != "WEBPVP8X")
        return false;
    const auto sideAt = [&](qsizetype position) {
        return 1 + (qFromLittleEndian<quint32>(imageData.data() + position) & 0xFFFFFF);
    };
    return (imageData[Flags] & AnimationFlag)
           && qint64(sideAt(Width)) * sideAt(Height) > MaxAnimationPixelCount;
}

bool mayTakeTooMuch(const QSize& size)
{
    return MaxBytesPerPixel * size.width() * size.height() > MaxMemory;
}

QImage scaled(QImage image)
{
    if (image.format() == QImage::Format_Grayscale16 && mayTakeTooMuch(image.size()))
        image.convertTo(QImage::Format_RGB32); // or Qt would make it one of 64 bits a pixel
    return image.scaled(ThumbnailSize, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

QImage decodeAndScale(const QByteArray& imageData)
{
    static QSemaphore freeMemory(MaxMemory);
    for (const char* format : AllowedFormats) {
        QBuffer input;
        input.setData(imageData);
        QImageReader reader(&input, format);
        reader.setAutoDetectImageFormat(false);
        if (!reader.canRead())
            continue;

        // The pictures inside an ICNS do not show here. Qt's own limit on allocations holds for them.
        const QSize size = reader.size();
        const qint64 pixelCount = size.isValid() ? qint64(size.width()) * size.height() : MaxPixelCount;
        const qsizetype jpegScanCount = reader.format() == "jpeg" ? imageData.count(JpegScanMarker) : 0;
        if (pixelCount > MaxPixelCount || jpegScanCount > MaxJpegScanCount)
            return {};
        if (jpegScanCount > 1 && mayTakeTooMuch(size))
            reader.setScaledSize(size / 4); // what the scans add up to is kept beside the image

        const qint64 memory = pixelCount * (jpegScanCount == 1 ? 4 : MaxBytesPerPixel);
        const int share = memory <= MemoryOfSmallPicture ? 0 : std::min(memory, MaxMemory);
        freeMemory.acquire(share);
        const QSemaphoreReleaser releaser(freeMemory, share);
        if (QImage image; reader.read(&image)) // or it is another format: a TGA begins like an ICO
            return scaled(std::move(image));
    }
    return {};
}

} // namespace

QByteArray makeThumbnail(const QByteArray& imageData)
{
    QImage image = isLargeAnimation(imageData) ? QImage() : decodeAndScale(drawnPart(imageData));
    if (image.isNull())
        return {};

    if (image.colorSpace().iccProfile().size() > MaxProfileSize) {
        image.convertToColorSpace(QColorSpace::SRgb);
        image.setColorSpace({});
    }
    QBuffer output;
    if (!image.save(&output, "JPEG"))
        return {};

    QByteArray thumbnail = output.data();
    thumbnail.squeeze();
    return thumbnail;
}
