// The summary checksum of one changing map at one page size. It keeps the digests of the pages, 20 bytes
// each, and hashes again only from the first changed page on: after a new message, that is the last page.
//
//     map.insert(id, now);
//     summary.noteChange(id);                  // after every insertion, replacement and removal
//     answer(summary.calculate(map));
//
// The answer equals EntityPageList(map.paginate(pageSize)).calculateChecksum().
#pragma once

#include "model/sync/IdToTimeMap.h"

#include <limits>

class SummaryChecksum
{
public:
    explicit SummaryChecksum(qint64 pageSize) : m_pageSize(std::max<qint64>(pageSize, 1)) {}

    qint64 pageSize() const { return m_pageSize; }

    void noteChange(qint64 entityId);
    QByteArray calculate(const IdToTimeMap& map);

private:
    qint64 m_pageSize;
    QByteArray m_pageDigests;
    QByteArray m_checksum;                                        // empty while it is out of date
    qint64 m_firstChangedId = std::numeric_limits<qint64>::min(); // counts only then
};
