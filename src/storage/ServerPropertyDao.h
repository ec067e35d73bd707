// The server-wide settings, at most one of each type.
#pragma once

#include "model/settings/ServerProperty.h"

class ServerPropertyDao
{
public:
    virtual ~ServerPropertyDao() = default;

    virtual void insertOrReplaceServerProperty(const ServerProperty& property) = 0;
    virtual ServerProperty findServerPropertyByServerPropertyType(const ServerPropertyType& type) = 0;
};
