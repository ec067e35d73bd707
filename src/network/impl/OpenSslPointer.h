// Owns one of OpenSSL's objects.
#pragma once

#include <openssl/types.h>

#include <memory>

struct OpenSslDeleter
{
    void operator()(BIO* bio) const;
    void operator()(EVP_CIPHER_CTX* context) const;
    void operator()(EVP_PKEY* key) const;
    void operator()(EVP_PKEY_CTX* context) const;
    void operator()(X509* certificate) const;
};

// T must be one of the types above: for another no overload fits, and the pointer's destructor
// does not compile.
template<class T>
using OpenSslPointer = std::unique_ptr<T, OpenSslDeleter>;
