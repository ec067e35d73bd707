/*
 * Exchanges protocol frames over an OpenSSL BIO that blocks until all bytes are through. A frame
 * is read in two steps, header and then payload, and both land in the same buffer, so each read
 * overwrites what the last one gave.
 */
#include "app/PlainClient.h"

#include "app/Crowd.h"
#include "support/client/TestClient.h"

#include <QtEndian>

#include <openssl/ssl.h>

PlainClient::PlainClient(quint16 port)
{
    SSL_CTX* context = SSL_CTX_new(TLS_client_method());
    SSL_CTX_set_read_ahead(context, 1);
    m_stream = BIO_new_ssl_connect(context);
    // The stream keeps its own reference to the context, so this one can go.
    SSL_CTX_free(context);
    BIO_set_conn_hostname(m_stream, qPrintable(QString("127.0.0.1:%1").arg(port)));
    // Nothing is connected yet: the first write or read makes the connection and the TLS
    // handshake.
    BIO_set_conn_mode(m_stream, BIO_SOCK_NODELAY);
}

PlainClient::~PlainClient()
{
    BIO_free_all(m_stream);
}

void PlainClient::write(const QByteArray& bytes)
{
    if (BIO_write(m_stream, bytes.constData(), int(bytes.size())) != bytes.size())
        qFatal("A client cannot write.");
}

const QByteArray& PlainClient::read(qsizetype size)
{
    m_buffer.resize(size);
    for (qsizetype filled = 0; filled < size;) {
        // May give fewer bytes than asked for, as TLS delivers record by record, hence the loop.
        const int count = BIO_read(m_stream, m_buffer.data() + filled, int(size - filled));
        if (count <= 0)
            qFatal("A client has lost its connection.");
        filled += count;
    }
    return m_buffer;
}

void PlainClient::send(const NetworkMessage& message)
{
    write(TestClient::frameOf(message));
}

const QByteArray& PlainClient::skipTo(client_server_protocol::NetworkMessageType type)
{
    do {
        // The inner read gets the header, and the payload's size is taken from it before the outer
        // read overwrites the buffer. The type is then judged by the payload alone.
        read(qFromLittleEndian<qint32>(read(DataFrame::HeaderSize).constData() + DataFrame::SignatureSize));
    } while (Crowd::Arrival{DataFrame(m_buffer)}.code() != type.value());
    return m_buffer;
}
