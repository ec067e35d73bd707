#pragma once

#include <QByteArray>

#include <cstdlib>

// Each target defines it: hands the bytes to a reader, and checks what must hold whatever they are.
void fuzz(const QByteArray& bytes);

inline void require(bool condition)
{
    if (!condition)
        std::abort();
}
