#include "tasks/FileHashCalculatorTask.h"

#include <QElapsedTimer>
#include <QFile>

#include <openssl/evp.h>
#include <openssl/sha.h>

#include <algorithm>
#include <memory>
#include <stdexcept>

namespace {

constexpr qint64 PieceSize = 10 * 1024 * 1024;

// OpenSSL's rather than Qt's, since it uses the processor's hash instructions and an upload waits for it.
class Sha1
{
public:
    Sha1() { require(m_context && EVP_DigestInit(m_context.get(), EVP_sha1())); }

    void add(QByteArrayView bytes) { require(EVP_DigestUpdate(m_context.get(), bytes.data(), bytes.size())); }

    QByteArray result()
    {
        QByteArray digest(SHA_DIGEST_LENGTH, '\0');
        require(EVP_DigestFinal(m_context.get(), reinterpret_cast<uchar*>(digest.data()), nullptr));
        return digest;
    }

private:
    static void require(bool isDone)
    {
        if (!isDone)
            throw std::runtime_error("SHA-1 failed");
    }

    const std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> m_context{EVP_MD_CTX_new(), EVP_MD_CTX_free};
};

} // namespace

FileHashCalculatorTask::FileHashCalculatorTask(const QString& filePath, int progressIntervalMs)
    : m_filePath(filePath),
      m_progressIntervalMs(progressIntervalMs)
{
}

void FileHashCalculatorTask::runMonitored()
{
    try {
        hashFile();
    } catch (const std::exception& exception) {
        // Somebody is waiting for an answer. The monitor does the logging.
        fail("read", exception.what());
        throw;
    }
}

void FileHashCalculatorTask::hashFile()
{
    QElapsedTimer sinceProgress;
    sinceProgress.start();
    QFile file(m_filePath);
    if (!file.open(QIODevice::ReadOnly))
        return fail("open", file.errorString());

    Sha1 hash;
    const qint64 size = file.size();
    QByteArray piece(std::min(size, PieceSize), Qt::Uninitialized);
    while (file.pos() < size) {
        if (isInterruptionRequested())
            return;
        const qint64 readCount = file.read(piece.data(), piece.size());
        if (readCount <= 0)
            return fail("read", file.errorString());
        hash.add(QByteArrayView(piece).first(readCount));

        if (sinceProgress.elapsed() > m_progressIntervalMs) {
            sinceProgress.restart();
            emit progress(file.pos(), size);
        }
    }
    emit finished(hash.result(), QString());
}

void FileHashCalculatorTask::fail(const QString& verb, const QString& reason)
{
    emit finished(QByteArray(), QString("Cannot %1 file: %2; %3").arg(verb, m_filePath, reason));
}
