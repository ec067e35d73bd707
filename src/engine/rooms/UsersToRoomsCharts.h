// The charts of users and their checksums, each kept until something changes that the user can see. One
// change sends many clients asking, most of them to learn that their copy is current: a kept checksum tells
// them so without a chart. Hashing a chart is work for another thread, so the caller does it:
//
//     if (charts->isKnownToBeCurrent(userId, checksumOfClient))
//         return UsersToRoomsChart();
//     LongWork<> preparation = charts->prepareChartOf(userId);
//     co_await preparation;
//     const qint64 version = charts->versionOf(userId);
//     const UsersToRoomsChart chart = charts->chartOf(userId);
//     ...                                                      // chart.checksum(), on the thread pool
//     charts->keepChecksum(userId, version, checksum);
#pragma once

#include "engine/SubEngine.h"
#include "model/rooms/UsersToRoomsChart.h"
#include "tasks/LongWork.h"

#include <QCache>
#include <QHash>

class UsersToRoomsCharts
{
public:
    explicit UsersToRoomsCharts(const EngineContext& context);

    // Looks up in slices what chartOf would have to ask the database for.
    LongWork<> prepareChartOf(qint64 userId);
    UsersToRoomsChart chartOf(qint64 userId);

    // Changes whenever the user's chart may have changed.
    qint64 versionOf(qint64 userId) const;

    void keepChecksum(qint64 userId, qint64 version, const QByteArray& checksum);
    // Empty if that of the current chart has not been kept.
    QByteArray keptChecksumOf(qint64 userId) const;
    bool isKnownToBeCurrent(qint64 userId, const QByteArray& checksum) const;

    void forgetKeptAnswers();

private:
    // A chart takes 0.6 MB for a room of 10,000. Beyond this, those that were asked for last are kept.
    static constexpr qsizetype MaxKeptBytes = 32 << 20;

    template<class T>
    struct Kept
    {
        qint64 version = -1;
        T value;
    };

    bool isKept(qint64 userId) const;

    const Engine* m_engine;
    const ChangeCounter* m_changes;
    QCache<qint64, Kept<UsersToRoomsChart>> m_chartByUserId{MaxKeptBytes};
    QHash<qint64, Kept<QByteArray>> m_checksumByUserId;
};
