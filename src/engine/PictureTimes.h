// When the pictures of users, or of rooms, were last changed. Every client asks for a checksum over these
// times when it connects. In the database a time lies behind its picture, so that finding one takes as long
// as reading the whole picture: each is looked up once, and kept until that picture changes.
#pragma once

#include "common/FlatSet.h"

#include <QDeadlineTimer>
#include <QHash>

#include <functional>

class PictureTimes
{
public:
    // Gives -1 where there is no picture.
    using Lookup = std::function<qint64(qint64 id)>;

    static constexpr int SliceMs = 5;

    explicit PictureTimes(Lookup lookUp) : m_lookUp(std::move(lookUp)) {}

    // Looks up what is missing until the time is over. True once all of them are kept.
    bool load(const FlatSet<qint64>& ids, QDeadlineTimer end);

    // Covers who has a picture and when that changed.
    QByteArray checksum(const FlatSet<qint64>& ids);

    void forget(qint64 id) { m_timeById.remove(id); }
    void clear() { m_timeById.clear(); }

private:
    const Lookup m_lookUp;
    QHash<qint64, qint64> m_timeById;
};
