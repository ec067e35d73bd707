// The bytes say what is read of them next, and how much.
#include "serialization/ByteArrayCodec.h"

#include "Fuzz.h"

void fuzz(const QByteArray& bytes)
{
    ByteArrayReader reader(&bytes);
    QByteArray run;
    // The cap ends the run even if seeks keep leading back.
    for (int step = 0; step < 100 && !reader.atEnd(); ++step) {
        const quint8 choice = reader.readUInt8();
        // A choice of 6 has bit 4 set, so readInt64() gives the count, and 6 % 4 is 2, so it
        // seeks. The count may be negative.
        const qint64 count = choice & 4 ? reader.readInt64() : reader.readInt8();
        if (choice % 4 == 0)
            reader.readByteArray(count, &run);
        else if (choice % 4 == 1)
            reader.readInt64List(count);
        else if (choice % 4 == 2)
            reader.seek(count);
        else
            reader.readDouble();
        require(reader.pos() >= 0 && reader.pos() <= bytes.size());
    }
}
