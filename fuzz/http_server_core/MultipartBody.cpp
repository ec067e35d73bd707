// How the network cuts a multipart body changes neither its parts nor where it ends, and no part holds a
// delimiter.
#include "Fuzz.h"
#include "http_server_core/HttpMultipartPartDevice.h"
#include "http_server_core/impl/MultipartReader.h"

#include <QByteArrayList>

using namespace http_server_core_impl;

namespace {

QByteArrayList partsWhenCutEvery(qsizetype size, const QByteArray& bytes)
{
    BodyMemory memory{1 << 20};
    BodyMemoryShare share(&memory);
    MultipartReader reader("b", {.m_maxPartCount = 8}, &share);
    ReceivedBytes received;
    Progress progress = Progress::Incomplete;
    qsizetype at = 0;
    for (; at < bytes.size() && progress == Progress::Incomplete; at += size) {
        received.append(bytes.mid(at, size));
        progress = reader.read(&received);
    }

    QByteArrayList outcome{QByteArray::number(int(progress))};
    if (progress == Progress::Complete)
        outcome << received.view().toByteArray() + bytes.mid(at);
    for (const auto& part : reader.parts()) {
        HttpMultipartPartDevice device(part);
        require(device.open(QIODevice::ReadOnly));
        const QByteArray data = device.readAll();
        require(!data.contains("\r\n--b\r\n") && !data.contains("\r\n--b--\r\n"));
        outcome << device.headers().toByteArray() << device.params().toString().toUtf8() << data;
    }
    return outcome;
}

} // namespace

void fuzz(const QByteArray& input)
{
    const QByteArray bytes =
        "--b\r\n"
        + QByteArray(input).replace('~', "\r\n").replace('^', "\r\n--b").replace('$', "Content-Disposition:");
    require(partsWhenCutEvery(1, bytes) == partsWhenCutEvery(bytes.size(), bytes));
}
