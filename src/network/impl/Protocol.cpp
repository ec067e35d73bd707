/*
 * Classifies a connection by its first bytes and keeps no state, so a caller that gets Undefined
 * has to ask again with the same beginning and more behind it. The tests go from the TLS record to
 * the DataFrame signature and then to the HTTP methods. Only a GET has its header lines read,
 * because a WebSocket client opens with one too.
 */
#include "network/impl/Protocol.h"

#include "serialization/DataFrame.h"

#include <QStringTokenizer>

#include <algorithm>

namespace {

constexpr char TlsHandshakeRecord = 0x16;
constexpr char TlsClientHello = 0x01;
constexpr int TlsRecordHeaderSize = 5;

constexpr const char* httpMethods[] = {"GET",     "HEAD",    "POST",  "PUT",  "DELETE",
                                       "CONNECT", "OPTIONS", "TRACE", "PATCH"};

bool isSameText(QLatin1StringView text, const char* other)
{
    return text.compare(QLatin1StringView(other), Qt::CaseInsensitive) == 0;
}

// Some browsers send "Connection: keep-alive, Upgrade".
bool isConnectionUpgrade(QLatin1StringView line)
{
    constexpr QLatin1StringView name("Connection:");
    if (!line.startsWith(name, Qt::CaseInsensitive))
        return false;
    for (const QLatin1StringView option : line.sliced(name.size()).tokenize(QLatin1StringView(","))) {
        if (isSameText(option.trimmed(), "Upgrade"))
            return true;
    }
    return false;
}

Protocol webSocketOrHttp(QByteArrayView bytes)
{
    bool hasUpgrade = false;
    bool hasConnectionUpgrade = false;
    qsizetype start = 0;
    // A last line without its line feed is left out, so half a header decides nothing until the
    // rest has come.
    for (qsizetype end; (end = bytes.indexOf('\n', start)) >= 0; start = end + 1) {
        const QLatin1StringView line(bytes.sliced(start, end + 1 - start));
        if (isSameText(line, "\r\n"))
            return Protocol::Http;
        hasUpgrade = hasUpgrade || isSameText(line, "Upgrade: websocket\r\n");
        hasConnectionUpgrade = hasConnectionUpgrade || isConnectionUpgrade(line);
        if (hasUpgrade && hasConnectionUpgrade)
            return Protocol::WebSocket;
    }
    // No empty line has come yet: with 32768 bytes the answer is still Undefined, with 32769 it is
    // Unknown.
    return bytes.size() > MaxUndecidedHeaderSize ? Protocol::Unknown : Protocol::Undefined;
}

} // namespace

Protocol recogniseProtocol(QByteArrayView firstBytes)
{
    if (firstBytes.size() < DataFrame::SignatureSize)
        return Protocol::Undefined;
    // Index 5 is the first byte behind the record header, so the size check above covers it only
    // while SignatureSize is at least 6.
    if (firstBytes[0] == TlsHandshakeRecord && firstBytes[TlsRecordHeaderSize] == TlsClientHello)
        return Protocol::SslHandshake;
    if (firstBytes.startsWith(DataFrame::DataFrameSignature))
        return Protocol::DataFrame;
    if (firstBytes.startsWith("GET"))
        return webSocketOrHttp(firstBytes);
    const auto isAtStart = [&](const char* method) { return firstBytes.startsWith(method); };
    return std::any_of(std::begin(httpMethods), std::end(httpMethods), isAtStart) ? Protocol::Http
                                                                                  : Protocol::Unknown;
}
