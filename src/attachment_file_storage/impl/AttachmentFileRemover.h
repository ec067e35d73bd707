// Removes the file and the thumbnail of every attachment that the engine deletes. It waits for the commit: a
// deletion that the database loses must find its files still there.
#pragma once

#include "common/FlatSet.h"

#include <QObject>
#include <QThreadPool>

#include <chrono>
#include <memory>

class AttachmentFilePool;
class AttachmentVerifier;
class Engine;
class EngineEvent;
class FileJobQueue;

class AttachmentFileRemover : public QObject
{
public:
    AttachmentFileRemover(Engine* engine, AttachmentFilePool* files, FileJobQueue* jobs,
                          AttachmentVerifier* verifier);

    // Goes on where the last run was stopped.
    void resumeInterrupted();

    void removeAfterCommit(const FlatSet<qint64>& attachmentIds);

private:
    // The id of the stored list of all files that go after one commit. Whoever has yet to remove some of them
    // holds it, and the last one to let go marks the list as done.
    using Note = std::shared_ptr<const qint64>;

    void onEngineEvent(const EngineEvent& event);
    void writeNote();
    Note noteOfId(qint64 noteId) const;
    void remove(const FlatSet<qint64>& attachmentIds);

    Engine* const m_engine;
    AttachmentFilePool* const m_files;
    FileJobQueue* const m_jobs;
    AttachmentVerifier* const m_verifier;

    QList<qint64> m_idsToNote;
    Note m_note; // the last one
    std::chrono::nanoseconds m_timeLeftOnTheSpot{0};

    // They are deleted when the next note is written: a commit of their own would hold up the deletion that
    // is under way.
    const std::shared_ptr<QList<qint64>> m_doneNoteIds = std::make_shared<QList<qint64>>();

    // Its own, so that no transfer waits behind the files of a whole room. It finishes them at the end.
    QThreadPool m_thread;
};
