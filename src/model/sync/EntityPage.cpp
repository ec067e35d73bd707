#include "model/sync/EntityPage.h"

#include "common/Sha1.h"

QByteArray EntityPageList::calculateChecksum() const
{
    // Copying the short checksums together costs less than a call into the hash for each of them.
    QByteArray checksums;
    checksums.reserve(m_pages.size() * Sha1::DigestSize);
    for (const EntityPage& page : m_pages)
        checksums.append(page.m_checksum);
    return Sha1::hash(checksums);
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
