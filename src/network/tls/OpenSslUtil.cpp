#include "network/tls/OpenSslUtil.h"

#include <openssl/crypto.h>
#include <openssl/provider.h>

void OpenSslUtil::loadDefaultProvider()
{
    // Volatile, so that the pointer stays in memory, where a leak checker sees that it is still held.
    [[maybe_unused]] static OSSL_PROVIDER* volatile provider = OSSL_PROVIDER_load(nullptr, "default");
}

void OpenSslUtil::leaveCurrentThread()
{
    OPENSSL_thread_stop();
}

QString OpenSslUtil::versionString()
{
    return QString::fromUtf8(OpenSSL_version(OPENSSL_VERSION));
}
