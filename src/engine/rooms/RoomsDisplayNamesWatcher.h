// Names a room as one user sees it: a public room by its name, a private one by its other member. A name that
// was asked for is kept until the change counter says that the room, its members or a user may have changed.
#pragma once

#include <QHash>
#include <QMap>
#include <QObject>

class ChangeCounter;
class Engine;
class EngineEvent;
struct EngineContext;

class RoomsDisplayNamesWatcher : public QObject
{
    Q_OBJECT

public:
    // Each engine has one. It is the engine's first listener, so it sees each change of a kept name.
    static RoomsDisplayNamesWatcher* instance(const Engine* engine);

    explicit RoomsDisplayNamesWatcher(const EngineContext& context);

    // The room's id, where there is nothing else to show.
    QString roomDisplayName(qint64 roomId, qint64 viewerUserId);
    static QString composeRoomDisplayName(qint64 roomId, qint64 viewerUserId, const Engine* engine);

    void forgetKeptAnswers() { m_namesByRoomId.clear(); }

signals:
    // After an update of the room or of a member, for the names that were asked for.
    void roomDisplayNameChanged(qint64 roomId, qint64 myUserId);

private:
    struct KeptName
    {
        qint64 version = -1;
        QString text;
    };
    using NameByViewerId = QMap<qint64, KeptName>;

    void onEngineEvent(const EngineEvent& event);
    void checkRoomsOf(qint64 userId);
    void checkRoomDisplayNameChanged(qint64 roomId);

    const Engine* m_engine;
    const ChangeCounter* m_changes;
    QHash<qint64, NameByViewerId> m_namesByRoomId;
};
