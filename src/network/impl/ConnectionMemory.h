// The bounds on what all connections hold together, whatever each of them may hold alone.
#pragma once

#include "network/impl/RequestMemory.h"
#include "network/impl/StrangerMemory.h"

struct ConnectionMemory
{
    StrangerMemory m_strangers;

    // The large requests of members: first their bytes, until they are decoded. Then the requests and their
    // answers, until these are encoded. In the worst case that takes ten times as much.
    RequestMemory m_arrivingRequests{32 * 1024 * 1024};
    RequestMemory m_requestsInWork{18 * 1024 * 1024};
};
