// What concerns OpenSSL as a whole.
#pragma once

#include <QString>

namespace OpenSslUtil {

// From any thread, any number of times: the first call loads it, for good.
void loadDefaultProvider();

QString versionString();

} // namespace OpenSslUtil
