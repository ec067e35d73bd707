// The checksums over the pictures of sets of users, or of rooms. Every client asks for them when it connects,
// and each is a read of the database, so they are kept until a picture changes.
#pragma once

#include "common/FlatSet.h"

#include <QCache>

#include <functional>

class PictureChecksums
{
public:
    QByteArray findOrCalculate(const FlatSet<qint64>& ids, const std::function<QByteArray()>& calculate);
    void clear() { m_byIds.clear(); }

private:
    static constexpr qsizetype MaxKeptBytes = 8 << 20;

    QCache<QList<qint64>, QByteArray> m_byIds{MaxKeptBytes};
};
