// How the network cuts a multipart body changes neither its parts nor where it ends, and no part holds a
// delimiter.
#include "Fuzz.h"
#include "http_server_core/impl/MultipartReader.h"

#include <QByteArrayList>

using namespace http_server_core_impl;

namespace {

QByteArrayList partsWhenCutEvery(qsizetype size, const QByteArray& bytes)
{
    const auto memory = std::make_shared<SpoolMemoryShare>(std::make_shared<SpoolMemory>(1 << 20));
    MultipartReader reader("b", {.m_maxPartCount = 30}, memory);
    ReceivedBytes received;
    Progress progress = Progress::Incomplete;
    qsizetype at = 0;
    // The step is added even after the piece that ended the reading, so afterwards "at" stands
    // behind the last piece appended.
    for (; at < bytes.size() && progress == Progress::Incomplete; at += size) {
        received.append(bytes.mid(at, size));
        do
            progress = reader.read(&received);
        while (progress == Progress::Paused);
    }

    QByteArrayList outcome{QByteArray::number(int(progress))};
    // What the reader left over and what was never appended together form the rest, which must be
    // the same for every cut.
    if (progress == Progress::Complete)
        outcome << received.view().toByteArray() + bytes.mid(at);
    for (const auto& part : reader.parts()) {
        const QByteArray data = part->m_data.readAll();
        require(!data.contains("\r\n--b\r\n") && !data.contains("\r\n--b--\r\n"));
        outcome << part->m_headers.toByteArray() << part->params().toString().toUtf8() << data;
    }
    return outcome;
}

} // namespace

void fuzz(const QByteArray& input)
{
    // The input starts inside the first part: "$x~~hi^--~" gives a Content-Disposition header, an
    // empty line, "hi" and the closing delimiter.
    const QByteArray bytes =
        "--b\r\n"
        + QByteArray(input).replace('~', "\r\n").replace('^', "\r\n--b").replace('$', "Content-Disposition:");
    // The five bytes put in front keep the size above 0, so the loop over the pieces always
    // advances.
    require(partsWhenCutEvery(1, bytes) == partsWhenCutEvery(bytes.size(), bytes));
}
