// What a value prints inside a log text.
#pragma once

#include "common/EnumValue.h"
#include "common/Secret.h"

#include <QMap>
#include <QSize>
#include <QStringList>

// A stranger's message is printed too. Beyond this length, texts, bytes and lists end in "...".
inline constexpr qsizetype MaxLoggedValueLength = 65536;

// A type that prints differently brings its own specialisation.
template<class T>
QString logText(const T& value);

// A secret prints its length.
template<class T>
QString logText(const Secret<T>& value)
{
    return QString::number(value.size());
}

// What stands behind the name of a field of this type: log texts say how a value was made.
template<class T>
inline constexpr const char* logSuffix = "";

template<Enumeration E>
inline constexpr const char* logSuffix<E> = ".name()";

template<class T>
inline constexpr const char* logSuffix<Secret<T>> = ".size()";

// What a function makes of each value in a range.
template<class Iterator, class Function>
QString logTextOfEach(Iterator first, Iterator last, const Function& textOf, const char* separator = ", ")
{
    QString text;
    for (Iterator value = first; value != last; ++value) {
        if (value != first)
            text += separator;
        if (text.size() > MaxLoggedValueLength)
            return text + "...";
        text += textOf(*value);
    }
    return text;
}

// Numbers stand close together, everything else has a blank behind the comma.
template<class List>
QString logTextOfElements(const List& values)
{
    using Element = std::remove_cvref_t<decltype(*values.begin())>;
    return logTextOfEach(
        values.begin(), values.end(), [](const Element& value) { return logText(value); },
        std::integral<Element> ? "," : ", ");
}

template<class Map>
QString logTextOfEntries(const Map& map, const char* separator)
{
    return logTextOfEach(map.keyValueBegin(), map.keyValueEnd(), [separator](const auto& entry) {
        return logText(entry.first) + separator + logText(entry.second);
    });
}

template<class T>
QString logText(const T& value)
{
    if constexpr (std::same_as<T, bool>)
        return value ? "true" : "false";
    else if constexpr (std::is_arithmetic_v<T>)
        return QString::number(value);
    else if constexpr (std::same_as<T, QString>)
        return value.size() > MaxLoggedValueLength ? value.first(MaxLoggedValueLength) + "..." : value;
    else if constexpr (std::same_as<T, QByteArray>)
        return logText(QString(value.left(MaxLoggedValueLength).toHex()));
    else if constexpr (std::same_as<T, QSize>)
        return QString("QSize[%1x%2]").arg(value.width()).arg(value.height());
    else if constexpr (std::same_as<T, QMap<QString, QString>>)
        return "{" + logTextOfEntries(value, "=") + "}";
    else if constexpr (Enumeration<T>)
        return value.name();
    else if constexpr (requires { value.toString(); })
        return value.toString();
    else if constexpr (requires { value.begin().key(); })
        return "{" + logTextOfEntries(value, ":") + "}";
    else
        return "{" + logTextOfElements(value) + "}";
}
