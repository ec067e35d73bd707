// Makes the small picture by which a user is shown in lists.
#pragma once

#include <QByteArray>

// A JPEG of 64 by 64 pixels and a few kilobytes, stretched to fit. Empty for bytes that are no picture of a
// common raster format, or one of more than 33 million pixels (8 million for an animated WebP). For any
// thread; large pictures are decoded one at a time.
QByteArray makeThumbnail(const QByteArray& imageData);
