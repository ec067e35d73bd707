#include "model/settings/LocalDataItem.h"

#include "serialization/ArgList.h"

void LocalDataItem::setDataAsTextMessagesReadTimestamps(const QMap<qint64, qint64>& readTimes)
{
    ArgList args;
    args.appendInt64List(readTimes.keys());
    args.appendInt64List(readTimes.values());
    m_dataType = LocalDataItemDataType::TextMessagesReadTimestamps;
    m_data = args.data();
}

QMap<qint64, qint64> LocalDataItem::dataAsTextMessagesReadTimestamps() const
{
    if (m_dataType != LocalDataItemDataType::TextMessagesReadTimestamps) {
        qCritical() << "Wrong data type:" << m_dataType.name();
        return {};
    }
    ArgList args;
    QList<qint64> ids;
    QList<qint64> times;
    if (!ArgList::fromByteArray(m_data, &args) || !args.getInt64List(0, &ids) || !args.getInt64List(1, &times)
        || ids.size() != times.size()) {
        qCritical() << "Wrong args:" << args.toString(ArgList::MaxLoggedLength);
        return {};
    }

    // Backwards, so that an id that comes twice keeps its first time.
    QMap<qint64, qint64> readTimes;
    for (qsizetype i = ids.size() - 1; i >= 0; --i)
        readTimes.insert(ids.at(i), times.at(i));
    return readTimes;
}

QString LocalDataItem::toString() const
{
    ToStringHelper text = ToStringHelper::forMethod(Q_FUNC_INFO);
    text.append(LOG_PAIR(m_dataType.name()));
    if (m_dataType == LocalDataItemDataType::TextMessagesReadTimestamps) {
        const QMap<qint64, qint64> readTimes = dataAsTextMessagesReadTimestamps();
        text.append("textMessageIds", readTimes.keys()).append("readTimestamps", readTimes.values());
    }
    return text.toString();
}
