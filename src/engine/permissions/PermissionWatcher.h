// Keeps the answer of one rule up to date: it decides when it is built and again after every engine event.
// That is one decision an event for as long as it lives; whoever asks only once calls the rule itself.
//
//     auto* watcher = new DeleteRoomPermissionWatcher(roomId, requesterUserId, engine, this);
//     connect(watcher, &PermissionWatcher::changed, this, [watcher] { show(watcher->permission()); });
//
// PermissionWatchers.h names the watcher of each rule.
#pragma once

#include "engine/permissions/Asker.h"

#include <QObject>

#include <tuple>

class EngineEvent;

class PermissionWatcher : public QObject
{
    Q_OBJECT

public:
    Permission permission() const { return m_permission; }

    // A watcher of the same question, which belongs to the given parent.
    virtual PermissionWatcher* clone(QObject* parent) const = 0;

signals:
    // Also when only the reason of a denial has changed.
    void changed();

protected:
    PermissionWatcher(qint64 requesterUserId, const Engine* engine, QObject* parent);

    const Asker& asker() const { return m_asker; }
    void refresh();

    virtual Permission determinePermission() const = 0;
    virtual void onEngineEvent(const EngineEvent& event);

private:
    const Asker m_asker;
    Permission m_permission = Permission::denied();
};

// The watcher of a rule. It is built from the rule's arguments, the requester, the engine and a parent.
template<auto rule>
class RuleWatcher;

template<class... Arguments, Permission (*rule)(const Asker&, Arguments...)>
class RuleWatcher<rule> : public PermissionWatcher
{
public:
    RuleWatcher(Arguments... arguments, qint64 requesterUserId, const Engine* engine,
                QObject* parent = nullptr)
        : PermissionWatcher(requesterUserId, engine, parent),
          m_arguments(arguments...)
    {
        refresh();
    }

    PermissionWatcher* clone(QObject* parent) const override
    {
        const auto build = [&](Arguments... arguments) {
            return new RuleWatcher(arguments..., asker().userId(), asker().engine(), parent);
        };
        return std::apply(build, m_arguments);
    }

private:
    Permission determinePermission() const final
    {
        return std::apply([this](Arguments... arguments) { return rule(asker(), arguments...); },
                          m_arguments);
    }

    const std::tuple<std::remove_cvref_t<Arguments>...> m_arguments;
};
