// The error of a request that failed or was refused. Code 0 is no error, whatever the text.
#pragma once

#include <QString>

namespace client_server_protocol {

class ResponseError
{
public:
    ResponseError() = default;
    explicit ResponseError(const QString& errorText) : m_errorCode(1), m_errorText(errorText) {}

    bool hasError() const { return m_errorCode != 0; }
    qint8 errorCode() const { return m_errorCode; }
    const QString& errorText() const { return m_errorText; }

    QString toString() const;

    // Without an error there are no bytes. Bytes that cannot be read are logged, and count as no error.
    QByteArray toByteArray() const;
    static ResponseError fromByteArray(const QByteArray& bytes);

private:
    qint8 m_errorCode = 0;
    QString m_errorText;
};

} // namespace client_server_protocol
