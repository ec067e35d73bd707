// Tells the thread sanitizer what Qt guarantees. Qt is not built for it, so the sanitizer sees none of the
// locks behind which Qt hands an event or a task to another thread, and would call each of them a race.
//
// The functions here stand in front of Qt's own of the same name. What was done before the hand-over is known
// after it, and nothing beyond: a race in what is handed over is found.
#ifdef __SANITIZE_THREAD__

#include "support/main/QtHandOvers.h"

#include <QCoreApplication>
#include <QFutureInterface>
#include <QSemaphore>
#include <QThreadPool>

#include <cstdarg>

#include <dlfcn.h>
#include <sanitizer/tsan_interface.h>

namespace {

// Shared by all, since Qt does not tell at the other end who the sender was.
char finishedFutures;
char signalsOfOtherThreads;

template<class Result = void, class... Args>
Result callQt(const char* symbol, Args... args)
{
    return reinterpret_cast<Result (*)(Args...)>(dlsym(RTLD_NEXT, symbol))(args...);
}

// Qt asks this before it delivers an event, whoever has sent it.
bool onDelivery(void** data)
{
    __tsan_acquire(data[0]); // the receiver
    const QEvent::Type type = static_cast<QEvent*>(data[1])->type();
    if (type == QEvent::FutureCallOut)
        __tsan_acquire(&finishedFutures);
    if (type == QEvent::MetaCall)
        __tsan_acquire(&signalsOfOtherThreads);
    return false;
}

class PoolTask : public QRunnable
{
public:
    PoolTask(QThreadPool* pool, QRunnable* task) : m_pool(pool), m_task(task), m_isOwner(task->autoDelete())
    {
        __tsan_release(this);
    }

    ~PoolTask() override
    {
        if (m_isOwner)
            delete m_task;
        __tsan_release(m_pool);
    }

    void run() override
    {
        __tsan_acquire(this);
        m_task->run();
    }

private:
    QThreadPool* const m_pool;
    QRunnable* const m_task;
    const bool m_isOwner;
};

} // namespace

void explainQtToThreadSanitizer()
{
    QInternal::registerCallback(QInternal::EventNotifyCallback, onDelivery);
}

// Events

void QCoreApplication::postEvent(QObject* receiver, QEvent* event, int priority)
{
    __tsan_release(receiver);
    callQt("_ZN16QCoreApplication9postEventEP7QObjectP6QEventi", receiver, event, priority);
}

bool QMetaObject::invokeMethodImpl(QObject* object, QtPrivate::QSlotObjectBase* slot, Qt::ConnectionType type,
                                   void* result)
{
    __tsan_release(object);
    return callQt<bool>(
        "_ZN11QMetaObject16invokeMethodImplEP7QObjectPN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPv",
        object, slot, type, result);
}

void QObject::deleteLater()
{
    __tsan_release(this);
    callQt("_ZN7QObject11deleteLaterEv", this);
}

// Socket notifiers and timers send themselves an event when they move.
void QObject::moveToThread(QThread* thread)
{
    __tsan_release(this);
    for (QObject* child : findChildren<QObject*>())
        __tsan_release(child);
    callQt("_ZN7QObject12moveToThreadEP7QThread", this, thread);
}

void QMetaObject::activate(QObject* sender, const QMetaObject* metaObject, int signalIndex, void** arguments)
{
    if (sender->thread() != QThread::currentThread())
        __tsan_release(&signalsOfOtherThreads);
    callQt("_ZN11QMetaObject8activateEP7QObjectPKS_iPPv", sender, metaObject, signalIndex, arguments);
}

void QFutureInterfaceBase::reportFinished()
{
    __tsan_release(&finishedFutures);
    callQt("_ZN20QFutureInterfaceBase14reportFinishedEv", this);
}

// The events that an object has not received yet go with it. This is ~QObject.
extern "C" void _ZN7QObjectD2Ev(QObject* object)
{
    __tsan_acquire(object);
    callQt("_ZN7QObjectD2Ev", object);
}

// Threads

void QThreadPool::start(QRunnable* task, int priority)
{
    callQt("_ZN11QThreadPool5startEP9QRunnablei", this, static_cast<QRunnable*>(new PoolTask(this, task)),
           priority);
}

void QThreadPool::start(std::function<void()> task, int priority)
{
    start(QRunnable::create(std::move(task)), priority);
}

bool QThreadPool::waitForDone(int timeoutMs)
{
    const bool isDone = callQt<bool>("_ZN11QThreadPool11waitForDoneEi", this, timeoutMs);
    __tsan_acquire(this);
    return isDone;
}

// This is ~QThreadPool, which waits too.
extern "C" void _ZN11QThreadPoolD1Ev(QThreadPool* pool)
{
    pool->waitForDone();
    callQt("_ZN11QThreadPoolD1Ev", pool);
}

void QThread::start(Priority priority)
{
    connect(
        this, &QThread::finished, this, [this] { __tsan_release(this); }, Qt::DirectConnection);
    callQt("_ZN7QThread5startENS_8PriorityE", this, priority);
}

bool QThread::wait(QDeadlineTimer deadline)
{
    const bool hasEnded = callQt<bool>("_ZN7QThread4waitE14QDeadlineTimer", this, deadline);
    __tsan_acquire(this);
    return hasEnded;
}

void QSemaphore::release(int count)
{
    __tsan_release(this);
    callQt("_ZN10QSemaphore7releaseEi", this, count);
}

void QSemaphore::acquire(int count)
{
    callQt("_ZN10QSemaphore7acquireEi", this, count);
    __tsan_acquire(this);
}

bool QSemaphore::tryAcquire(int count, int timeoutMs)
{
    const bool isAcquired = callQt<bool>("_ZN10QSemaphore10tryAcquireEii", this, count, timeoutMs);
    __tsan_acquire(this);
    return isAcquired;
}

// Qt's own counts the references where the sanitizer does not see it.
void QByteArray::clear()
{
    *this = QByteArray();
}

// Qt starts a program in a child that shares this process's memory. The sanitizer would take it for a fork,
// and give up on this process with it, so the call goes past it.
extern "C" int __clone(int (*function)(void*), void* stack, int flags, void* argument, ...);
extern "C" int clone(int (*function)(void*), void* stack, int flags, void* argument, ...)
{
    va_list rest;
    va_start(rest, argument);
    void* const parentId = va_arg(rest, void*);
    void* const threadStorage = va_arg(rest, void*);
    void* const childId = va_arg(rest, void*);
    va_end(rest);
    return __clone(function, stack, flags, argument, parentId, threadStorage, childId);
}

#endif
