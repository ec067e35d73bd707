/*
 * Generates a certificate and key for a single host and writes them as PEM files into its
 * temporary folder, requiring both writes to succeed.
 */
#include "support/peers/PeerCertificate.h"

#include "common/files/FileUtil.h"
#include "support/Require.h"
#include "support/client/TestCertificate.h"

PeerCertificate::PeerCertificate(const QString& host)
{
    const TestCertificate certificate = TestCertificate::forHosts({host});
    require(FileUtil::writeAll(certificatePath(), certificate.m_certificatePem)
                && FileUtil::writeAll(keyPath(), certificate.m_privateKeyPem),
            "The certificate of a peer cannot be written.");
}
