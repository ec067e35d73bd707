#pragma once

#include <QString>

struct Tr
{
    const char* de = "";
    const char* en = "";
    const char* es = "";
    const char* fr = "";
    const char* hu = "";
    const char* ro = "";
    const char* ru = "";
    const char* tr = "";
    const char* uk = "";
    const char* zh = "";

    QString text() const { return QString::fromUtf8(en); }
};
