// What a helper needs, and a test cannot go on without:
//
//     require(waitUntil([&] { return m_port != 0; }), "The server does not listen.");
//
// Otherwise the test ends, and the failure names the line of the test that called the helper. A benchmark
// ends the program.
#pragma once

#include <QString>

[[noreturn]] void failTest(const QString& complaint);

inline void require(bool isGiven, const QString& complaint)
{
    if (!isGiven)
        failTest(complaint);
}
