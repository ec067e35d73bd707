#include "common/json/JsonReader.h"

#include "common/ByteArrayUtil.h"
#include "common/Scalars.h"
#include "common/json/JsonPathSplitter.h"

#include <QDebug>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

namespace {

QString inQuotes(const QString& text)
{
    return u'"' + text + u'"';
}

} // namespace

QString JsonReaderErrors::toString() const
{
    return "JsonReaderErrors[" + m_texts.join("; ") + "]";
}

template<class T>
T JsonReader::fail(const QString& errorText)
{
    m_errors.m_texts.append(errorText);
    return T();
}

JsonReader::JsonReader(const QJsonObject& object) : m_root(object) {}

JsonReader::JsonReader(const QJsonArray& array) : m_root(array) {}

JsonReader::JsonReader(const QByteArray& utf8Json)
{
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(utf8Json, &error);
    if (error.error != QJsonParseError::NoError)
        fail<void>(error.errorString());
    else if (document.isObject())
        m_root = document.object();
    else if (document.isArray())
        m_root = document.array();
    else
        fail<void>("Object or array expected");
}

JsonReader::JsonReader(const QString& json) : JsonReader(json.toUtf8()) {}

JsonReader JsonReader::withError(const QString& errorText)
{
    JsonReader reader;
    reader.fail<void>(errorText);
    return reader;
}

JsonReader JsonReader::fromFile(const QString& filePath)
{
    QFile file(filePath);
    if (!file.exists())
        return withError("File not found: " + filePath);
    if (!file.open(QIODevice::ReadOnly))
        return withError("Cannot open file: " + filePath + ";" + file.errorString());

    const QByteArray content = file.readAll();
    if (content.size() != file.size())
        return withError("Cannot read file: " + filePath + ";" + file.errorString());
    return JsonReader(content);
}

QJsonValue JsonReader::valueByPath(const QString& path)
{
    QString errorText;
    QStringList parts = JsonPathSplitter::split(path, &errorText);
    if (!errorText.isNull())
        return fail<QJsonValue>(errorText);

    QJsonValue value = m_root;
    while (!parts.isEmpty()) {
        const QString part = parts.takeFirst();
        if (value.isObject()) {
            value = value.toObject().value(part);
            continue;
        }
        if (!value.isArray())
            return fail<QJsonValue>("Cannot traverse further: " + path);

        const QJsonArray array = value.toArray();
        if (part == "length" && parts.isEmpty())
            return qint64(array.size());
        if (part == "length")
            return fail<QJsonValue>("The \"length\" must be last part in path: " + path);

        qint32 index = 0;
        if (!Scalars::fromString(part, &index))
            return fail<QJsonValue>("Invalid index, integer expected: " + path);
        if (index < 0 || index >= array.size())
            return fail<QJsonValue>("Index out of bounds: " + path);
        value = array.at(index);
    }
    return value;
}

QString JsonReader::readString(const QString& path, StringReadMode mode)
{
    const QJsonValue value = valueByPath(path);
    if (value.isArray() || value.isObject()) {
        const QString errorText = "Unexpected QJsonValue::Type: " + QString::number(value.type());
        qCritical() << errorText;
        return fail<QString>(errorText);
    }
    if (value.isBool())
        return value.toBool() ? "true" : "false";
    if (value.isDouble())
        return QString::number(value.toDouble());
    return checkedString(value, path, mode);
}

QString JsonReader::checkedString(const QJsonValue& value, const QString& path, StringReadMode mode)
{
    if (mode == AsIs)
        return value.toString();
    if (mode != Required && mode != TrimmedNotBlank)
        return fail<QString>("Unhandled StringReadMode: " + QString::number(mode));
    if (!value.isString())
        return fail<QString>("The " + inQuotes(path) + " is required");
    if (mode == Required)
        return value.toString();

    const QString text = value.toString().trimmed();
    return text.isEmpty() ? fail<QString>("The " + inQuotes(path) + " cannot be blank") : text;
}

template<class Integer>
Integer JsonReader::readInteger(const QString& path, const QString& typeName)
{
    const QString text = readString(path, TrimmedNotBlank);
    Integer number = 0;
    if (!text.isNull() && !Scalars::fromString(text, &number))
        return fail<Integer>("Cannot parse " + typeName + ": " + inQuotes(text));
    return number;
}

qint32 JsonReader::readInt32(const QString& path)
{
    return readInteger<qint32>(path, "qint32");
}

qint64 JsonReader::readInt64(const QString& path)
{
    return readInteger<qint64>(path, "qint64");
}

QByteArray JsonReader::readHexEncodedByteArray(const QString& path)
{
    const QString text = readString(path, TrimmedNotBlank);
    QByteArray bytes;
    if (!ByteArrayUtil::fromHex(text.toUtf8(), &bytes))
        return fail<QByteArray>("ByteArrayUtil::fromHex failed: " + inQuotes(text));
    return bytes;
}
