// Ratios for the log, with two decimals: "33.33%".
#pragma once

#include <QString>

namespace PercentFormatter {

// "00.00%" when there is no such ratio: for a total of 0, or for what is not a finite number.
QString format(double value, double total);

// Cut to the range from 0 to 100.
QString format(double percent);

} // namespace PercentFormatter
