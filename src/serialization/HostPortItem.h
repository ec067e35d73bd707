// An endpoint lies open in the list that it is written to: a String and a UInt16.
#pragma once

#include "common/HostPort.h"
#include "serialization/WireItem.h"

template<>
struct WireItem<HostPort> : OpenRecordItem<HostPort>
{
};
