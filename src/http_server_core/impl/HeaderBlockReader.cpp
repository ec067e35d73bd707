#include "http_server_core/impl/HeaderBlockReader.h"

namespace http_server_core_impl {

Progress HeaderBlockReader::read(ReceivedBytes* received)
{
    for (;;) {
        QByteArrayView line;
        if (const Progress progress = received->takeLine(m_bytesLeft, &line); progress != Progress::Complete)
            return progress;
        m_bytesLeft -= line.size();
        if (line == QByteArrayView("\r\n"))
            return Progress::Complete;

        const qsizetype colon = line.indexOf(':');
        if (colon < 0 || colon >= line.size() - 2)
            return Progress::Failed;
        m_hasIrregularLine = m_hasIrregularLine || !hasRegularLineEnd(line);

        QByteArrayView value = line.chopped(2).sliced(colon + 1);
        while (value.startsWith(' ') || value.startsWith('\t'))
            value = value.sliced(1);
        m_headers.append(HttpHeader(QString::fromUtf8(line.first(colon)), QString::fromUtf8(value)));
    }
}

} // namespace http_server_core_impl
