// A bound on the pictures of users and rooms. One goes out with a few more bytes around it than it came with,
// and must still fit into a frame.
#pragma once

#include "serialization/DataFrame.h"

inline constexpr qsizetype MaxPictureSize = DataFrame::MaxPayloadSize - 128;
