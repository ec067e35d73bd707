// How much text or how many bytes a client may send in a field. It stands where the field is declared:
//
//     REQUEST(RenameRequest, (qint64, id), (QString, name, .limit = {1000, "Name is too long."}));
//
// What is larger is refused with that text before a handler sees it. Compression turns a few kilobytes into
// tens of megabytes, and whatever is stored is paid for by everybody who reads it, and at every start.
#pragma once

#include "common/Record.h"

// Whether a value of this type can hold text or bytes. Of a class with an unknown form that is assumed.
template<class T>
constexpr bool holdsText()
{
    if constexpr (std::derived_from<T, QString> || std::derived_from<T, QByteArray>)
        return true;
    else if constexpr (RecordWithFields<T>)
        return []<class... Field>(std::type_identity<std::tuple<const Field&...>>) {
            return (holdsText<Field>() || ...);
        }(std::type_identity<decltype(std::declval<const T&>().fields())>());
    else if constexpr (requires { typename T::mapped_type; })
        return holdsText<typename T::key_type>() || holdsText<typename T::mapped_type>();
    else if constexpr (requires { typename T::value_type; })
        return holdsText<typename T::value_type>();
    else
        return !std::is_trivially_copyable_v<T>;
}

class SizeLimit
{
public:
    // Why a field needs none.
    enum Exemption {
        OnlyCompared,    // with what is known here, and then forgotten
        PassedOn,        // to other clients, and stored nowhere
        JudgedByHandler, // which tells of it in words of its own
    };

    // No limit is declared: a test fails for every such field.
    constexpr SizeLimit() = default;

    constexpr SizeLimit(Exemption) : m_isDeclared(true) {}

    // In UTF-16 code units or bytes, for all that a list or a record holds. The text is for the client.
    constexpr SizeLimit(qsizetype max, const char* refusal)
        : m_isDeclared(true),
          m_max(max),
          m_refusal(refusal)
    {
    }

    constexpr bool isDeclared() const { return m_isDeclared; }
    constexpr qsizetype max() const { return m_max; }

    // Null for a value that is within the limit.
    template<class T>
    const char* refusalOf(const T& value) const
    {
        return m_refusal && sizeOf(value) > m_max ? m_refusal : nullptr;
    }

private:
    // An entry of a list costs something even if it is empty.
    static constexpr qsizetype SizeOfAnEntry = 8;

    template<class T>
    static qsizetype sizeOf(const T& value)
    {
        qsizetype size = 0;
        if constexpr (!holdsText<T>()) {
            return 0;
        } else if constexpr (std::derived_from<T, QString> || std::derived_from<T, QByteArray>) {
            return value.size();
        } else if constexpr (RecordWithFields<T>) {
            forEachField(value.fields(), [&](const auto& field) { size += sizeOf(field); });
        } else if constexpr (requires { value.begin(); }) {
            for (const auto& entry : value)
                size += SizeOfAnEntry + sizeOf(entry);
        } else {
            return value.toByteArray().size();
        }
        return size;
    }

    bool m_isDeclared = false;
    qsizetype m_max = 0;
    const char* m_refusal = nullptr; // null for an exemption
};
