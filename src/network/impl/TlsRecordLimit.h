// How many TLS records without data a client may send after his handshake: new keys, alerts, beginnings of
// another handshake. Each takes as long as kilobytes of data, and Qt works through a whole buffer of them at
// once. An honest client sends a few in weeks, so whoever exceeds the limit is read no further: to Qt it
// looks as if he had said good-bye.
#pragma once

#include <QtGlobal>

namespace TlsRecordLimit {

// So many at once, and one more each second.
inline constexpr int MaxRecordsAtOnce = 64;

// For all TLS clients of this process. Any number of calls before the first handshake.
void install();

// The state of one client is the time until which his records so far use up what he may send: this gives the
// next one, or 0 if he has exceeded the limit.
quint64 nextState(quint64 state, quint64 nowMs);

} // namespace TlsRecordLimit
