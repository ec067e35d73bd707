#include "http_request_processor/json/PagedJson.h"

#include "common/files/DiskSpace.h"

#include <QDir>

namespace {

constexpr qint64 CopySize = 64 * 1024;

bool write(QFile* file, const QByteArray& bytes)
{
    return file->write(bytes) == bytes.size();
}

bool copy(QFile* source, qint64 start, qint64 size, QFile* target)
{
    if (!source->seek(start))
        return false;
    while (size > 0) {
        const QByteArray piece = source->read(std::min(size, CopySize));
        if (piece.isEmpty() || !write(target, piece))
            return false;
        size -= piece.size();
    }
    return true;
}

} // namespace

// The text is indented: the page's own array begins at the first bracket, and ends at the last one that
// stands so far to the left.
bool PagedJson::add(const QByteArray& page)
{
    const qsizetype start = page.indexOf("[\n") + 2;
    const qsizetype end = page.lastIndexOf("\n    ]");
    m_head = page.first(start);
    m_tail = page.sliced(end);
    if (end <= start)
        return true;

    const QByteArray elements = page.sliced(start, end - start);
    if (!hasDiskSpaceFor(elements.size(), QDir::tempPath()) || !(m_elements.isOpen() || m_elements.open()))
        return false;
    m_pages.append({m_elements.pos(), elements.size()});
    return write(&m_elements, elements);
}

bool PagedJson::finish()
{
    if (!hasDiskSpaceFor(m_elements.size(), QDir::tempPath()) || !m_whole->open()
        || !write(m_whole.get(), m_head))
        return false;

    if (m_order == Order::Descending)
        std::ranges::reverse(m_pages);
    for (qsizetype i = 0; i < m_pages.size(); ++i) {
        if (i > 0 && !write(m_whole.get(), ",\n"))
            return false;
        if (!copy(&m_elements, m_pages[i].m_start, m_pages[i].m_size, m_whole.get()))
            return false;
    }
    return write(m_whole.get(), m_pages.isEmpty() ? m_tail.sliced(1) : m_tail) && m_whole->flush();
}
