// The newest log lines, as many whole ones as fit into a mebibyte. They lie in one buffer: freeing a line
// that was allocated ten thousand lines ago would cost a cache miss for every new one.
#pragma once

#include <QByteArray>
#include <QQueue>

class LogTail
{
public:
    static constexpr qsizetype MaximumSize = 1 << 20;

    void append(const QByteArray& line)
    {
        if (line.size() > MaximumSize) {
            *this = {};
            return;
        }
        while (m_bytes.size() + line.size() > MaximumSize)
            m_bytes.remove(0, m_lineSizes.dequeue());
        m_bytes += line;
        m_lineSizes.enqueue(line.size());
    }

    const QByteArray& bytes() const { return m_bytes; }

private:
    QByteArray m_bytes;
    QQueue<qsizetype> m_lineSizes;
};
