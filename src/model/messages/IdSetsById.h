// A map from an id to a set of ids lies in a list as pairs of an Int64 and an Int64List, up to the list's
// end.
#pragma once

#include "common/FlatSet.h"
#include "serialization/ArgReader.h"

#include <QMap>

inline void writeIdSets(ArgList& args, const QMap<qint64, FlatSet<qint64>>& sets)
{
    for (const auto& [id, set] : sets.asKeyValueRange()) {
        args.appendInt64(id);
        args.appendInt64List(set);
    }
}

inline QMap<qint64, FlatSet<qint64>> readIdSets(ArgReader& reader)
{
    QMap<qint64, FlatSet<qint64>> sets;
    while (reader.hasNext()) {
        const qint64 id = reader.nextInt64();
        sets.insert(id, reader.nextInt64List());
    }
    return sets;
}
