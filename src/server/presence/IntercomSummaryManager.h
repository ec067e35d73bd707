// Tells those who share a room with a user where he listens, talks, watches and is seen, whenever that
// changes in one of his sessions.
#pragma once

#include "model/sessions/UserIntercomSummary.h"

#include <QObject>

class ConnectionSelector;
class Engine;
class UserSessionPool;
class UserSession;

class IntercomSummaryManager : public QObject
{
public:
    IntercomSummaryManager(const Engine* engine, const UserSessionPool* sessions,
                           const ConnectionSelector* select, QObject* parent);

    // The rooms of all his sessions together. Never null.
    UserIntercomSummary userIntercomSummaryByUserId(qint64 userId) const;

private:
    void onUserSessionIsAboutToBeDestroyed(UserSession* session);
    void onUserSessionUserIntercomSummaryChanged(UserSession* session);

    const Engine* const m_engine;
    const UserSessionPool* const m_sessions;
    const ConnectionSelector* const m_select;
};
