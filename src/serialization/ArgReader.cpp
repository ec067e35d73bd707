#include "serialization/ArgReader.h"

#include "common/ReadBudget.h"

namespace {

const char* cppTypeName(ArgType::Value type)
{
#define ARG_CPP_TYPE_NAME(Name, T)                                                                           \
    if (type == ArgType::Name)                                                                               \
        return #T;
    ARG_VALUE_TYPES(ARG_CPP_TYPE_NAME)
#undef ARG_CPP_TYPE_NAME
    return "";
}

} // namespace

ArgReader::ArgReader(const ArgList& args)
    : m_keptAlive(args.data()),
      m_bytes(m_keptAlive),
      m_next(m_bytes.begin()),
      m_isMadeFromBytes(false)
{
}

ArgReader::ArgReader(const QByteArray& bytes) : ArgReader(QByteArrayView(bytes))
{
    m_keptAlive = bytes;
}

ArgReader::ArgReader(QByteArrayView bytes)
{
    if (arg_item::checkedCount(bytes) < 0) {
        m_errorText = "Cannot create ArgList from QByteArray";
        return;
    }
    m_bytes = bytes;
    m_next = bytes.begin();
}

ArgType ArgReader::argTypeOfNext() const
{
    return m_next == m_bytes.end() ? ArgType() : ArgType::fromInt(*m_next);
}

void ArgReader::skip()
{
    if (!hasNext())
        return;
    m_next = arg_item::checkedEnd(m_next, m_bytes.end());
    ++m_nextIndex;
}

void ArgReader::fail(const QString& errorText)
{
    Q_ASSERT(!errorText.isEmpty());
    if (!hasError())
        m_errorText = errorText;
}

bool ArgReader::afford(qint64 memorySize)
{
    if (!ReadBudget::spend(memorySize))
        fail("Too many elements");
    return !hasError();
}

void ArgReader::failToRead(ArgType::Value type)
{
    if (!hasError())
        m_errorText = QString("Cannot read %1 by index %2").arg(cppTypeName(type)).arg(m_nextIndex);
}

QString ArgReader::toString() const
{
    ArgList args;
    const QString argsText = ArgList::fromByteArray(m_bytes.toByteArray(), &args)
                                 ? args.toString(ArgList::MaxLoggedLength)
                                 : QString();
    return "ArgReader[m_args=" + argsText + (m_isMadeFromBytes ? argsText : "nullptr")
           + ", m_nextIndex=" + QString::number(m_nextIndex) + ", m_errorText=" + m_errorText + ']';
}
