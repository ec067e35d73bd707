/*
 * Gives the kept checksum of a set of ids, or calculates and keeps it.
 */
#include "engine/PictureChecksums.h"

namespace {

constexpr qsizetype BytesOfAnEntryWithoutIds = 160;

} // namespace

QByteArray PictureChecksums::findOrCalculate(const FlatSet<qint64>& ids,
                                             const std::function<QByteArray()>& calculate)
{
    if (const QByteArray* kept = m_byIds.object(ids.toList()))
        return *kept;

    const QByteArray checksum = calculate();
    // The cost in bytes: a list with room for 1000 ids counts 160 + 8000 = 8160.
    const qsizetype bytes = BytesOfAnEntryWithoutIds + ids.toList().capacity() * qsizetype(sizeof(qint64));
    // QCache deletes an entry too big for it at once, so the local copy is returned.
    m_byIds.insert(ids.toList(), new QByteArray(checksum), bytes);
    return checksum;
}
