// Every item is read as its own type and as no other, and what is written of it is a list again.
#include "serialization/ArgReader.h"

#include "Fuzz.h"

template<class T>
void copyIfNext(ArgReader& reader, ArgList& copy)
{
    const bool isNext = reader.argTypeOfNext() == argTypeOf<T>;
    const T value = reader.next<T>();
    require(reader.hasError() != isNext);
    if (isNext)
        copy.append(value);
    reader.forgive();
}

void fuzz(const QByteArray& bytes)
{
    ArgReader reader(bytes);
    ArgList copy;
    while (reader.hasNext()) {
#define COPY_IF_NEXT(Name, T) copyIfNext<T>(reader, copy);
        ARG_VALUE_TYPES(COPY_IF_NEXT)
    }
    require(arg_item::checkedCount(copy.data()) == copy.size());
}
