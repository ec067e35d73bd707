// The pictures of rooms, stored as they come.
#pragma once

#include "engine/PictureTimes.h"
#include "engine/SubEngine.h"
#include "model/rooms/RoomPicture.h"

class RoomPictureEngine : public SubEngine
{
public:
    using SubEngine::SubEngine;

    // Last modified now; created now, unless it replaces a picture.
    bool createOrUpdateRoomPicture(qint64 roomId, const QByteArray& imageData,
                                   const RoomPictureProperties& properties);
    bool createOrUpdateRoomPicture(const RoomPicture& picture);

    // Announced also when there was no picture.
    void deleteRoomPictureByRoomId(qint64 roomId);

    RoomPicture findRoomPictureByRoomId(qint64 roomId) const;

    // Does a few milliseconds of loading. Until it gives true, the checksum may take seconds.
    bool preloadPictureTimes(const FlatSet<qint64>& roomIds) const;
    QByteArray roomPicturesChecksumByRoomIds(const FlatSet<qint64>& roomIds) const;

    // -1 without a picture.
    qint64 roomPictureLastModifiedUtcMillisByRoomId(qint64 roomId) const;
    qint64 roomPictureCount() const;

    void forgetKeptAnswers() { m_times.clear(); }

private:
    mutable PictureTimes m_times{
        [this](qint64 roomId) { return roomPictureLastModifiedUtcMillisByRoomId(roomId); }};
};
