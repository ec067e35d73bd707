// For requests whose work goes on after their handler has returned.
#pragma once

#include "network_message_processor/RequestContext.h"

#include <functional>

// While it lives, the requester cannot send such requests faster than they are worked off.
class WorkAside
{
public:
    explicit WorkAside(const RequestContext& context);
    ~WorkAside();
    Q_DISABLE_COPY_MOVE(WorkAside)

private:
    const QPointer<TcpConnection> m_connection;
};

enum class Progress { Unfinished, Done };

// Runs the first slice now, and each further one when the one before is committed and others have been
// served. After a slice that throws or whose writes are lost, the function is destroyed: a Reply in it
// reports that.
void workInSlices(const RequestContext& context, std::function<Progress()> slice);
