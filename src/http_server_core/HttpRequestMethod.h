// The methods that a request line may name.
#pragma once

#include "common/EnumValue.h"

class HttpRequestMethod : public EnumValue<HttpRequestMethod>
{
public:
    enum Value : qint8 { Get, Head, Post, Put, Delete, Connect, Options, Trace, Patch };
    static constexpr EnumRow rows[] = {{Get, "GET"},         {Head, "HEAD"},     {Post, "POST"},
                                       {Put, "PUT"},         {Delete, "DELETE"}, {Connect, "CONNECT"},
                                       {Options, "OPTIONS"}, {Trace, "TRACE"},   {Patch, "PATCH"}};
    static constexpr const char* unnamedValueText = "Unhandled case:";

    constexpr HttpRequestMethod(Value value = Get) : EnumValue(value) {}

    // That of an impossible value, which only a faulty cast can make, is logged and replaced.
    QString name() const
    {
        const QString name = EnumValue::name();
        return isKnown(value()) ? name : rows[Get].name;
    }

    // In any letter case. An unknown name leaves the method as it was.
    [[nodiscard]] static bool fromName(QAnyStringView name, HttpRequestMethod* method)
    {
        for (const EnumRow& row : rows) {
            if (QAnyStringView::compare(name, QLatin1StringView(row.name), Qt::CaseInsensitive) == 0) {
                *method = Value(row.number);
                return true;
            }
        }
        return false;
    }

    bool canHaveBody() const { return *this == Post || *this == Put || *this == Delete || *this == Patch; }
};
