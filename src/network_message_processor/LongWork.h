// For requests whose work goes on after their handler has returned.
#pragma once

#include "network_message_processor/RequestContext.h"
#include "network_message_processor/WaitingLine.h"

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

// Runs the first slice now, and each further one when the one before is committed and others have been
// served. After a slice that throws or whose writes are lost, the function is destroyed: a Reply in it
// reports that.
void workInSlices(const RequestContext& context, std::function<Progress()> slice);

// While the result lives, the requester's next messages wait. Nothing for one made inside this process.
[[nodiscard]] std::shared_ptr<void> holdBackRequester(const RequestContext& context);

// For work that writes nothing. The requester's next messages wait for it, so to him the answer comes at
// once, and it is dropped if he has gone. All such work shares a few milliseconds of each pass of the event
// loop.
void readInSlices(const RequestContext& context, std::function<Progress()> slice);
