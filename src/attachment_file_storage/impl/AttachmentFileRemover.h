// Removes the file and the thumbnail of every attachment that the engine deletes. It waits for the commit: a
// deletion that the database loses must find its files still there.
#pragma once

#include "common/FlatSet.h"

#include <QObject>
#include <QThreadPool>

#include <optional>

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
    void onEngineEvent(const EngineEvent& event);
    void remove(const FlatSet<qint64>& attachmentIds, std::optional<qint64> noteId);

    Engine* const m_engine;
    AttachmentFilePool* const m_files;
    FileJobQueue* const m_jobs;
    AttachmentVerifier* const m_verifier;

    // They go with the next note, since a commit of their own would hold up the deletion that is under way.
    QList<qint64> m_doneNoteIds;

    // Its own, so that no transfer waits behind the files of a whole room. It finishes them at the end.
    QThreadPool m_thread;
};
