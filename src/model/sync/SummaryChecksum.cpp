/*
 * Caches the checksum until a change is noted, then rehashes from the page of the smallest changed
 * id on.
 */
#include "model/sync/SummaryChecksum.h"

#include "model/sync/PageHashing.h"

void SummaryChecksum::noteChange(qint64 entityId)
{
    // Several changes before the next calculation keep the smallest id. The initial minimum makes
    // the first calculation cover the whole map.
    m_firstChangedId = m_checksum.isEmpty() ? std::min(m_firstChangedId, entityId) : entityId;
    m_checksum.clear();
}

QByteArray SummaryChecksum::calculate(const IdToTimeMap& map)
{
    if (!m_checksum.isEmpty())
        return m_checksum;

    // With 100 entries a page and the change at position 250, 2 pages stay: 40 bytes of digests
    // are kept and hashing resumes at entry 200.
    const qint64 unchangedPages = (map.lowerBound(m_firstChangedId) - map.begin()) / m_pageSize;
    m_pageDigests.truncate(unchangedPages * Sha1::DigestSize);
    hashPages({map.begin() + unchangedPages * m_pageSize, map.end()}, m_pageSize,
              [this](std::span<const IdAndTime>, QByteArrayView digest) { m_pageDigests.append(digest); });
    m_checksum = Sha1::hash(m_pageDigests);
    return m_checksum;
}
