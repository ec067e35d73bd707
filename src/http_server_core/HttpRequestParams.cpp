/*
 * Parses name and value pairs and looks them up. Both parsers let forEachPair split the text and
 * differ only in separator and clean-up. The typed lookups build on param, whose null result tells
 * a missing parameter from an empty one.
 */
#include "http_server_core/HttpRequestParams.h"

#include "common/LogText.h"
#include "http_server_core/impl/Pairs.h"

#include <utility>

using http_server_core_impl::forEachPair;

HttpRequestParams HttpRequestParams::fromQuery(QStringView query)
{
    // The plus signs become spaces before the percent codes are decoded, so an encoded plus
    // survives: "a+b%2Bc" becomes "a b+c".
    const auto decode = [](QStringView text) {
        return QString::fromUtf8(QByteArray::fromPercentEncoding(text.toLatin1().replace('+', ' ')))
            .trimmed();
    };
    HttpRequestParams params;
    // Splitting comes before decoding, so "%26" in a value becomes "&" without ending the pair.
    forEachPair(query, u'&', [&](QStringView name, QStringView value) {
        params.append({decode(name), decode(value)});
    });
    return params;
}

HttpRequestParams HttpRequestParams::fromContentDisposition(QStringView value)
{
    HttpRequestParams params;
    forEachPair(value, u';', [&](QStringView name, QStringView content) {
        // Trimming comes before the quotes go, so spaces inside the quotes are kept.
        params.append({name.trimmed().toString(), content.trimmed().toString().remove(u'"')});
    });
    return params;
}

HttpRequestParam HttpRequestParams::param(QAnyStringView name) const
{
    const auto found = std::find_if(begin(), end(), [&](const auto& one) { return one.name() == name; });
    return found == end() ? HttpRequestParam() : *found;
}

QString HttpRequestParams::value(QAnyStringView name, const QString& defaultValue) const
{
    const HttpRequestParam found = param(name);
    return found.isNull() ? defaultValue : found.value();
}

bool HttpRequestParams::value(QAnyStringView name, QString* target) const
{
    const HttpRequestParam found = param(name);
    if (found.isNull())
        return false;
    *target = found.value();
    return true;
}

bool HttpRequestParams::value(QAnyStringView name, qint32* target) const
{
    qint64 number = 0;
    // Read as 64 bits first, then checked: 3000000000 is a number but does not fit, so the result
    // is false and the target keeps its value.
    if (!value(name, &number) || !std::in_range<qint32>(number))
        return false;
    *target = qint32(number);
    return true;
}

bool HttpRequestParams::value(QAnyStringView name, qint64* target) const
{
    bool isNumber = false;
    // This calls the overload with a default. A missing parameter gives an empty string, which is
    // no number, so it needs no check of its own.
    const qint64 number = value(name).toLongLong(&isNumber);
    if (isNumber)
        *target = number;
    return isNumber;
}

QList<std::pair<QString, QString>> HttpRequestParams::toQueryItems() const
{
    QList<std::pair<QString, QString>> items;
    for (const HttpRequestParam& one : m_params)
        items.emplaceBack(one.name(), one.value());
    return items;
}

QString HttpRequestParams::toString() const
{
    const auto textOf = [](const HttpRequestParam& one) { return one.name() + "=" + one.value(); };
    return "HttpRequestParams[" + logTextOfEach(begin(), end(), textOf) + "]";
}
