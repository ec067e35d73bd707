// Changes a few bytes of a finished DataFrame without summing all of it again.
#pragma once

#include <QByteArray>

// A copy of the frame's bytes in which the payload holds the patch at that offset, where it must fit.
QByteArray patchedDataFrame(QByteArray frame, qsizetype offset, const QByteArray& patch);
