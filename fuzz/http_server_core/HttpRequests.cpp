// How the network cuts a stream changes nothing about its requests, and their bodies give back their memory.
#include "Fuzz.h"
#include "http_server_core/impl/HttpRequestStreamReader.h"

#include <QStringList>

using namespace http_server_core_impl;

namespace {

// Goes on where the last call stopped: a request that is already set means its head was taken, so
// only the body is left to read.
Progress readOn(HttpRequestStreamReader& reader, std::unique_ptr<HttpRequest>* request)
{
    if (!*request) {
        if (const Progress progress = reader.readHead(); progress != Progress::Complete)
            return progress;
        *request = reader.takeRequest();
    }
    // A paused body is read on at once, without waiting for more bytes of the stream.
    for (;;) {
        if (const Progress progress = reader.readBody(); progress != Progress::Paused)
            return progress;
    }
}

QStringList requestsWhenCutEvery(qsizetype size, const QByteArray& bytes,
                                 const std::shared_ptr<SpoolMemory>& memory)
{
    QStringList requests;
    HttpRequestStreamReader reader(nullptr, {}, memory);
    std::unique_ptr<HttpRequest> request;
    // Eight bytes cut every 3 arrive as 3, 3 and 2. An empty input never enters the loop, so a
    // size of 0 does no harm.
    for (qsizetype at = 0; at < bytes.size(); at += size) {
        reader.append(bytes.mid(at, size));
        for (Progress progress; (progress = readOn(reader, &request)) != Progress::Incomplete;) {
            if (progress == Progress::Failed)
                return requests << "refused";
            const HttpHeaders& headers = request->headers();
            // Each header takes one line, so a line feed hidden in a name or a value would raise
            // the count.
            require(headers.toByteArray().count('\n') == headers.all().size());
            requests << request->toString() << request->body()->data().toHex();
            // Without this the next readOn() would look for a body instead of a new head.
            request.reset();
            if (!reader.isEndOfRequestCertain())
                return requests;
        }
    }
    return requests;
}

} // namespace

void fuzz(const QByteArray& input)
{
    const QByteArray bytes = QByteArray(input)
                                 .replace('~', "\r\n")
                                 .replace('^', "POST / HTTP/1.1\r\n")
                                 .replace('$', "Content-Length: ");
    const auto memory = std::make_shared<SpoolMemory>(1 << 20);
    require(requestsWhenCutEvery(3, bytes, memory) == requestsWhenCutEvery(bytes.size(), bytes, memory));
    // Both readers and their requests are destroyed by now, so everything they took must have been
    // returned.
    require(memory->m_usedSize == 0);
}
