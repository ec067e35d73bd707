// Bytes that are accepted as a list can be printed, indexed and taken apart.
#include "serialization/ArgList.h"

#include "Fuzz.h"

void fuzz(const QByteArray& bytes)
{
    ArgList args;
    if (!ArgList::fromByteArray(bytes, &args))
        return;
    require(args.toString(40) == args.toString().left(40));
    args.toStringWithoutValues();
    while (args.size() > 0) {
        require(args.argTypeAt(args.size() - 1) != ArgType::Invalid);
        require(args.removeAt(args.size() / 2));
    }
    require(args.data().isEmpty());
}
