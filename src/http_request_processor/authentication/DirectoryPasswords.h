// Has the directory judge the passwords that come with web requests, as it does in a log-in. A script may
// send its own ten times a second: what the directory has confirmed holds for a minute, and a question that
// is on its way is not asked again. Of a password only a salted digest is kept.
#pragma once

#include "client_server_protocol/messages/Login.h"

#include <QDeadlineTimer>
#include <QHash>
#include <QObject>

#include <functional>

class EngineEvent;
class NetworkMessageProcessor;
struct User;

class DirectoryPasswords : public QObject
{
public:
    // It must not throw.
    using Receiver = std::function<void(LoginResponseStatus)>;

    explicit DirectoryPasswords(const NetworkMessageProcessor* processor);

    // Of a user who belongs to the directory. The receiver is called once: at once if the answer is known, or
    // when it comes. After Success the stored user is up to date.
    void check(const User& user, const QString& password, const Receiver& receiver);

private:
    struct Confirmation
    {
        QByteArray m_digest;
        QDeadlineTimer m_expiry;
    };

    void ask(const User& user, const QString& password, const QByteArray& digest);
    void keepConfirmation(qint64 userId, const QByteArray& digest);
    void onEngineEvent(const EngineEvent& event);

    const NetworkMessageProcessor* const m_processor;
    const QByteArray m_salt;
    QHash<qint64, Confirmation> m_confirmationByUserId;
    QHash<QByteArray, QList<Receiver>> m_receiversByDigest;
};
