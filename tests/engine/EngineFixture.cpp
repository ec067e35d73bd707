/*
 * Runs an operation that must fail and checks that the log holds just the expected line while no
 * event and no changed row is left behind; it also gives an attachment one active task in each
 * direction.
 */
#include "EngineFixture.h"

#include "engine/attachments/AttachmentTaskEngines.h"

void EngineFixture::expectRefused(const std::function<bool()>& operation, const QString& reason,
                                  std::source_location at)
{
    const testing::ScopedTrace trace(at.file_name(), int(at.line()), reason.toStdString());
    const QStringList rowsBefore = storedRows();
    // What earlier steps announced or logged is emptied here, or it would be counted against the
    // operation.
    events.take();
    log.take();

    EXPECT_FALSE(operation());

    EXPECT_EQ(log.take(QtCriticalMsg), QStringList{reason});
    EXPECT_EQ(events.take(), QStringList());
    EXPECT_EQ(storedRows(), rowsBefore);
}

QStringList EngineFixture::storedRows() const
{
    QStringList rows;
    for (const QString& table :
         engine.query("SELECT name FROM sqlite_master WHERE type = 'table' AND name != 'ID_COUNTER'")) {
        // quote() writes NULL, an empty text and 0 differently, so a change from one to another is
        // seen.
        const QStringList columns =
            engine.query(QString("SELECT 'quote(' || name || ')' FROM pragma_table_info('%1')").arg(table));
        for (const QString& row : engine.query("SELECT " + columns.join(", ") + " FROM " + table))
            rows.append(table + ' ' + row);
    }
    return rows;
}

void EngineFixture::addTransferTasks(const Attachment& attachment)
{
    const qint64 id = attachment.m_attachmentId;
    EXPECT_TRUE(engine->attachmentUploadTaskEngine()->createTask(
        AttachmentUploadTask::of(id, "up.txt", AttachmentUploadTaskState::Active)));
    EXPECT_TRUE(engine->attachmentDownloadTaskEngine()->createTask(
        AttachmentDownloadTask::of(id, "down.txt", AttachmentDownloadTaskState::Active)));
}
