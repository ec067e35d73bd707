#include "common/PercentFormatter.h"

#include <algorithm>
#include <cmath>

QString PercentFormatter::format(double value, double total)
{
    if (total == 0 || !std::isfinite(value / total))
        return "00.00%";

    const QString number = QString::number(std::round(value / total * 10'000) / 100);
    const qsizetype point = number.indexOf(u'.');
    if (point < 0)
        return number + ".00%";
    return number + (point == number.size() - 2 ? "0%" : "%");
}

QString PercentFormatter::format(double percent)
{
    return format(std::isnan(percent) ? 0 : std::clamp(percent, 0.0, 100.0), 100);
}
