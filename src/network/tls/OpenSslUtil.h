// What concerns OpenSSL as a whole.
#pragma once

#include <QString>

namespace OpenSslUtil {

// From any thread, any number of times: the first call loads it, for good.
void loadDefaultProvider();

// The last call of a QThread that has used OpenSSL. Left to itself, OpenSSL frees what it keeps for the
// thread only after wait() has returned, when the process may already be taking the library down.
void leaveCurrentThread();

QString versionString();

} // namespace OpenSslUtil
