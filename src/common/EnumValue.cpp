#include "common/EnumValue.h"

#include "common/ReadBudget.h"
#include "common/StringUtil.h"

#include <QDebug>

namespace enum_value_impl {

// These lines are logged in the name of the enumeration, as if it had written the function itself.

void logUnknownNumber(const QByteArray& className, const char* complaint, int number)
{
    if (!complaint || !ReadBudget::mayComplain())
        return;
    const QByteArray function = "static " + className + " " + className + "::fromInt(int)";
    QMessageLogger(__FILE__, __LINE__, function).critical() << complaint << number;
}

void logUnnamedValue(const QByteArray& className, const char* complaint, int number)
{
    const QByteArray function = "QString " + className + "::name() const";
    QMessageLogger(__FILE__, __LINE__, function).critical() << complaint << QString::number(number);
}

QString displayName(const EnumRow& row)
{
    return StringUtil::splitCamelCase(row.name).join(' ');
}

QString displayName(const TranslatedEnumRow& row)
{
    const QString text = row.displayName.text();
    return text.isEmpty() ? QString(row.name) : text;
}

} // namespace enum_value_impl
