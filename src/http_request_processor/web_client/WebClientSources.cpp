/*
 * Unpacks the built-in archive into a map when a file is first asked for, and answers later calls
 * from that map.
 */
#include "http_request_processor/web_client/WebClientSources.h"

#include "common/files/ZipUtil.h"

#include <QResource>

QByteArray WebClientSources::fileData(const QString& path)
{
    if (m_files.isEmpty()) {
        const QResource archive(":/http_request_processor_impl/tarnel_web_client.zip");
        if (!ZipUtil::extractToMemory(archive.uncompressedData(), &m_files))
            return {};
    }
    return m_files.value("tarnel_web_client" + path);
}
