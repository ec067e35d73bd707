// Has the directory judge the passwords that come with web requests. A script may send its own ten times a
// second: what the directory has confirmed holds for a minute, and a question that is on its way is not asked
// again. Of a password only a salted digest is kept. Scripts with wrong passwords take no places from
// log-ins.
#pragma once

#include "client_server_protocol/messages/Login.h"
#include "network_message_processor/routines/LimitedPlaces.h"

#include <QDeadlineTimer>
#include <QHash>
#include <QObject>
#include <QPointer>

#include <functional>

class EngineEvent;
class TarnelServer;
struct User;

class DirectoryPasswords : public QObject
{
public:
    // It must not throw.
    using Receiver = std::function<void(LoginResponseStatus)>;

    explicit DirectoryPasswords(TarnelServer* server);

    // Of a user who belongs to the directory. The receiver is called once: at once if the answer is known, or
    // when it comes, unless the client has been destroyed by then. The stored user stays as he is: a new
    // password hash would end his sessions, and a directory may take an old password for a while beside the
    // new one.
    void check(const User& user, const QString& password, const QObject* client, const Receiver& receiver);

private:
    struct Confirmation
    {
        QByteArray m_digest;
        QDeadlineTimer m_expiry;
    };

    struct Question
    {
        QPointer<QObject> m_routine;
        QHash<const QObject*, Receiver> m_receiverByClient;
    };

    QObject* ask(const User& user, const QString& password, const QByteArray& digest);
    void onClientLeft(const QObject* client, const QByteArray& digest);
    void keepConfirmation(qint64 userId, const QByteArray& digest);
    void onEngineEvent(const EngineEvent& event);

    TarnelServer* const m_server;
    const QByteArray m_salt;
    LimitedPlaces m_places;
    QHash<qint64, Confirmation> m_confirmationByUserId;
    QHash<QByteArray, Question> m_questionByDigest;
};
