// Whatever a user uploads as his picture: the part that is drawn has nothing left to cut off, and the
// thumbnail is small.
#include "engine/users/Thumbnail.h"
#include "engine/users/DrawnPart.h"

#include "Fuzz.h"

#include <algorithm>

void fuzz(const QByteArray& bytes)
{
    constexpr qsizetype SmallestIcns = 8, MaxThumbnailSize = 16'384;
    const QByteArray drawn = drawnPart(bytes);
    require(drawn.size() <= std::max(bytes.size(), SmallestIcns));
    require(drawnPart(drawn) == drawn);
    require(makeThumbnail(bytes).size() <= MaxThumbnailSize);
}
