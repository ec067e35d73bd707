// Bytes that a client sends, or that wait until he takes them. They lie in memory as long as those of all
// clients have room there, and otherwise in a temporary file: so it costs little to wait for a slow client.
//
//     SpooledBytes answer(server->spoolMemory());
//     if (!answer.append(json))
//         return noDiskSpace();
#pragma once

#include "http_server_core/SpoolMemory.h"

#include <QFile>

class SpooledBytes
{
public:
    // Without a limit of its own, all of it may lie in memory.
    explicit SpooledBytes(std::shared_ptr<SpoolMemoryShare> memory,
                          qint64 maxSizeInMemory = std::numeric_limits<qint64>::max());
    explicit SpooledBytes(std::shared_ptr<SpoolMemory> memory)
        : SpooledBytes(std::make_shared<SpoolMemoryShare>(std::move(memory)))
    {
    }
    ~SpooledBytes();
    Q_DISABLE_COPY_MOVE(SpooledBytes)

    // These may be called on any thread, one at a time. They fail if the disk has no space.
    [[nodiscard]] bool append(QByteArrayView bytes);
    // To be called when all is there. The file holds no descriptor any more until it is read.
    [[nodiscard]] bool finish();

    qint64 size() const { return m_size; }
    // False if the file gives less than that.
    [[nodiscard]] bool read(qint64 position, qint64 size, char* target);
    // Null if the file cannot be read.
    QByteArray readAll();

    // For whoever needs a file: what lies in memory is written into one now. Empty if that fails.
    QString path();

private:
    bool isInFile() const { return m_file || !m_path.isEmpty(); }
    [[nodiscard]] bool moveIntoFile();
    [[nodiscard]] bool write(QByteArrayView bytes);

    const std::shared_ptr<SpoolMemoryShare> m_memory;
    const qint64 m_maxSizeInMemory;
    qint64 m_size = 0;
    QByteArray m_bytes;
    QString m_path; // once it is finished. Before, the system removes the file even after a kill.
    std::unique_ptr<QFile> m_file;
    qint64 m_bytesSinceDiskCheck = 0;
};
