// Values by id, of which those go first that have not been inserted or found for the longest time.
#pragma once

#include <QCache>

#include <optional>

namespace storage_cache_impl {

template<class T>
class ExpiringCache
{
public:
    // Clients decide how large a value is. So a large one takes several places, and memory has a limit too.
    static constexpr qsizetype BytesPerPlace = 16 * 1024;

    explicit ExpiringCache(qsizetype sizeLimit) : m_values(sizeLimit) {}

    // Replaces the value of that id.
    void insert(qint64 id, const T& value, qsizetype sizeInBytes = 0)
    {
        m_values.insert(id, new T(value), 1 + sizeInBytes / BytesPerPlace);
    }

    std::optional<T> find(qint64 id)
    {
        const T* value = m_values.object(id);
        return value ? std::optional<T>(*value) : std::nullopt;
    }

    void remove(qint64 id) { m_values.remove(id); }
    void clear() { m_values.clear(); }
    qsizetype size() const { return m_values.size(); }

private:
    QCache<qint64, T> m_values;
};

} // namespace storage_cache_impl
