#include "diagnostics/StackWalker.h"

#include <QStringList>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <vector>

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>

namespace {

constexpr int MaximumDepth = 4096;

QString demangled(const char* symbol)
{
    const std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(symbol, nullptr, nullptr, nullptr),
                                                      std::free);
    return QString::fromUtf8(name ? name.get() : symbol);
}

StackFrame frameAt(const void* address)
{
    Dl_info info{};
    if (dladdr(address, &info) == 0)
        return StackFrame(address, {}, {});
    StackFrame frame(address, info.dli_sname ? demangled(info.dli_sname) : QString(),
                     QString::fromUtf8(info.dli_fname).section('/', -1));
    frame.m_offsetInModule = quintptr(address) - quintptr(info.dli_fbase);
    return frame;
}

} // namespace

QList<StackFrame> StackWalker::walkStack(int start, int max)
{
    return walkStackFrom(__builtin_return_address(0), start, max);
}

QString StackWalker::dumpStack(int start, int max)
{
    return displayText(walkStackFrom(__builtin_return_address(0), start, max));
}

QList<StackFrame> StackWalker::walkStackFrom(const void* returnAddress, int start, int max)
{
    if (max <= 0)
        return {};
    std::vector<void*> addresses(std::min(max, MaximumDepth));
    addresses.resize(backtrace(addresses.data(), int(addresses.size())));

    const size_t origin = std::find(addresses.begin(), addresses.end(), returnAddress) - addresses.begin();
    QList<StackFrame> frames;
    for (size_t i = origin + std::max(start, 0); i < addresses.size(); ++i)
        frames.append(frameAt(addresses[i]));
    return frames;
}

QString StackWalker::displayText(const QList<StackFrame>& frames)
{
    QStringList lines;
    for (const StackFrame& frame : frames)
        lines.append(frame.displayText());
    return lines.join('\n');
}
