// Cuts a picture from outside down to what its decoder needs to draw it. Comments, previews and other
// metadata can be packed a thousandfold, and decoders keep all of it: a few kilobytes would cost gigabytes,
// or minutes.
#pragma once

#include <QByteArray>

// Draws the same picture in the same colours. Of an icon file that is the icon that stands first.
QByteArray drawnPart(const QByteArray& imageData);
