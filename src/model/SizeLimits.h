// Limits on what clients may store that hold for other sources too: the web API, the directory, and what the
// database has from before there were limits.
#pragma once

#include "common/SizeLimit.h"
#include "serialization/DataFrame.h"

// All names are held in memory.
inline constexpr SizeLimit RoomNameLimit(10'000, "Room name is too long.");

// No file system takes a name half as long.
inline constexpr SizeLimit FileNameLimit(1000, "File name is too long.");

// A SHA-1.
inline constexpr SizeLimit FileChecksumLimit(20, "File checksum is too long.");

// Pictures go out with a few more bytes around them than they came with, and must still fit into a frame.
inline constexpr SizeLimit PictureLimit(DataFrame::MaxPayloadSize - 128, "Picture is too large.");
inline constexpr SizeLimit ThumbnailLimit(DataFrame::MaxPayloadSize - 4096, "Thumbnail is too large.");

// Far above any real profile. All users are kept in memory, and a user is sent whole: with a profile of
// megabytes he would be missing from the lists of all clients.
inline constexpr SizeLimit ProfileLimit(250'000, "Profile is too large.");
