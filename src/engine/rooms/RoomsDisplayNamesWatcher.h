// Names a room as one user sees it: a public room by its name, a private one by its other member. A name that
// was asked for is kept, and follows the updates of the room and of its members, though not their joining
// and leaving.
#pragma once

#include <QHash>
#include <QMap>
#include <QObject>

class Engine;
class EngineEvent;

class RoomsDisplayNamesWatcher : public QObject
{
    Q_OBJECT

public:
    // Each engine has one. It is the engine's first listener, so the others already get the new names.
    static RoomsDisplayNamesWatcher* instance(const Engine* engine);

    explicit RoomsDisplayNamesWatcher(const Engine* engine);

    // The room's id, where there is nothing else to show.
    QString roomDisplayName(qint64 roomId, qint64 viewerUserId);
    static QString composeRoomDisplayName(qint64 roomId, qint64 viewerUserId, const Engine* engine);

    void forgetKeptAnswers() { m_namesByRoomId.clear(); }

signals:
    void roomDisplayNameChanged(qint64 roomId, qint64 myUserId);

private:
    using NameByViewerId = QMap<qint64, QString>;

    void onEngineEvent(const EngineEvent& event);
    void checkRoomsOf(qint64 userId);
    void checkRoomDisplayNameChanged(qint64 roomId);

    const Engine* m_engine;
    QHash<qint64, NameByViewerId> m_namesByRoomId;
};
