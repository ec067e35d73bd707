#include "engine/users/Thumbnail.h"

#include <QBuffer>
#include <QImage>
#include <QImageReader>

namespace {

constexpr QSize ThumbnailSize(64, 64);

// A few bytes can announce any size. This is 128 MiB in memory, and about a second of work.
constexpr qint64 MaxPixelCount = 32 << 20;

// Each scan of a progressive JPEG takes a dozen bytes and a walk over the whole picture. Cameras write ten.
constexpr qsizetype MaxJpegScanCount = 200;
constexpr char JpegScanMarker[] = "\xFF\xDA";

// No other decoder gets to see an upload. An SVG can name any file of this machine, which would be drawn into
// the thumbnail, and an MNG of 200 bytes can loop without end. The formats without a signature come last.
constexpr const char* AllowedFormats[] = {"jpeg", "png",  "gif", "webp", "bmp",
                                          "tiff", "icns", "ico", "tga",  "wbmp"};

QImage decode(const QByteArray& imageData)
{
    for (const char* format : AllowedFormats) {
        QBuffer input;
        input.setData(imageData);
        QImageReader reader(&input, format);
        reader.setAutoDetectImageFormat(false);
        if (!reader.canRead())
            continue;

        // The pictures inside an icon file do not show here. Qt's own limit on allocations holds for them.
        const QSize size = reader.size();
        if (qint64(size.width()) * size.height() > MaxPixelCount)
            return {};
        if (reader.format() == "jpeg" && imageData.count(JpegScanMarker) > MaxJpegScanCount)
            return {};
        if (QImage image; reader.read(&image)) // or it is another format: a TGA begins like an ICO
            return image;
    }
    return {};
}

} // namespace

QByteArray makeThumbnail(const QByteArray& imageData)
{
    const QImage image = decode(imageData);
    if (image.isNull())
        return {};

    QBuffer output;
    const QImage scaled = image.scaled(ThumbnailSize, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    if (!scaled.save(&output, "JPEG"))
        return {};

    QByteArray thumbnail = output.data();
    thumbnail.squeeze();
    return thumbnail;
}
