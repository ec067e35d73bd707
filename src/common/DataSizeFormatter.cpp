#include "common/DataSizeFormatter.h"

#include <QDebug>

QString DataSizeFormatter::format(qint64 dataSize)
{
    if (dataSize < 0) {
        qCritical() << "Invalid dataSize:" << dataSize;
        dataSize = 0;
    }

    qint64 whole = dataSize;
    int part = 0;
    int unitIndex = 0;
    for (; whole > 999; ++unitIndex) {
        part = int(whole % 1024);
        whole /= 1024;
    }

    QString number = QString::number(whole);
    if (unitIndex > 0 && whole < 100)
        number = (number + toPercentOf1024(part)).left(4);
    return number + toLengthUnit(unitIndex);
}

QString DataSizeFormatter::toLengthUnit(int unitIndex)
{
    static constexpr const char* units[] = {"B", "KB", "MB", "GB", "TB", "PB", "EB"};
    return unitIndex >= 0 && unitIndex < std::ssize(units) ? units[unitIndex] : "?";
}

QString DataSizeFormatter::toPercentOf1024(int part)
{
    return QString::asprintf(".%02lld", qint64(part) * 100 / 1024);
}
