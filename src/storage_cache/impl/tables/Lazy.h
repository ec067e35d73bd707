// A whole table in memory, or nothing until its first use.
#pragma once

#include <functional>
#include <optional>

namespace storage_cache_impl {

template<class T>
class Lazy
{
public:
    explicit Lazy(std::function<T()> load) : m_load(std::move(load)) {}

    // A load that throws leaves nothing behind, and the next use tries again.
    T& operator*()
    {
        if (!m_value)
            m_value = m_load();
        return *m_value;
    }
    T* operator->() { return &**this; }

    // Loads nothing.
    const T* peek() const { return m_value ? &*m_value : nullptr; }

    void clear() { m_value.reset(); }

private:
    std::function<T()> m_load;
    std::optional<T> m_value;
};

} // namespace storage_cache_impl
