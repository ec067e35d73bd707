/*
 * Captures the return addresses of the current thread and resolves each one to a frame with a
 * module, an offset and, if exported, a function name. The public entry points pass on their own
 * return address; the walk looks for it among the captured ones to find where the caller's frames
 * begin. The texts of the frames are made here too, and a dump joins them.
 */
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

// Bounds the buffer, however large a depth is asked for.
constexpr int MaximumDepth = 4096;

QString demangled(const char* symbol)
{
    // The demangler allocates with malloc, hence std::free. It returns null for a name that it
    // cannot demangle, such as "main", which is then shown as it is.
    const std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(symbol, nullptr, nullptr, nullptr),
                                                      std::free);
    return QString::fromUtf8(name ? name.get() : symbol);
}

StackFrame frameAt(const void* address)
{
    Dl_info info{};
    // Zero means that the address lies in no loaded module, so the address is all there is to
    // show.
    if (dladdr(address, &info) == 0)
        return StackFrame(address, {}, {});
    StackFrame frame(address, info.dli_sname ? demangled(info.dli_sname) : QString(),
                     QString::fromUtf8(info.dli_fname).section('/', -1));
    // An address of 0x7f0000001a2b in a module loaded at 0x7f0000000000 gives 0x1a2b.
    frame.m_offsetInModule = quintptr(address) - quintptr(info.dli_fbase);
    return frame;
}

QString addressText(const void* address)
{
    const auto number = quintptr(address);
    return QString("0x%1").arg(number, number <= 0xffffffff ? 8 : 16, 16, QChar('0'));
}

} // namespace

StackFrame::StackFrame(const void* address, const QString& functionName, const QString& moduleName,
                       const QString& sourceFileName, int sourceLineNumber)
    : m_address(address),
      m_functionName(functionName),
      m_moduleName(moduleName),
      m_sourceFileName(sourceFileName),
      m_sourceLineNumber(sourceLineNumber),
      m_isNull(false)
{
}

QString StackFrame::displayText() const
{
    const QString place =
        m_offsetInModule ? "+0x" + QString::number(m_offsetInModule, 16) : addressText(m_address);
    QString text = m_functionName.isEmpty() ? place + "()" : m_functionName;
    if (!m_moduleName.isEmpty())
        text.prepend(m_moduleName + " - ");
    if (!m_sourceFileName.isEmpty())
        text.append(", line: " + QString::number(m_sourceLineNumber));
    return text;
}

QString StackFrame::toString() const
{
    if (m_isNull)
        return "StackFrame[Null]";
    return QString(R"(StackFrame[m_address=%1, m_functionName="%2", m_moduleName="%3", )"
                   R"(m_sourceFileName="%4", m_sourceLineNumber=%5])")
        .arg(addressText(m_address), m_functionName, m_moduleName, m_sourceFileName,
             QString::number(m_sourceLineNumber));
}

// Must not be inlined: the return address would then be that of an outer function, and the
// caller's own frame would be missing.
QList<StackFrame> StackWalker::walkStack(int start, int max)
{
    return walkStackFrom(__builtin_return_address(0), start, max);
}

// Does not go through walkStack, for which frame 0 would be this function and not its caller.
QString StackWalker::dumpStack(int start, int max)
{
    return displayText(walkStackFrom(__builtin_return_address(0), start, max));
}

QList<StackFrame> StackWalker::walkStackFrom(const void* returnAddress, int start, int max)
{
    // A negative depth would turn into a huge vector size below.
    if (max <= 0)
        return {};
    std::vector<void*> addresses(std::min(max, MaximumDepth));
    // Cuts the buffer to the number of addresses that were really captured.
    addresses.resize(backtrace(addresses.data(), int(addresses.size())));

    // If the address was not captured, for instance because max is too small to reach it, origin
    // is the size and the result is empty.
    const size_t origin = std::find(addresses.begin(), addresses.end(), returnAddress) - addresses.begin();
    QList<StackFrame> frames;
    // With 10 addresses, origin 2 and start 1, the frames are those at 3 to 9. A negative start
    // counts as 0.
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
