// Reads values out of a JSON document by their paths. A failed read gives an empty value or 0 and leaves an
// error text, so read everything and ask once:
//
//     JsonReader reader(body);
//     const QString token = reader.readString("tokens[0].value", JsonReader::TrimmedNotBlank);
//     const int count = reader.readInt32("tokens.length");
//     if (reader.hasErrors())
//         qCritical() << reader.errors().toString();
#pragma once

#include <QJsonValue>
#include <QStringList>

struct JsonReaderErrors
{
    QStringList m_texts; // oldest first

    QString toString() const;
};

class JsonReader
{
public:
    enum StringReadMode : qint32 {
        TrimmedNotBlank,
        Required, // may be empty
        AsIs,     // may be missing
    };

    explicit JsonReader(const QJsonObject& object);
    explicit JsonReader(const QJsonArray& array);
    explicit JsonReader(const QByteArray& utf8Json);
    explicit JsonReader(const QString& json);
    static JsonReader fromFile(const QString& filePath);

    // A missing last key is no error: it gives an undefined value. An array's "length" is its size.
    QJsonValue valueByPath(const QString& path);

    // Also gives a bool or a number as text, the number with six significant digits.
    QString readString(const QString& path, StringReadMode mode);

    // These read that text, so an integer of more than six digits must stand in the document as a string.
    qint32 readInt32(const QString& path);
    qint64 readInt64(const QString& path);

    QByteArray readHexEncodedByteArray(const QString& path);

    const JsonReaderErrors& errors() const { return m_errors; }
    bool hasErrors() const { return !m_errors.m_texts.isEmpty(); }

private:
    JsonReader() = default;
    static JsonReader withError(const QString& errorText);

    // Records the error and returns the value of a failed read.
    template<class T>
    T fail(const QString& errorText);

    QString checkedString(const QJsonValue& value, const QString& path, StringReadMode mode);

    template<class Integer>
    Integer readInteger(const QString& path, const QString& typeName);

    QJsonValue m_root;
    JsonReaderErrors m_errors;
};
