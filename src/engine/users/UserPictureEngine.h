// The pictures of users, and their thumbnails. A thumbnail is made once for each picture, when it is first
// asked for.
#pragma once

#include "engine/PictureTimes.h"
#include "engine/SubEngine.h"
#include "model/users/UserPicture.h"

#include <QHash>

class UserPictureEngine : public SubEngine
{
public:
    using SubEngine::SubEngine;

    // Last modified now; created now, unless it replaces a picture.
    bool createOrUpdateUserPicture(qint64 userId, const QByteArray& imageData,
                                   const UserPictureProperties& properties);
    bool createOrUpdateUserPicture(const UserPicture& picture);

    // Announced also when there was no picture.
    void deleteUserPictureByUserId(qint64 userId);

    UserPicture findUserPictureByUserId(qint64 userId) const;

    // Does a few milliseconds of loading. Until it gives true, the checksum may take seconds.
    bool preloadPictureTimes(const FlatSet<qint64>& userIds) const;
    QByteArray usersPicturesChecksumByUsersIds(const FlatSet<qint64>& userIds) const;

    // -1 without a picture.
    qint64 userPictureLastModifiedUtcMillisByUserId(qint64 userId) const;
    qint64 userPictureCount() const;

    // Empty without a usable picture. The first call decodes whatever the user has uploaded, which can take a
    // second.
    QByteArray findUserThumbnailByUserId(qint64 userId) const;

    // For a caller that must not wait for that: he runs makeThumbnail (Thumbnail.h) on another thread for the
    // picture that awaits it, unless that is null. The result is not kept if the picture has changed since.
    bool isThumbnailKept(qint64 userId) const { return m_thumbnailByUserId.contains(userId); }
    UserPicture pictureAwaitingThumbnail(qint64 userId) const;
    void keepThumbnail(const UserPicture& picture, const QByteArray& thumbnail);

    void forgetKeptAnswers();

private:
    void forgetAnswersAbout(qint64 userId);

    mutable QHash<qint64, QByteArray> m_thumbnailByUserId; // a few kilobytes each, of stored users only
    mutable PictureTimes m_times{
        [this](qint64 userId) { return userPictureLastModifiedUtcMillisByUserId(userId); }};
};
