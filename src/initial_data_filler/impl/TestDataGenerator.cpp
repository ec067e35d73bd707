/*
 * Makes test users, rooms, messages and attachments one by one, in short slices between which the
 * event loop runs. A single-shot timer starts a slice, and the commit after it either starts the
 * timer again or ends the object. The next entity follows from the counts alone: all users first,
 * since rooms draw their members from them, then a room, then its messages before the next room. A
 * step that fails ends the run.
 */
#include "initial_data_filler/impl/TestDataGenerator.h"

#include "attachment_file_storage/AttachmentFileStorage.h"
#include "common/CommitQueue.h"
#include "common/RandomUtil.h"
#include "common/Sha1.h"
#include "engine/Engine.h"
#include "engine/attachments/AttachmentEngine.h"
#include "initial_data_filler/impl/Entities.h"

#include <QDeadlineTimer>
#include <QScopeGuard>

using namespace initial_data;

namespace {

constexpr int SliceMs = 50;

} // namespace

TestDataGenerator::TestDataGenerator(const TestDataConfig& config, Engine* engine,
                                     AttachmentFileStorage* files, QObject* parent)
    : QObject(parent),
      m_config(config),
      m_engine(engine),
      m_files(files)
{
    qInfo() << "Generating test data...";
    m_sliceTimer.setSingleShot(true);
    connect(&m_sliceTimer, &QTimer::timeout, this, &TestDataGenerator::generateSlice);
    m_sliceTimer.start();
}

// The next slice waits for the commit of this one, which also lets out the answers that clients wait for.
void TestDataGenerator::generateSlice()
{
    auto failure = qScopeGuard([this] { giveUp(); });
    // The time is looked at only between entities, so a slice can outlast it by the one begun
    // last.
    for (const QDeadlineTimer end(SliceMs); !isComplete() && !end.hasExpired();) {
        if (!addNextEntity())
            return;
    }
    failure.dismiss();

    const auto goOn = [this] {
        if (!isComplete())
            return m_sliceTimer.start();
        qInfo() << "Test data generated.";
        deleteLater();
    };
    m_engine->commitQueue()->afterCommit(this, goOn, [this] { giveUp(); });
}

void TestDataGenerator::giveUp()
{
    qCritical() << "The generation of test data has failed; the data is incomplete.";
    deleteLater();
}

bool TestDataGenerator::isComplete() const
{
    // The last room counts as soon as it is made, so whether it has its messages is a question of
    // its own.
    return m_userIds.size() == m_config.m_users && m_roomCount == m_config.m_publicRooms
           && !isRoomUnfinished();
}

bool TestDataGenerator::addNextEntity()
{
    if (m_userIds.size() < m_config.m_users)
        return addNextUser();
    return isRoomUnfinished() ? addNextMessage() : addNextRoom();
}

bool TestDataGenerator::addNextUser()
{
    const User user = addUser(m_engine, "user" + QString::number(m_userIds.size() + 1), m_config.m_password,
                              m_userIds.isEmpty() ? Role::Administrator : Role::Member);
    m_userIds.append(user.m_userId);
    return !user.isNull();
}

// Each room takes the next users, beginning anew after the last.
bool TestDataGenerator::addNextRoom()
{
    // With 100 users and 20 members per room, the fifth room takes the indexes 80 to 99, and the
    // sixth begins at 100 % 100 = 0. Nobody is in a room twice as long as it has no more members
    // than there are users.
    const qint64 first = qint64(m_roomCount) * m_config.m_membersPerRoom;
    m_memberIds.clear();
    for (qint64 index = first; index < first + m_config.m_membersPerRoom; ++index)
        m_memberIds.append(m_userIds[index % m_userIds.size()]);

    const Room room = addPublicRoom(m_engine, "Room " + QString::number(++m_roomCount), m_memberIds);
    m_roomId = room.m_roomId;
    m_messageCount = 0;
    return !room.isNull();
}

bool TestDataGenerator::addNextMessage()
{
    const qint64 authorId = m_memberIds[m_messageCount % m_memberIds.size()];
    const TextMessage message =
        addTextMessage(m_engine, authorId, m_roomId, "Message " + QString::number(++m_messageCount));
    if (message.isNull())
        return false;
    // The count already includes this message: with 2 attachments per room, messages 1 and 2 get
    // one each, and message 3 gets none.
    return m_messageCount > m_config.m_attachmentsPerRoom || addAttachmentTo(message.m_textMessageId);
}

bool TestDataGenerator::addAttachmentTo(qint64 textMessageId)
{
    const QByteArray content = RandomUtil::randomByteArray(m_config.m_attachmentBytes);
    // The content is stored under the id that the record gets here, so the record comes first, and
    // it is marked as ready only once the content is in place.
    Attachment attachment = m_engine->attachmentEngine()->createAttachment(
        textMessageId, QString("Attachment %1.bin").arg(m_messageCount), content.size());
    if (attachment.isNull() || !m_files->setAttachment(attachment.m_attachmentId, content))
        return false;

    attachment.m_fileChecksum = Sha1::hash(content);
    attachment.m_attachmentState = AttachmentState::ReadyForDownloadFromServerToClient;
    return m_engine->attachmentEngine()->updateAttachment(attachment);
}
