// The organisation in an engine of its own, and short words for the answers that tests expect.
#pragma once

#include "engine/permissions/PermissionWatchers.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/engine/TestEngine.h"
#include "support/organisation/Organisation.h"

namespace organisation {

inline const Permission Yes = Permission::granted();
inline const Permission No = Permission::denied();

inline Permission no(const QString& reason)
{
    return Permission::denied(reason);
}

inline Permission notIn(qint64 roomId, qint64 userId = Stranger)
{
    return no(QString("UserToRoomRelation not found by userId=%1 and roomId=%2.").arg(userId).arg(roomId));
}

class PermissionsFixture : public testing::Test
{
protected:
    Asker as(qint64 userId) const { return Asker(userId, engine.get()); }

    LogCapture log;
    TestEngine engine;
    Organisation organisation{engine.get()};
};

} // namespace organisation
