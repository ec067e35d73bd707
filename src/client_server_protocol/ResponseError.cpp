#include "client_server_protocol/ResponseError.h"

#include "common/ToStringHelper.h"
#include "serialization/ArgReader.h"

namespace client_server_protocol {

QString ResponseError::toString() const
{
    return ToStringHelper("ResponseError")
        .append(LOG_PAIR(m_errorCode))
        .append("m_errorText", logText(m_errorText))
        .toString();
}

QByteArray ResponseError::toByteArray() const
{
    if (!hasError())
        return {};
    ArgList args;
    args.appendInt8(m_errorCode);
    args.appendString(m_errorText);
    return args.data();
}

ResponseError ResponseError::fromByteArray(const QByteArray& bytes)
{
    if (bytes.isEmpty())
        return {};
    ArgList args;
    if (!ArgList::fromByteArray(bytes, &args)) {
        qCritical() << "Invalid serializedResponseError";
        return {};
    }

    ArgReader reader(args);
    ResponseError error;
    error.m_errorCode = reader.nextInt8();
    error.m_errorText = reader.nextString();
    if (reader.hasError()) {
        qCritical().noquote() << "Wrong args; it=ArgReader[m_args="
                                     + args.toStringWithoutValues(ArgList::MaxLoggedLength) + ']';
        return {};
    }
    return error;
}

} // namespace client_server_protocol
