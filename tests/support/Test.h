// What every test includes: GoogleTest, taught to print Qt's values and everything that has a log text.
#pragma once

#include <QByteArray>
#include <QString>

#include <gmock/gmock.h>

void PrintTo(const QString& text, std::ostream* out);
void PrintTo(const QByteArray& bytes, std::ostream* out);

template<class T>
requires requires(const T& value)
{
    QString(value.toString());
}
void PrintTo(const T& value, std::ostream* out)
{
    PrintTo(value.toString(), out);
}

// Bytes written out by hand, with blanks wherever they help: hex("06 2a000000").
inline QByteArray hex(const char* digits)
{
    return QByteArray::fromHex(digits);
}
