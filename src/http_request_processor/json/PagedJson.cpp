#include "http_request_processor/json/PagedJson.h"

namespace {

constexpr QByteArrayView LineBreak = "\n";
constexpr QByteArrayView Separator = ",\n";

} // namespace

PagedJson::PagedJson(Order order, std::shared_ptr<SpoolMemory> memory)
    : m_order(order),
      m_bytes(std::move(memory))
{
    open(ReadOnly | Unbuffered);
}

// The text is indented: the page's own array begins at the first bracket, and ends at the last one that
// stands so far to the left.
bool PagedJson::add(const QByteArray& page)
{
    const qsizetype start = page.indexOf("[\n") + 2;
    const qsizetype end = page.lastIndexOf("\n    ]");
    if (m_pieces.isEmpty() && !addFrame(QByteArrayView(page).first(start), QByteArrayView(page).sliced(end)))
        return false;
    if (end <= start)
        return true;

    const QByteArrayView elements = QByteArrayView(page).sliced(start, end - start);
    if (!m_bytes.append(Separator) || !m_bytes.append(elements))
        return false;
    const bool isFirst = m_pieces.size() == 2;
    const bool isAscending = m_order == Order::Ascending;
    const qsizetype place = isAscending ? m_pieces.size() - 1 : 1;
    m_pieces.insert(place, {m_bytes.size() - elements.size(), elements.size()});

    // Whatever now stands behind elements takes in the bytes before it, which divide the two.
    Piece& next = m_pieces[isAscending && !isFirst ? place : place + 1];
    const qsizetype added = isFirst ? LineBreak.size() : Separator.size();
    next.m_start -= added;
    next.m_size += added;
    return true;
}

// An empty array has but one line break between its brackets.
bool PagedJson::addFrame(QByteArrayView head, QByteArrayView tail)
{
    m_pieces = {{0, head.size()}, {head.size() + LineBreak.size(), tail.size() - LineBreak.size()}};
    return m_bytes.append(head) && m_bytes.append(tail);
}

qint64 PagedJson::size() const
{
    qint64 size = 0;
    for (const Piece& piece : m_pieces)
        size += piece.m_size;
    return size;
}

qint64 PagedJson::readData(char* target, qint64 maxSize)
{
    qint64 readSize = 0;
    qint64 position = pos(); // in the rest of the answer, from the next piece on
    for (const Piece& piece : std::as_const(m_pieces)) {
        const qint64 size = std::min(piece.m_size - position, maxSize - readSize);
        if (size > 0) {
            if (!m_bytes.read(piece.m_start + position, size, target + readSize))
                return -1;
            readSize += size;
        }
        position = std::max<qint64>(position - piece.m_size, 0);
    }
    return readSize;
}
