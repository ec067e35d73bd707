/*
 * Checks passwords against the directory server and remembers each success for a minute, so that a
 * client who sends his password with every request does not cause a question each time. check()
 * answers from a confirmation if it can; otherwise it joins or starts a question, whose result
 * goes to all clients that wait for it. Confirmations and questions are found by a keyed digest,
 * so neither map has the password as its key or value. Events that could make a confirmation wrong
 * remove it.
 */
#include "http_request_processor/authentication/DirectoryPasswords.h"

#include "common/ByteArrayUtil.h"
#include "common/CommitQueue.h"
#include "common/RandomUtil.h"
#include "engine/Engine.h"
#include "engine/EngineEvents.h"
#include "network_message_processor/routines/LoginViaDirectoryServerRoutine.h"
#include "server/TarnelServer.h"

#include <QMessageAuthenticationCode>

namespace {

constexpr int SaltSize = 32;
constexpr int MaxQuestionsAtOnce = 8;
constexpr std::chrono::minutes ConfirmationLifetime(1);

} // namespace

DirectoryPasswords::DirectoryPasswords(TarnelServer* server)
    : m_server(server),
      m_salt(RandomUtil::randomByteArray(SaltSize)),
      m_places(MaxQuestionsAtOnce)
{
    const Engine* engine = server->engine();
    connect(engine, &Engine::engineEvent, this, &DirectoryPasswords::onEngineEvent);
    // Dropping all confirmations costs no more than a new question for each user.
    connect(engine->commitQueue(), &CommitQueue::writesLost, this,
            [this] { m_confirmationByUserId.clear(); });
}

void DirectoryPasswords::check(const User& user, const QString& password, const QObject* client,
                               const Receiver& receiver)
{
    // The zero byte keeps name and password apart: without it, "ab" with "c" would give the same
    // digest as "a" with "bc".
    const QByteArray digest = QMessageAuthenticationCode::hash(
        user.m_userName.toUtf8() + '\0' + password.toUtf8(), m_salt, QCryptographicHash::Sha256);

    // A hit calls the receiver before check() returns, so callers must be ready for that. The
    // digest has to match as well as the user, so another password still goes to the directory
    // server.
    const Confirmation known = m_confirmationByUserId.value(user.m_userId);
    if (!known.m_expiry.hasExpired() && ByteArrayUtil::areSecretsEqual(known.m_digest, digest))
        return receiver(LoginResponseStatus::Success);

    // Clients that bring the same name and password while a question is open share its entry and
    // its one routine.
    Question& question = m_questionByDigest[digest];
    question.m_receiverByClient.insert(client, receiver);
    connect(client, &QObject::destroyed, this, [=, this] { onClientLeft(client, digest); });
    if (!question.m_routine)
        question.m_routine = ask(user, password, digest);
}

QObject* DirectoryPasswords::ask(const User& user, const QString& password, const QByteArray& digest)
{
    auto* routine = new LoginViaDirectoryServerRoutine(
        user.m_userName, password, LoginViaDirectoryServerRoutine::KeepStoredUser,
        m_places.ask(/*requester=*/nullptr), m_server->engine(), m_server->config(), /*parent=*/m_server);
    connect(routine, &LoginViaDirectoryServerRoutine::done, this,
            [this, userId = user.m_userId, digest](LoginResponseStatus status) {
                if (status == LoginResponseStatus::Success)
                    keepConfirmation(userId, digest);
                // The question leaves the map before the receivers run. One that calls check()
                // again starts afresh, and a client that is destroyed later finds nothing to
                // cancel.
                for (const Receiver& receiver : m_questionByDigest.take(digest).m_receiverByClient)
                    receiver(status);
            });
    return routine;
}

// A question that nobody waits for must not take a place from others.
void DirectoryPasswords::onClientLeft(const QObject* client, const QByteArray& digest)
{
    const auto question = m_questionByDigest.find(digest);
    // If two clients wait and one leaves, only its receiver goes. The question is given up when
    // the last has left.
    if (question == m_questionByDigest.end() || !question->m_receiverByClient.remove(client)
        || !question->m_receiverByClient.isEmpty())
        return;
    if (question->m_routine)
        question->m_routine->deleteLater();
    m_questionByDigest.erase(question);
}

void DirectoryPasswords::keepConfirmation(qint64 userId, const QByteArray& digest)
{
    // Expired entries are swept here, the one place where the map grows.
    m_confirmationByUserId.removeIf([](const auto& entry) { return entry.value().m_expiry.hasExpired(); });
    // The minute counts from the success, and hits in check() do not extend it. A user has one
    // confirmation, so a new one replaces the old.
    m_confirmationByUserId.insert(userId, {digest, QDeadlineTimer(ConfirmationLifetime)});
}

void DirectoryPasswords::onEngineEvent(const EngineEvent& event)
{
    visit(
        event,
        [this](const UserUpdatedEngineEvent& e) {
            const User &user = e.user(), &old = e.oldUser();
            // Other changes to a user, which have no bearing on his login, leave the confirmation
            // in place.
            if (user.m_status != old.m_status || user.m_passwordHash != old.m_passwordHash
                || user.m_userName != old.m_userName)
                m_confirmationByUserId.remove(user.m_userId);
        },
        [this](const UserDeletedEngineEvent& e) { m_confirmationByUserId.remove(e.userId()); },
        [this](const ServerPropertyChangedEngineEvent& e) {
            // What was confirmed under the old options need not hold under the new ones, whoever
            // the user is.
            if (e.serverProperty().m_type == ServerPropertyType::DirectoryServerOptions)
                m_confirmationByUserId.clear();
        });
}
