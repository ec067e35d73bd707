// Both readers of the map's form accept the same bytes, and a map survives its own.
#include "serialization/ArgMap.h"

#include "Fuzz.h"

void fuzz(const QByteArray& bytes)
{
    ArgMap map;
    QByteArrayView items[4];
    const bool isMap = ArgMap::fromByteArray(bytes, &map);
    require(ArgMap::findItems(bytes, 1, items) == isMap);
    if (!isMap)
        return;
    map.toString();
    ArgMap again;
    require(ArgMap::fromByteArray(map.toByteArray(), &again) && again == map);
}
