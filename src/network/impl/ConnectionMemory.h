// The bounds on what all connections hold together, whatever each of them may hold alone.
#pragma once

#include "network/impl/RequestMemory.h"
#include "network/impl/StrangerMemory.h"
#include "network/impl/WaitingFrame.h"

struct ConnectionMemory
{
    StrangerMemory m_strangers;

    // The large requests of members: first their bytes, until they are decoded. Then the requests and their
    // answers, until these are encoded. In the worst case that takes ten times as much.
    RequestMemory m_arrivingRequests{32 * 1024 * 1024};
    RequestMemory m_requestsInWork{18 * 1024 * 1024};

    // The same for those that may take minutes, or all others would wait for them. In the worst case that
    // takes three times as much.
    RequestMemory m_longWrites{64 * 1024 * 1024};

    // The large answers that clients have not taken yet. What finds no room there lies on the disk.
    const std::shared_ptr<WaitingFrame::Room> m_answers =
        std::make_shared<WaitingFrame::Room>(64 * 1024 * 1024);
};
