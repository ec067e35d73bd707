// The items of a query, or the parameters of a "Content-Disposition" header. Names are compared exactly, and
// of several with one name the first counts.
#pragma once

#include <QList>
#include <QString>

class HttpRequestParam
{
public:
    HttpRequestParam() = default;
    HttpRequestParam(const QString& name, const QString& value)
        : m_isNull(false),
          m_name(name),
          m_value(value)
    {
    }

    bool isNull() const { return m_isNull; }
    const QString& name() const { return m_name; }
    const QString& value() const { return m_value; }

private:
    bool m_isNull = true;
    QString m_name;
    QString m_value;
};

class HttpRequestParams
{
public:
    HttpRequestParams() = default;
    explicit HttpRequestParams(const QList<HttpRequestParam>& params) : m_params(params) {}

    // Both leave out a piece that has not exactly one "=", and trim names and values.
    static HttpRequestParams fromQuery(QStringView query);
    static HttpRequestParams fromContentDisposition(QStringView value);

    auto begin() const { return m_params.begin(); }
    auto end() const { return m_params.end(); }
    void append(const HttpRequestParam& param) { m_params.append(param); }

    HttpRequestParam param(QAnyStringView name) const;
    bool contains(QAnyStringView name) const { return !param(name).isNull(); }
    QString value(QAnyStringView name, const QString& defaultValue = {}) const;

    // False, with the target untouched, if the parameter is missing or is no such number.
    bool value(QAnyStringView name, QString* target) const;
    bool value(QAnyStringView name, qint32* target) const;
    bool value(QAnyStringView name, qint64* target) const;

    QList<std::pair<QString, QString>> toQueryItems() const;
    QString toString() const;

private:
    QList<HttpRequestParam> m_params;
};
