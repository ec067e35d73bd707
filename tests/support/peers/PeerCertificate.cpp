#include "support/peers/PeerCertificate.h"

#include "common/files/FileUtil.h"
#include "support/client/TestCertificate.h"

#include <stdexcept>

PeerCertificate::PeerCertificate(const QString& host)
{
    const TestCertificate certificate = TestCertificate::forHosts({host});
    if (!FileUtil::writeAll(certificatePath(), certificate.m_certificatePem)
        || !FileUtil::writeAll(keyPath(), certificate.m_privateKeyPem))
        throw std::runtime_error("The certificate of a peer cannot be written");
}
