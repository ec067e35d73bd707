#include "network_message_processor/LongWork.h"

#include "common/CommitQueue.h"
#include "engine/Engine.h"
#include "network/TcpConnection.h"
#include "server/TarnelServer.h"

#include <QTimer>

namespace {

struct SlicedWork
{
    SlicedWork(const RequestContext& context, std::function<Progress()> slice)
        : m_server(context.server()),
          m_slice(std::move(slice)),
          m_aside(context)
    {
    }

    TarnelServer* const m_server;
    const std::function<Progress()> m_slice;
    const WorkAside m_aside;
};

void scheduleNextSlice(const std::shared_ptr<SlicedWork>& work)
{
    work->m_server->engine()->commitQueue()->afterCommit(work->m_server, [work] {
        QTimer::singleShot(0, work->m_server, [work] {
            if (work->m_slice() == Progress::Unfinished)
                scheduleNextSlice(work);
        });
    });
}

} // namespace

WorkAside::WorkAside(const RequestContext& context) : m_connection(context.findRequesterConnection())
{
    if (m_connection)
        m_connection->beginWorkAside();
}

WorkAside::~WorkAside()
{
    if (m_connection)
        m_connection->endWorkAside();
}

void workInSlices(const RequestContext& context, std::function<Progress()> slice)
{
    if (slice() == Progress::Unfinished)
        scheduleNextSlice(std::make_shared<SlicedWork>(context, std::move(slice)));
}

std::shared_ptr<void> holdBackRequester(const RequestContext& context)
{
    TcpConnection* connection = context.findRequesterConnection();
    return connection ? connection->holdBackMessages() : nullptr;
}

void readInSlices(const RequestContext& context, std::function<Progress()> slice)
{
    const auto underOneLock = [engine = context.engine(), slice = std::move(slice)] {
        Progress progress = Progress::Unfinished;
        engine->readUnderOneLock([&] { progress = slice(); });
        return progress;
    };
    context.readings()->run(context.findRequesterConnection(), underOneLock);
}
