#include "common/TimeUtil.h"

#include <QLocale>

#include <array>

namespace {

struct DurationPart
{
    QChar letter;
    qint64 count;
    std::array<int, 4> widths; // how often a pattern may repeat the letter, longest first
};

// The days, hours, minutes, seconds and milliseconds of a duration, without its sign.
std::array<DurationPart, 5> partsOf(qint64 millis)
{
    return {{{u'd', qAbs(millis / 86'400'000), {4, 3, 2, 1}},
             {u'h', qAbs(millis / 3'600'000 % 24), {2, 1}},
             {u'm', qAbs(millis / 60'000 % 60), {2, 1}},
             {u's', qAbs(millis / 1'000 % 60), {2, 1}},
             {u'z', qAbs(millis % 1'000), {3, 1}}}};
}

QString withSignOf(qint64 millis, const QString& text)
{
    return millis < 0 ? u'-' + text : text;
}

} // namespace

QDateTime TimeUtil::utcMillisToDateTime(qint64 utcMillis)
{
    return QDateTime::fromMSecsSinceEpoch(utcMillis, Qt::UTC);
}

QDate TimeUtil::toDate(qint64 utcMillis)
{
    return utcMillisToDateTime(utcMillis).date();
}

qint64 TimeUtil::toUtcMillis(const QDateTime& dateTime)
{
    return dateTime.toMSecsSinceEpoch();
}

qint64 TimeUtil::toUtcMillis(const QDate& date)
{
    return toUtcMillis(date.startOfDay(Qt::UTC));
}

qint64 TimeUtil::timeOfNextChange(qint64 lastModifiedUtcMillis)
{
    return std::max(QDateTime::currentMSecsSinceEpoch(), lastModifiedUtcMillis + 1);
}

QString TimeUtil::formatDateTime(qint64 utcMillis, const QString& format)
{
    return utcMillisToDateTime(utcMillis).toString(format);
}

QString TimeUtil::toStringWithLeadingZeros(qint64 number, int width)
{
    return QString::number(number).rightJustified(width, u'0');
}

QString TimeUtil::formatDuration(qint64 millis, const QString& pattern)
{
    QString text = pattern;
    for (const DurationPart& part : partsOf(millis)) {
        for (const int width : part.widths) {
            if (width > 0)
                text.replace(QString(width, part.letter), toStringWithLeadingZeros(part.count, width));
        }
    }
    return withSignOf(millis, text);
}

QString TimeUtil::formatUptime(qint64 millis)
{
    QStringList texts;
    for (const DurationPart& part : partsOf(millis)) {
        if (part.count != 0 || !texts.isEmpty())
            texts.append(QString::number(part.count) + part.letter);
    }
    return withSignOf(millis, texts.join(u':'));
}

QDateTime TimeUtil::timestampToDateTime(const QString& timestamp)
{
    return QLocale(QLocale::English, QLocale::UnitedStates)
        .toDateTime(timestamp.split(u' ', Qt::SkipEmptyParts).join(u' '), "ddd MMM d HH:mm:ss yyyy");
}

int TimeUtil::timestampToBuildNumber(const QString& timestamp)
{
    return timestampToDateTime(timestamp).toUTC().toString("yyMMddHH").toInt();
}
