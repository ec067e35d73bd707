#include "network/impl/TlsRecordLimit.h"

#include <openssl/ssl.h>

#include <algorithm>
#include <chrono>

namespace {

constexpr quint64 MsPerRecord = 1000;

int stateIndex()
{
    static const int index = SSL_get_ex_new_index(0, nullptr, nullptr, nullptr, nullptr);
    return index;
}

quint64 nowMs()
{
    using namespace std::chrono;
    return quint64(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

// What a record is stands in its header, or since TLS 1.3 behind its encrypted content.
bool isRecordWithoutData(int part, const void* bytes)
{
    return (part == SSL3_RT_HEADER || part == SSL3_RT_INNER_CONTENT_TYPE)
           && *static_cast<const uchar*>(bytes) != SSL3_RT_APPLICATION_DATA;
}

void onTlsMessage(int isSent, int /*version*/, int part, const void* bytes, size_t, SSL* ssl, void*)
{
    if (isSent || !SSL_is_server(ssl) || !SSL_is_init_finished(ssl) || !isRecordWithoutData(part, bytes))
        return;
    const auto state = reinterpret_cast<quint64>(SSL_get_ex_data(ssl, stateIndex()));
    if (const quint64 next = TlsRecordLimit::nextState(state, nowMs()))
        SSL_set_ex_data(ssl, stateIndex(), reinterpret_cast<void*>(next));
    else
        SSL_set_shutdown(ssl, SSL_get_shutdown(ssl) | SSL_RECEIVED_SHUTDOWN);
}

void onNewContext(void* context, void*, CRYPTO_EX_DATA*, int, long, void*)
{
    SSL_CTX_set_msg_callback(static_cast<SSL_CTX*>(context), onTlsMessage);
}

} // namespace

// Qt gives no access to its contexts, but OpenSSL itself tells of each that is made.
void TlsRecordLimit::install()
{
    [[maybe_unused]] static const int index =
        SSL_CTX_get_ex_new_index(0, nullptr, onNewContext, nullptr, nullptr);
}

quint64 TlsRecordLimit::nextState(quint64 state, quint64 nowMs)
{
    const quint64 next = std::max(state, nowMs) + MsPerRecord;
    return next - nowMs <= MaxRecordsAtOnce * MsPerRecord ? next : 0;
}
