#include "engine/rooms/RoomPictureEngine.h"

#include "common/TimeUtil.h"
#include "engine/EngineEvents.h"
#include "storage/RoomPictureDao.h"
#include "storage/Storage.h"

bool RoomPictureEngine::createOrUpdateRoomPicture(qint64 roomId, const QByteArray& imageData,
                                                  const RoomPictureProperties& properties)
{
    const RoomPicture stored = findRoomPictureByRoomId(roomId);
    const qint64 now = TimeUtil::timeOfNextChange(stored.m_lastModifiedUtcMillis);
    const qint64 created = stored.isNull() ? now : stored.m_createdUtcMillis;
    return createOrUpdateRoomPicture(RoomPicture::of(roomId, imageData, properties, created, now));
}

bool RoomPictureEngine::createOrUpdateRoomPicture(const RoomPicture& picture)
{
    if (!checkRoomExists(picture.m_roomId))
        return false;

    m_times.forget(picture.m_roomId);
    m_storage->roomPictureDao()->insertOrReplaceRoomPicture(picture);
    announce(RoomPictureUpdatedEngineEvent(picture.m_roomId));
    return true;
}

void RoomPictureEngine::deleteRoomPictureByRoomId(qint64 roomId)
{
    m_times.forget(roomId);
    m_storage->roomPictureDao()->deleteRoomPictureByRoomId(roomId);
    announce(RoomPictureDeletedEngineEvent(roomId));
}

RoomPicture RoomPictureEngine::findRoomPictureByRoomId(qint64 roomId) const
{
    return m_storage->roomPictureDao()->findRoomPictureByRoomId(roomId);
}

bool RoomPictureEngine::preloadPictureTimes(const FlatSet<qint64>& roomIds) const
{
    return m_times.load(roomIds, QDeadlineTimer(PictureTimes::SliceMs));
}

QByteArray RoomPictureEngine::roomPicturesChecksumByRoomIds(const FlatSet<qint64>& roomIds) const
{
    return m_times.checksum(roomIds);
}

qint64 RoomPictureEngine::roomPictureLastModifiedUtcMillisByRoomId(qint64 roomId) const
{
    return m_storage->roomPictureDao()->roomPictureLastModifiedUtcMillisByRoomId(roomId);
}

qint64 RoomPictureEngine::roomPictureCount() const
{
    return m_storage->roomPictureDao()->roomPictureCount();
}
