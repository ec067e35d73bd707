// An answer that is made page by page, and may be too long for the memory: an object with one array, of which
// each page brings some elements. It lies in temporary files, and has the bytes that one object with all the
// elements would have.
#pragma once

#include <QByteArray>
#include <QList>
#include <QTemporaryFile>

#include <memory>

class PagedJson
{
public:
    enum class Order { Ascending, Descending };

    // In which order the pages come. The elements of each ascend.
    explicit PagedJson(Order order) : m_order(order) {}

    // These two may run on any thread, one at a time. They fail if the disk has no space.
    [[nodiscard]] bool add(const QByteArray& page);
    [[nodiscard]] bool finish();

    std::unique_ptr<QFile> takeFile() { return std::move(m_whole); }

private:
    struct Elements
    {
        qint64 m_start;
        qint64 m_size;
    };

    const Order m_order;
    QByteArray m_head;
    QByteArray m_tail;
    QList<Elements> m_pages;
    QTemporaryFile m_elements;
    std::unique_ptr<QTemporaryFile> m_whole = std::make_unique<QTemporaryFile>();
};
