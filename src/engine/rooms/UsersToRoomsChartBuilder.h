// Works out what one user may see of the organisation: his rooms with all their memberships, and as users
// himself, the members of those rooms and whoever has written in them. An administrator sees every user, but
// only his own rooms. UsersToRoomsCharts keeps the results.
#pragma once

#include "model/rooms/UsersToRoomsChart.h"

class Engine;

class UsersToRoomsChartBuilder
{
public:
    UsersToRoomsChartBuilder(qint64 targetUserId, const Engine* engine);

    UsersToRoomsChart buildMasterChart() const;

private:
    EntityIdToLastModifiedMap visibleUsers(const FlatSet<qint64>& roomIds,
                                           const UserToRoomRelationSet& relations) const;
    FlatSet<qint64> targetAndAuthorIds(const FlatSet<qint64>& roomIds) const;

    qint64 m_targetUserId;
    const Engine* m_engine;
};
