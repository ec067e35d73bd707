/*
 * Writes the bytes of a part to a temporary file. The calls run create, append for each piece,
 * then finish once; after that only the path leads to the file, until the destructor removes it.
 */
#include "http_server_core/impl/SpooledPart.h"

#include <QDebug>
#include <QThreadPool>

namespace http_server_core_impl {

namespace {

// Removing a file takes time in proportion to its size: a tenth of a second and more for a gigabyte.
constexpr qint64 MaxSizeRemovedAtOnce = 8 << 20;

} // namespace

std::shared_ptr<SpooledPart> SpooledPart::create(const HttpHeaders& headers)
{
    auto file = std::make_unique<QTemporaryFile>();
    if (!file->open()) {
        qCritical() << "Cannot create a temporary file:" << file->errorString();
        return nullptr;
    }
    return std::make_shared<SpooledPart>(headers, std::move(file));
}

SpooledPart::SpooledPart(const HttpHeaders& headers, std::unique_ptr<QTemporaryFile> openFile)
    : m_headers(headers),
      m_path(openFile->fileName()),
      m_file(std::move(openFile))
{
    // The file has to outlive its QTemporaryFile, which finish destroys.
    m_file->setAutoRemove(false);
}

SpooledPart::~SpooledPart()
{
    m_file.reset();
    QThreadPool* pool = QThreadPool::globalInstance();
    if (pool && m_size > MaxSizeRemovedAtOnce)
        pool->start([path = m_path] { QFile::remove(path); });
    else
        QFile::remove(m_path);
}

bool SpooledPart::append(QByteArrayView bytes)
{
    m_size += bytes.size();
    return m_file->write(bytes.data(), bytes.size()) == bytes.size();
}

bool SpooledPart::finish()
{
    // The exchanged pointer dies with this statement, whatever flush gives, and that frees the
    // descriptor. No append may follow, as m_file is null.
    return std::exchange(m_file, nullptr)->flush();
}

} // namespace http_server_core_impl
