/*
 * Renders a stack frame, as a short line for people or with its fields for debugging. Both fall
 * back on what is known when names are missing.
 */
#include "diagnostics/StackFrame.h"

namespace {

// Pads to 8 hex digits if the address fits into 32 bits and to 16 if not: 0x1a2b becomes
// "0x00001a2b".
QString addressText(const void* address)
{
    const auto number = quintptr(address);
    return QString("0x%1").arg(number, number <= 0xffffffff ? 8 : 16, 16, QChar('0'));
}

} // namespace

// A frame built here is not null even if its names are empty. The offset stays 0 until the caller
// sets it.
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
    // The offset is preferred because it stays the same wherever the module is loaded, while the
    // address can change with each run.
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
