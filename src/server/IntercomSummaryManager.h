// Tells those who share a room with a user where he listens, talks, watches and is seen, whenever that
// changes in one of his sessions.
#pragma once

#include "model/sessions/UserIntercomSummary.h"

#include <QObject>

class TarnelServer;
class UserSession;

class IntercomSummaryManager : public QObject
{
public:
    explicit IntercomSummaryManager(TarnelServer* server);

    // The rooms of all his sessions together. Never null.
    UserIntercomSummary userIntercomSummaryByUserId(qint64 userId) const;

private:
    void onUserSessionIsAboutToBeDestroyed(UserSession* session);
    void onUserSessionUserIntercomSummaryChanged(UserSession* session);

    TarnelServer* const m_server;
};
