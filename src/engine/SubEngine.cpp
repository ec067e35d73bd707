/*
 * Gives the sub-engines their shared pointers and their common ways to check, refuse, write and
 * announce. The two checks look in the storage and pass a miss to refuse, which logs it under the
 * place of the original caller.
 */
#include "engine/SubEngine.h"

#include "engine/Engine.h"
#include "engine/EngineError.h"
#include "storage/RoomDao.h"
#include "storage/Storage.h"
#include "storage/UserDao.h"

#include <QThread>

SubEngine::SubEngine(const EngineContext& context)
    : m_engine(context.engine),
      m_storage(context.storage),
      m_changes(context.changes)
{
}

bool SubEngine::refuse(const QString& reason, Caller caller)
{
    // The caller must be handed through each overload; a default taken here would name this class
    // instead of the operation.
    QMessageLogger(caller.file_name(), int(caller.line()), caller.function_name()).critical().noquote()
        << reason;
    return false;
}

bool SubEngine::refuse(const QString& reason, qint64 id, Caller caller)
{
    return refuse(reason + ' ' + QString::number(id), caller);
}

bool SubEngine::checkUserExists(qint64 userId, Caller caller) const
{
    if (m_storage->userDao()->findUserByUserId(userId).isNull())
        return refuse(EngineError::msgUserNotFoundByUserId(userId), caller);
    return true;
}

bool SubEngine::checkRoomExists(qint64 roomId, Caller caller) const
{
    if (m_storage->roomDao()->findRoomByRoomId(roomId).isNull())
        return refuse(EngineError::msgRoomNotFoundByRoomId(roomId), caller);
    return true;
}

void SubEngine::writeAllOrNothing(const std::function<void()>& write) const
{
    try {
        m_storage->writeAllOrNothing(write);
    } catch (...) {
        // The cache may hold values from the writes just undone. The exception still reaches the
        // caller.
        m_engine->clearStorageCache();
        throw;
    }
}

void SubEngine::announce(const EngineEvent& event) const
{
    // Directly connected listeners run within this emit, in the engine's thread.
    Q_ASSERT(QThread::currentThread() == m_engine->thread());
    emit m_engine->engineEvent(event);
}
