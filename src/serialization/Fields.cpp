#include "serialization/Fields.h"

#include "common/ReadBudget.h"

namespace list_record_impl {

namespace {

// The lines are logged in the name of the record, as if it had written the function itself.
QByteArray readerOf(const QByteArray& className)
{
    return className + "::fromByteArray(const QByteArray&)";
}

} // namespace

void logError(const QByteArray& className, const ArgReader& reader)
{
    if (!ReadBudget::mayComplain())
        return;
    QMessageLogger(__FILE__, __LINE__, readerOf(className)).critical() << reader.errorText();
}

void logList(const QByteArray& className, const QByteArray& bytes, bool mayHoldSecret)
{
    if (!ReadBudget::mayComplain())
        return;
    const QByteArray function = readerOf(className);
    const QMessageLogger log(__FILE__, __LINE__, function);
    ArgList args;
    if (!ArgList::fromByteArray(bytes, &args))
        log.critical() << "Cannot create args";
    else if (mayHoldSecret)
        log.critical() << "Wrong args:" << args.toStringWithoutValues(ArgList::MaxLoggedLength);
    else
        log.critical() << "Wrong args:" << args.toString(ArgList::MaxLoggedLength);
}

} // namespace list_record_impl
