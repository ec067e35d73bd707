// What the sub-engines share: the storage, each other, one way to refuse and one way to announce.
#pragma once

#include <QString>

#include <functional>
#include <source_location>

class ChangeCounter;
class Engine;
class EngineEvent;
class LongWorkScheduler;
class Storage;

struct EngineContext
{
    Engine* engine;
    Storage* storage;
    ChangeCounter* changes;
    LongWorkScheduler* longWork;
};

class SubEngine
{
    Q_DISABLE_COPY_MOVE(SubEngine)

public:
    explicit SubEngine(const EngineContext& context);

protected:
    using Caller = std::source_location;

    ~SubEngine() = default;

    // Logs in the name of the calling operation, and gives false.
    static bool refuse(const QString& reason, Caller caller = Caller::current());
    static bool refuse(const QString& reason, qint64 id, Caller caller = Caller::current());

    // These refuse what is not stored.
    [[nodiscard]] bool checkUserExists(qint64 userId, Caller caller = Caller::current()) const;
    [[nodiscard]] bool checkRoomExists(qint64 roomId, Caller caller = Caller::current()) const;

    // For an operation of several writes. If it throws, they are undone and what was derived from them is
    // forgotten. Events cannot be taken back, so the operation announces its own after this call.
    void writeAllOrNothing(const std::function<void()>& write) const;

    void announce(const EngineEvent& event) const;

    Engine* const m_engine;
    Storage* const m_storage;
    ChangeCounter* const m_changes;
};
