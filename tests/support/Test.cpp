/*
 * Prints text in quotes and bytes as spaced hex digits.
 */
#include "support/Test.h"

void PrintTo(const QString& text, std::ostream* out)
{
    *out << '"' << text.toStdString() << '"';
}

void PrintTo(const QByteArray& bytes, std::ostream* out)
{
    *out << "hex(" << bytes.toHex(' ').toStdString() << ')';
}
