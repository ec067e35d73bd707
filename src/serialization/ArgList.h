#pragma once

#include <QByteArray>
#include <QStringList>

#include <algorithm>
#include <cstring>

class ArgList
{
public:
    qint64 size() const { return m_items.size(); }
    QByteArray data() const { return m_items.join(); }
    QString toString() const;
    static bool fromByteArray(const QByteArray& bytes, ArgList* args);

    // The name of an item's type, such as "Int32"; empty behind the end of the list.
    QString argTypeName(qint64 index) const;

    void appendBool(bool value) { append(1, value); }
    void appendInt8(qint8 value) { append(2, value); }
    void appendInt16(qint16 value) { append(4, value); }
    void appendUInt16(quint16 value) { append(5, value); }
    void appendInt32(qint32 value) { append(6, value); }
    void appendUInt32(quint32 value) { append(7, value); }
    void appendInt64(qint64 value) { append(8, value); }
    void appendInt16List(const QList<qint16>& values) { appendList(14, values); }
    void appendInt64List(const QList<qint64>& values) { appendList(18, values); }
    void appendByteArray(const QByteArray& bytes) { appendBytes(24, bytes); }
    void appendString(const QString& text) { appendBytes(26, text.toUtf8()); }
    void appendStringList(const QStringList& texts);

    template<class T>
    bool getNumber(qint64 index, char type, T* value) const
    {
        if (typeAt(index) != type)
            return false;
        std::memcpy(value, m_items[index].constData() + 1, sizeof(T));
        return true;
    }
    template<class T>
    bool getList(qint64 index, char type, QList<T>* values) const
    {
        if (typeAt(index) != type)
            return false;
        const QByteArray bytes = m_items[index].mid(5);
        values->resize(bytes.size() / qsizetype(sizeof(T)));
        std::copy_n(bytes.constData(), bytes.size(), reinterpret_cast<char*>(values->data()));
        return true;
    }
    bool getByteArray(qint64 index, QByteArray* bytes) const { return getBytes(index, 24, bytes); }
    bool getString(qint64 index, QString* text) const;
    bool getStringList(qint64 index, QStringList* texts) const;

private:
    char typeAt(qint64 index) const { return index >= 0 && index < size() ? m_items[index][0] : 0; }
    bool getBytes(qint64 index, char type, QByteArray* bytes) const;

    template<class T>
    static QByteArray raw(T value)
    {
        return QByteArray(reinterpret_cast<const char*>(&value), sizeof(T));
    }
    template<class T>
    void append(char type, T value)
    {
        m_items.append(type + raw(value));
    }
    void appendBytes(char type, const QByteArray& bytes)
    {
        m_items.append(type + raw(qint32(bytes.size())) + bytes);
    }
    template<class T>
    void appendList(char type, const QList<T>& values)
    {
        const auto* begin = reinterpret_cast<const char*>(values.constData());
        m_items.append(type + raw(qint32(values.size())) + QByteArray(begin, values.size() * sizeof(T)));
    }

    QByteArrayList m_items;
};
