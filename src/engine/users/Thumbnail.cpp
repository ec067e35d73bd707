#include "engine/users/Thumbnail.h"

#include <QBuffer>
#include <QImage>
#include <QImageReader>

namespace {

constexpr QSize ThumbnailSize(64, 64);

QImage decode(const QByteArray& imageData)
{
    QBuffer input;
    input.setData(imageData);
    QImageReader reader(&input);

    // An SVG, packed or not, can name any file of this machine, which would then be drawn into the thumbnail,
    // or be waited for without end.
    const QByteArray format = reader.format();
    if (format.isEmpty() || format.startsWith("svg"))
        return {};
    return reader.read();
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
