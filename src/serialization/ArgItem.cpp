#include "serialization/ArgItem.h"

#include "common/ReadBudget.h"
#include "common/Utf8.h"
#include "serialization/ArgList.h"

#include <array>

namespace arg_item {

namespace {

template<class T>
constexpr Layout layoutOf()
{
    if constexpr (std::same_as<T, ArgList> || std::same_as<T, QStringList>)
        return {};
    else if constexpr (std::same_as<T, QString>)
        return {.elementSize = 1};
    else if constexpr (requires { typename T::value_type; })
        return {.elementSize = sizeof(typename T::value_type)};
    else
        return {.fixedSize = 1 + sizeof(T)};
}

static_assert(sizeof(QPoint) == 8 && sizeof(QSize) == 8 && sizeof(QRect) == 16 && sizeof(bool) == 1);

const char* endOfStringList(const char* at, const char* limit)
{
    if (limit - at < qsizetype(sizeof(qint32)))
        return nullptr;
    for (qint32 count = readInt32(at); at && count > 0; --count)
        at = endOfCounted(at, limit, 1);
    return at;
}

qint64 countItems(const char* at, const char* limit, int depth)
{
    qint64 count = 0;
    for (; at != limit; ++count) {
        at = checkedEnd(at, limit, depth);
        if (!at)
            return -1;
    }
    return count;
}

} // namespace

constexpr std::array<Layout, 256> layouts = [] {
    std::array<Layout, 256> byTypeByte{};
#define ARG_LAYOUT(Name, T) byTypeByte[ArgType::Name] = layoutOf<T>();
    ARG_VALUE_TYPES(ARG_LAYOUT)
#undef ARG_LAYOUT
    return byTypeByte;
}();

const char* endOfStructured(const char* item, const char* limit, int depth)
{
    if (*item == ArgType::StringList)
        return endOfStringList(item + 1, limit);
    if (*item != ArgType::ArgList || depth >= MaxNestingDepth)
        return nullptr;
    const char* end = endOfCounted(item + 1, limit, 1);
    return end && countItems(item + CountedHeaderSize, end, depth + 1) >= 0 ? end : nullptr;
}

qint64 checkedCount(QByteArrayView bytes)
{
    return countItems(bytes.begin(), bytes.end(), 0);
}

void read(const char*& at, QByteArray* bytes)
{
    *bytes = readCountedBytes(at).toByteArray();
}

void read(const char*& at, QString* text)
{
    *text = fromUtf8Exactly(readCountedBytes(at));
}

void read(const char*& at, QStringList* texts)
{
    // With the smallest block that the heap gives for its characters.
    constexpr qint64 SmallestTextSize = sizeof(QString) + 32;

    const qint32 count = std::max(readInt32(at), 0);
    if (!ReadBudget::spend(count * SmallestTextSize)) {
        for (qint32 i = 0; i < count; ++i)
            readCountedBytes(at);
        texts->clear();
        return;
    }
    *texts = QStringList(count);
    for (QString& text : *texts)
        read(at, &text);
}

void read(const char*& at, ArgList* list)
{
    [[maybe_unused]] const bool isList = ArgList::fromByteArray(readCountedBytes(at).toByteArray(), list);
    Q_ASSERT(isList);
}

void read(const char*& at, QPoint* point)
{
    *point = QPoint{readInt32(at), readInt32(at)};
}

void read(const char*& at, QSize* size)
{
    *size = QSize{readInt32(at), readInt32(at)};
}

void read(const char*& at, QRect* rect)
{
    const QPoint topLeft{readInt32(at), readInt32(at)};
    const QSize size{readInt32(at), readInt32(at)};

    // QRect would add these up in 32 bits, which the sender can make overflow.
    const auto lastOf = [](qint64 first, qint64 length) { return qint32(first + length - 1); };
    *rect = QRect(topLeft, QPoint(lastOf(topLeft.x(), size.width()), lastOf(topLeft.y(), size.height())));
}

} // namespace arg_item
