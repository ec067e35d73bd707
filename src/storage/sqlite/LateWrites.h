// Writes that are put off until the commit, or until somebody asks for their rows. Many may change one row in
// the same pass of the event loop, which then is written once.
#pragma once

#include <QtGlobal>

#include <functional>
#include <map>
#include <utility>

class LateWrites
{
public:
    using Write = std::function<void()>;

    // Takes the place of an earlier one for the same row. False if there was one.
    bool put(qint64 rowId, Write write)
    {
        return m_writeByRowId.insert_or_assign(rowId, std::move(write)).second;
    }

    void writeAll()
    {
        for (const auto& [rowId, write] : std::exchange(m_writeByRowId, {}))
            write();
    }
    void writeIfPutOff(qint64 rowId)
    {
        if (const auto put = m_writeByRowId.extract(rowId))
            put.mapped()();
    }
    void drop() { m_writeByRowId.clear(); }
    bool isEmpty() const { return m_writeByRowId.empty(); }

private:
    std::map<qint64, Write> m_writeByRowId;
};
