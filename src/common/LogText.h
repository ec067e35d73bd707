// What a value prints inside a log text.
#pragma once

#include "common/EnumValue.h"
#include "common/Secret.h"

#include <QMap>
#include <QSize>
#include <QStringList>

// A stranger's message is printed too. Beyond these, texts, bytes and lists end in "...".
inline constexpr qsizetype MaxLoggedValueLength = 65536;
inline constexpr qsizetype MaxLoggedElementCount = 10000;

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

// Numbers stand close together, everything else has a blank behind the comma.
template<class List>
QString logTextOfElements(const List& values)
{
    using Element = std::remove_cvref_t<decltype(*values.begin())>;
    QStringList texts;
    for (auto value = values.begin(); value != values.end() && texts.size() <= MaxLoggedElementCount; ++value)
        texts.append(texts.size() < MaxLoggedElementCount ? logText(*value) : "...");
    return texts.join(std::integral<Element> ? "," : ", ");
}

template<class Map>
QString logTextOfEntries(const Map& map, const char* separator)
{
    QStringList texts;
    for (auto entry = map.begin(); entry != map.end() && texts.size() <= MaxLoggedElementCount; ++entry)
        texts.append(texts.size() < MaxLoggedElementCount ? logText(entry.key()) + separator + logText(*entry)
                                                          : "...");
    return texts.join(", ");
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
