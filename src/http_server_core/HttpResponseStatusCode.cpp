/*
 * Builds the status line from the number and its phrase, which comes from the table of rows or,
 * failing that, from the class of the code.
 */
#include "http_server_core/HttpResponseStatusCode.h"

QByteArray HttpResponseStatusCode::reasonPhrase() const
{
    for (const Row& row : rows) {
        if (row.number == value())
            return row.reasonPhrase;
    }
    constexpr const char* classes[] = {"Informational", "Success", "Redirection", "Client-Error",
                                       "Server-Error"};
    // 450 has no row: 450 / 100 is 4, so it gets classes[3], "Client-Error". Outside 100 to 599
    // the name is used, which keeps the index in bounds.
    const int hundreds = value() / 100;
    return hundreds >= 1 && hundreds <= 5 ? QByteArray(classes[hundreds - 1]) : name().toLatin1();
}

QByteArray HttpResponseStatusCode::statusLine() const
{
    return "HTTP/1.1 " + QByteArray::number(value()) + ' ' + reasonPhrase();
}

QString HttpResponseStatusCode::toString() const
{
    return QString("HttpResponseStatusCode[m_value=%1 (%2)]").arg(value()).arg(name());
}
