#include "common/ReadBudget.h"

#include <utility>

namespace {

// Enough for tens of thousands of the emptiest records. Real ones are about as large as their bytes.
constexpr qint64 BasicMemorySize = 16 * 1024 * 1024;
constexpr qint64 MemorySizePerInputByte = 2;

thread_local ReadBudget* current = nullptr;

} // namespace

ReadBudget::ReadBudget(qint64 inputSize)
    : m_memoryLeft(BasicMemorySize + MemorySizePerInputByte * inputSize),
      m_outer(std::exchange(current, this))
{
}

ReadBudget::~ReadBudget()
{
    current = m_outer;
}

bool ReadBudget::spend(qint64 memorySize)
{
    if (!current)
        return true;
    current->m_memoryLeft -= memorySize;
    return !current->isOverdrawn();
}

bool ReadBudget::mayComplain()
{
    return !current || current->m_complaintsLeft-- > 0;
}
