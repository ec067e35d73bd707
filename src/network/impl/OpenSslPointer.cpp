#include "network/impl/OpenSslPointer.h"

#include <openssl/x509.h>

void OpenSslDeleter::operator()(BIO* bio) const
{
    BIO_free(bio);
}

void OpenSslDeleter::operator()(EVP_CIPHER_CTX* context) const
{
    EVP_CIPHER_CTX_free(context);
}

void OpenSslDeleter::operator()(EVP_PKEY* key) const
{
    EVP_PKEY_free(key);
}

void OpenSslDeleter::operator()(EVP_PKEY_CTX* context) const
{
    EVP_PKEY_CTX_free(context);
}

void OpenSslDeleter::operator()(X509* certificate) const
{
    X509_free(certificate);
}
