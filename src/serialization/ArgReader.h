// gives the default of its type.
#pragma once

#include "serialization/ArgList.h"

class ArgReader
{
public:
    explicit ArgReader(const ArgList& args) : m_args(args) {}
    explicit ArgReader(const QByteArray& bytes)
    {
        if (!ArgList::fromByteArray(bytes, &m_args))
            m_errorText = "Cannot create ArgList from QByteArray";
    }

    bool hasNext() const { return !hasError() && m_nextIndex < m_args.size(); }
    bool hasError() const { return !m_errorText.isEmpty(); }
    const QString& errorText() const { return m_errorText; }

    // The item was there, but what it holds is of no use.
    void fail(const QString& errorText) { m_errorText = hasError() ? m_errorText : errorText; }
    // Goes on as if the last read had not failed.
    void forgive() { m_errorText.clear(); }
    // Steps over an item of any type.
    void skip() { m_nextIndex += hasNext() ? 1 : 0; }

    bool nextBool() { return nextNumber<bool>(1, "bool"); }
    qint8 nextInt8() { return nextNumber<qint8>(2, "qint8"); }
    qint16 nextInt16() { return nextNumber<qint16>(4, "qint16"); }
    quint16 nextUInt16() { return nextNumber<quint16>(5, "quint16"); }
    qint32 nextInt32() { return nextNumber<qint32>(6, "qint32"); }
    quint32 nextUInt32() { return nextNumber<quint32>(7, "quint32"); }
    qint64 nextInt64() { return nextNumber<qint64>(8, "qint64"); }

    QList<qint16> nextInt16List()
    {
        QList<qint16> values;
        return step(m_args.getList(m_nextIndex, 14, &values), "QList<qint16>") ? values : QList<qint16>();
    }
    QList<qint64> nextInt64List()
    {
        QList<qint64> values;
        return step(m_args.getList(m_nextIndex, 18, &values), "QList<qint64>") ? values : QList<qint64>();
    }
    QByteArray nextByteArray()
    {
        QByteArray bytes;
        return step(m_args.getByteArray(m_nextIndex, &bytes), "QByteArray") ? bytes : QByteArray();
    }
    QString nextString()
    {
        QString text;
        return step(m_args.getString(m_nextIndex, &text), "QString") ? text : QString();
    }
    QStringList nextStringList()
    {
        QStringList texts;
        return step(m_args.getStringList(m_nextIndex, &texts), "QStringList") ? texts : QStringList();
    }

private:
    template<class T>
    T nextNumber(char type, const char* typeName)
    {
        T value{};
        return step(m_args.getNumber(m_nextIndex, type, &value), typeName) ? value : T();
    }
    bool step(bool isRead, const char* typeName)
    {
        if (hasError())
            return false;
        if (isRead)
            ++m_nextIndex;
        else
            m_errorText = QString("Cannot read %1 by index %2").arg(typeName).arg(m_nextIndex);
        return isRead;
    }

    ArgList m_args;
    qint32 m_nextIndex = 0;
    QString m_errorText;
};
