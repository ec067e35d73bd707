// Writes that are put off until the commit, or until any other statement, so that nobody finds them missing.
// Many may change one row in the same pass of the event loop, which then is written once.
#pragma once

#include <QtGlobal>

#include <functional>
#include <map>
#include <utility>

class LateWrites
{
public:
    using Write = std::function<void()>;

    // Takes the place of an earlier one for the same row.
    void put(qint64 rowId, Write write) { m_writeByRowId.insert_or_assign(rowId, std::move(write)); }

    void writeAll()
    {
        for (const auto& [rowId, write] : std::exchange(m_writeByRowId, {}))
            write();
    }
    void drop() { m_writeByRowId.clear(); }
    bool isEmpty() const { return m_writeByRowId.empty(); }

private:
    std::map<qint64, Write> m_writeByRowId;
};
