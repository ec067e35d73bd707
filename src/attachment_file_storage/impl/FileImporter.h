// Uploads whose file is complete on this machine already: it is copied on a thread for that purpose, and then
// verified like any other. See AttachmentFileStorage::importAttachment.
#pragma once

#include "attachment_file_storage/ImportResult.h"

#include <QThreadPool>

#include <functional>
#include <memory>

class AttachmentFileRemover;
class AttachmentVerifier;
class Engine;

class FileImporter : public QObject
{
public:
    using Receiver = std::function<void(const ImportResult&)>;

    FileImporter(const QString& rootDir, Engine* engine, AttachmentVerifier* verifier,
                 AttachmentFileRemover* remover);

    // Interrupts the copies that are under way.
    ~FileImporter() override;

    // The files that the last run had not copied whole: their sources have gone with the requests.
    void failInterrupted();

    void start(qint64 attachmentId, const QString& sourcePath, ImportSource use, QObject* context,
               Receiver receiver);

private:
    class Import;

    void copy(Import* file);
    void onCopyEnded(Import* file, bool isCopied);
    void abandon(Import* file);

    const QString m_rootDir;
    Engine* const m_engine;
    AttachmentVerifier* const m_verifier;
    AttachmentFileRemover* const m_remover;
    QThreadPool m_threads;
};
