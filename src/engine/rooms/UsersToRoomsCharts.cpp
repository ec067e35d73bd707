/*
 * Keeps charts and checksums by user, each with the version at which it was made. An entry counts
 * only while its version equals versionOf, so nothing has to be removed when something changes: an
 * outdated entry is simply passed over until it is replaced.
 */
#include "engine/rooms/UsersToRoomsCharts.h"

#include "engine/ChangeCounter.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/rooms/UsersToRoomsChartBuilder.h"

namespace {

// An estimate from the element counts, used as the cost of a chart in the cache.
qsizetype bytesOf(const UsersToRoomsChart& chart)
{
    const qsizetype times =
        chart.m_userIdToLastModifiedPairs.size() + chart.m_roomIdToLastModifiedPairs.size();
    return sizeof(chart) + times * sizeof(IdAndTime)
           + chart.m_userToRoomRelations.size() * sizeof(UserToRoomRelation);
}

} // namespace

UsersToRoomsCharts::UsersToRoomsCharts(const EngineContext& context)
    : m_engine(context.engine),
      m_changes(context.changes)
{
}

LongWork<> UsersToRoomsCharts::prepareChartOf(qint64 userId)
{
    if (isKept(userId))
        co_return;
    const FlatSet<qint64> roomIds = m_engine->userToRoomRelationEngine()->roomIdsByUserId(userId);
    for (const qint64 roomId : roomIds) {
        // The result is dropped here: the call is made so that the builder's later question for
        // the same room is answered quickly.
        m_engine->textMessageEngine()->userIdsWhoCreatedTextMessagesInRoom(roomId);
        co_await giveWay();
    }
}

bool UsersToRoomsCharts::isKept(qint64 userId) const
{
    const auto* kept = m_chartByUserId.object(userId);
    return kept && kept->version == versionOf(userId);
}

UsersToRoomsChart UsersToRoomsCharts::chartOf(qint64 userId)
{
    const qint64 version = versionOf(userId);
    if (const auto* kept = m_chartByUserId.object(userId); kept && kept->version == version)
        return kept->value;

    const UsersToRoomsChart chart = UsersToRoomsChartBuilder(userId, m_engine).buildMasterChart();
    // The cache owns the object and deletes it at once if it costs more than the whole limit. That
    // is why the local chart is returned, not the kept one.
    m_chartByUserId.insert(userId, new Kept<UsersToRoomsChart>{version, chart}, bytesOf(chart));
    return chart;
}

qint64 UsersToRoomsCharts::versionOf(qint64 userId) const
{
    return m_changes->lastChangeSeenBy(userId, m_engine->userToRoomRelationEngine()->roomIdsByUserId(userId));
}

// If the checksum for version 12 arrives before that for version 9, the later arrival is dropped
// and 12 stays.
void UsersToRoomsCharts::keepChecksum(qint64 userId, qint64 version, const QByteArray& checksum)
{
    // Results come back in any order.
    Kept<QByteArray>& kept = m_checksumByUserId[userId];
    if (version > kept.version)
        kept = {version, checksum};
}

QByteArray UsersToRoomsCharts::keptChecksumOf(qint64 userId) const
{
    const Kept<QByteArray> kept = m_checksumByUserId.value(userId);
    return kept.version == versionOf(userId) ? kept.value : QByteArray();
}

bool UsersToRoomsCharts::isKnownToBeCurrent(qint64 userId, const QByteArray& checksum) const
{
    // An empty checksum must be ruled out first: it would equal the empty answer for "none kept",
    // and a client without a chart would be told that his is current.
    return !checksum.isEmpty() && checksum == keptChecksumOf(userId);
}

void UsersToRoomsCharts::forgetKeptAnswers()
{
    m_chartByUserId.clear();
    m_checksumByUserId.clear();
}
