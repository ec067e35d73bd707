// The newest log lines, as many whole ones as fit into a mebibyte.
#pragma once

#include <QByteArrayList>

class LogTail
{
public:
    static constexpr qsizetype MaximumSize = 1 << 20;

    void append(const QByteArray& line)
    {
        m_lines.append(line);
        m_size += line.size();
        while (m_size > MaximumSize)
            m_size -= m_lines.takeFirst().size();
    }

    QByteArray join() const { return m_lines.join(); }

private:
    QByteArrayList m_lines;
    qsizetype m_size = 0;
};
