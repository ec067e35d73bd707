/*
 * Books each change of a share in the common total, even when it returns false.
 */
#include "network/impl/StrangerMemory.h"

#include <utility>

bool StrangerMemory::Share::resize(qint64 size)
{
    const qint64 growth = size - std::exchange(m_size, size);
    const qint64 usedSize = m_memory->m_usedSize += growth;
    return growth <= 0 || size <= HarmlessSize || usedSize <= m_memory->m_limit;
}
