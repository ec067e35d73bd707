// An answer that may be too long for the memory: an object with one array, of which each page brings some
// elements. It is the body of a response, and has the bytes that one object with all the elements would have.
#pragma once

#include "http_server_core/SpooledBytes.h"

#include <QIODevice>
#include <QList>

class PagedJson : public QIODevice
{
public:
    enum class Order { Ascending, Descending };

    // In which order the pages come. The elements of each ascend.
    PagedJson(Order order, std::shared_ptr<SpoolMemory> memory);

    // May run on any thread, one at a time. Fails if the disk has no space.
    [[nodiscard]] bool add(const QByteArray& page);

    qint64 size() const override;

private:
    // Of the bytes as they came.
    struct Piece
    {
        qint64 m_start;
        qint64 m_size;
    };

    qint64 readData(char* target, qint64 maxSize) override;
    qint64 writeData(const char*, qint64) override { return -1; }
    [[nodiscard]] bool addFrame(QByteArrayView head, QByteArrayView tail);

    const Order m_order;
    SpooledBytes m_bytes;
    QList<Piece> m_pieces; // in the order of the answer: what stands before the elements, they, and the rest
};
