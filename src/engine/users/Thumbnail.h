// Makes the small picture by which a user is shown in lists.
#pragma once

#include <QByteArray>

// A JPEG of 64 by 64 pixels, stretched to fit; empty for bytes that are no usable image. For any thread.
QByteArray makeThumbnail(const QByteArray& imageData);
