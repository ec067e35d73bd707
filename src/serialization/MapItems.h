// A map lies in a list as its keys and values in turn, ascending by key. Of a key that is read twice, the
// later value stays.
#pragma once

#include "serialization/WireItem.h"

// About what a node of a QMap takes from the heap.
inline constexpr qint64 MapEntrySize = 64;

template<class Map>
void writeEntries(ArgList& args, const Map& map)
{
    for (auto entry = map.begin(); entry != map.end(); ++entry) {
        WireItem<typename Map::key_type>::write(args, entry.key());
        WireItem<typename Map::mapped_type>::write(args, *entry);
    }
}

template<class Map>
void readEntry(ArgReader& reader, Map& map)
{
    const auto key = WireItem<typename Map::key_type>::read(reader);
    map.insert(key, WireItem<typename Map::mapped_type>::read(reader));
}

// Up to the end of the list.
template<class Map>
void readEntries(ArgReader& reader, Map& map)
{
    while (reader.hasNext() && reader.afford(MapEntrySize))
        readEntry(reader, map);
}

// The count is the sender's word: reading fails where the list ends before it.
template<class Map>
void readEntries(ArgReader& reader, Map& map, qint32 count)
{
    for (; count > 0 && reader.afford(MapEntrySize); --count)
        readEntry(reader, map);
}
