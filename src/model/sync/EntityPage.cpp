/*
 * Condenses the checksums of a list of pages into one, and writes the list for the log. The order
 * of the pages counts.
 */
#include "model/sync/EntityPage.h"

#include "common/Sha1.h"

#include <QVarLengthArray>

QByteArray EntityPageList::calculateChecksum() const
{
    // Copying the short checksums together costs less than a call into the hash for each of them.
    constexpr qsizetype BatchSize = 4096;
    Sha1::Hasher hasher;
    // Holds less than BatchSize before each append, so the second half takes the overshoot without
    // a heap allocation.
    QVarLengthArray<char, 2 * BatchSize> batch;
    for (const EntityPage& page : m_pages) {
        const QByteArrayView checksum = page.m_checksum.bytes();
        batch.append(checksum.data(), checksum.size());
        if (batch.size() >= BatchSize) {
            hasher.add(batch);
            batch.clear();
        }
    }
    // Adds the remainder. Where batches end does not affect the digest, and an empty list gives
    // the SHA-1 of no bytes.
    hasher.add(batch);
    return hasher.finish();
}

QString EntityPageList::toString() const
{
    const auto textOf = [](const EntityPage& page) {
        return QString("{%1-%2:%3}")
            .arg(page.m_minEntityId)
            .arg(page.m_maxEntityId)
            .arg(logText(page.m_checksum));
    };
    return "EntityPageList[" + logTextOfEach(m_pages.begin(), m_pages.end(), textOf) + "]";
}
