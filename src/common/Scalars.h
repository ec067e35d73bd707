// Reads numbers from texts. A number that does not fit its target is a failure, and a failure leaves the
// target as it was.
//
//     quint16 port = 0;
//     if (!Scalars::fromString(text, &port))
#pragma once

#include <QString>

#include <concepts>
#include <utility>

namespace Scalars {

template<std::integral T>
[[nodiscard]] bool fromString(const QString& text, T* target, int base = 10)
{
    bool isNumber = false;
    const auto number = [&] {
        if constexpr (std::is_signed_v<T>)
            return text.toLongLong(&isNumber, base);
        else
            return text.toULongLong(&isNumber, base);
    }();
    if (!isNumber || !std::in_range<T>(number))
        return false;
    *target = static_cast<T>(number);
    return true;
}

template<std::floating_point T>
[[nodiscard]] bool fromString(const QString& text, T* target)
{
    bool isNumber = false;
    const T number = std::same_as<T, float> ? text.toFloat(&isNumber) : text.toDouble(&isNumber);
    if (isNumber)
        *target = number;
    return isNumber;
}

} // namespace Scalars
