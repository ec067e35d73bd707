#include "model/messages/DateTimeDuration.h"

#include "common/ReadBudget.h"
#include "serialization/ByteArrayCodec.h"

#include <QDateTime>
#include <QDebug>
#include <QLocale>

QDateTime DateTimeDuration::dateTime() const
{
    return QDateTime::fromMSecsSinceEpoch(m_dateTimeUtcMillis);
}

QByteArray DateTimeDuration::toByteArray() const
{
    if (m_isNull)
        return {};
    ByteArrayWriter writer;
    writer.writeInt64(m_dateTimeUtcMillis);
    writer.writeInt64(m_durationMillis);
    return writer.bytes();
}

DateTimeDuration DateTimeDuration::fromByteArray(QByteArrayView bytes)
{
    if (bytes.isEmpty())
        return {};
    if (bytes.size() != SerializedSize) {
        if (ReadBudget::mayComplain())
            qCritical() << "Wrong serializedForm.length()" << bytes.size();
        return {};
    }
    return of(qFromLittleEndian<qint64>(bytes.data()),
              qFromLittleEndian<qint64>(bytes.data() + sizeof(qint64)));
}

QString DateTimeDuration::toFormattedString() const
{
    return QLocale::c().toString(dateTime(), u"MMM dd, yyyy HH:mm AP") + ", "
           + QTime::fromMSecsSinceStartOfDay(duration()).toString(u"hh:mm");
}

QString DateTimeDuration::toDebugString() const
{
    if (m_isNull)
        return "DateTimeDuration[Null]";
    return QString("DateTimeDuration[m_dateTimeUtcMillis=%1 (%2), m_durationMillis=%3]")
        .arg(m_dateTimeUtcMillis)
        .arg(dateTime().toString())
        .arg(m_durationMillis);
}
