/*
 * Stores the pictures of users and keeps two things derived from them in memory: thumbnails, and
 * the times of change from which the checksum is made. A write for one user drops what is kept
 * about him, and later questions fill it again. A thumbnail comes from one blocking call, or in
 * steps: pictureAwaitingThumbnail hands out the picture, the caller scales it, and keepThumbnail
 * takes the result.
 */
#include "engine/users/UserPictureEngine.h"

#include "common/TimeUtil.h"
#include "engine/EngineEvents.h"
#include "engine/users/Thumbnail.h"
#include "storage/Storage.h"
#include "storage/UserDao.h"
#include "storage/UserPictureDao.h"

bool UserPictureEngine::createOrUpdateUserPicture(qint64 userId, const QByteArray& imageData,
                                                  const UserPictureProperties& properties)
{
    const UserPicture stored = findUserPictureByUserId(userId);
    const qint64 now = TimeUtil::timeOfNextChange(stored.m_lastModifiedUtcMillis);
    const qint64 created = stored.isNull() ? now : stored.m_createdUtcMillis;
    return createOrUpdateUserPicture(UserPicture::of(userId, imageData, properties, created, now));
}

bool UserPictureEngine::createOrUpdateUserPicture(const UserPicture& picture)
{
    if (!checkUserExists(picture.m_userId))
        return false;

    // Dropped before the write, so that a write that fails costs no more than filling them again.
    forgetAnswersAbout(picture.m_userId);
    m_storage->userPictureDao()->insertOrReplaceUserPicture(picture);
    announce(UserPictureChangedEngineEvent(picture.m_userId));
    return true;
}

void UserPictureEngine::deleteUserPictureByUserId(qint64 userId)
{
    forgetAnswersAbout(userId);
    m_storage->userPictureDao()->deleteUserPictureByUserId(userId);
    announce(UserPictureDeletedEngineEvent(userId));
}

UserPicture UserPictureEngine::findUserPictureByUserId(qint64 userId) const
{
    return m_storage->userPictureDao()->findUserPictureByUserId(userId);
}

bool UserPictureEngine::preloadPictureTimes(const FlatSet<qint64>& userIds) const
{
    return m_times.load(userIds, QDeadlineTimer(PictureTimes::SliceMs));
}

QByteArray UserPictureEngine::usersPicturesChecksumByUsersIds(const FlatSet<qint64>& userIds) const
{
    return m_times.checksum(userIds);
}

qint64 UserPictureEngine::userPictureLastModifiedUtcMillisByUserId(qint64 userId) const
{
    return m_storage->userPictureDao()->userPictureLastModifiedUtcMillisByUserId(userId);
}

qint64 UserPictureEngine::userPictureCount() const
{
    return m_storage->userPictureDao()->userPictureCount();
}

QByteArray UserPictureEngine::findUserThumbnailByUserId(qint64 userId) const
{
    const UserPicture picture = pictureAwaitingThumbnail(userId);
    // An empty result is kept too, so a picture that cannot be decoded is not tried again at each
    // call. For an unknown user nothing is entered, and value() below gives an empty array.
    if (!picture.isNull())
        m_thumbnailByUserId.insert(userId, makeThumbnail(picture.m_imageData));
    return m_thumbnailByUserId.value(userId);
}

// Null means that there is nothing to decode: the answer is kept already, the user does not exist,
// or he has no picture.
UserPicture UserPictureEngine::pictureAwaitingThumbnail(qint64 userId) const
{
    if (isThumbnailKept(userId) || m_storage->userDao()->findUserByUserId(userId).isNull())
        return {};

    const UserPicture picture = findUserPictureByUserId(userId);
    // The empty entry counts as a kept answer, which spares the next call the search in the
    // storage.
    if (picture.isNull())
        m_thumbnailByUserId.insert(userId, QByteArray());
    return picture;
}

void UserPictureEngine::keepThumbnail(const UserPicture& picture, const QByteArray& thumbnail)
{
    // The picture may have been replaced or deleted while the thumbnail was made. Without this
    // comparison the old thumbnail would return after forgetAnswersAbout had removed it, and stay
    // until the next change.
    if (picture == findUserPictureByUserId(picture.m_userId))
        m_thumbnailByUserId.insert(picture.m_userId, thumbnail);
}

void UserPictureEngine::forgetKeptAnswers()
{
    m_thumbnailByUserId.clear();
    m_times.clear();
}

void UserPictureEngine::forgetAnswersAbout(qint64 userId)
{
    m_thumbnailByUserId.remove(userId);
    m_times.forget(userId);
}
