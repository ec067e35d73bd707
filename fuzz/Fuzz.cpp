/*
 * Connects libFuzzer to a target's fuzz() and discards Qt's log messages, unless the target
 * installs a handler of its own.
 */
#include "Fuzz.h"

#include <cstdint>

extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    fuzz(QByteArray(reinterpret_cast<const char*>(data), qsizetype(size)));
    return 0;
}
