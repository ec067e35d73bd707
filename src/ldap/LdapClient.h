// One visit to a directory: connect, bind, perhaps search, leave. It begins with the construction, and ends
// with one signal or with the destruction, for which any moment will do.
//
//     m_client = std::make_unique<LdapClient>(config, search);
//     connect(m_client.get(), &LdapClient::finished, this, &Importer::onFinished);
#pragma once

#include "ldap/LdapClientConfig.h"
#include "ldap/LdapSearch.h"
#include "tasks/ConnectionThread.h"

#include <QTimer>

#include <future>

class LdapClient : public QObject
{
    Q_OBJECT

public:
    // Without a search it only finds out whether the password is right.
    explicit LdapClient(const LdapClientConfig& config, const std::optional<LdapSearchConfig>& search = {});

    // To be called when a portion is done with.
    void goOn();

signals:
    // If the search asks for portions: entries that `finished` does not bring again.
    void portionFound(const QList<LdapSearchResultEntry>& entries);

    // A receiver must not destroy the client before it has returned.
    void finished(const LdapResult& result);

private:
    void expectProgressWithin(int timeoutMs, LdapResult::Status statusOtherwise);
    void finish(const LdapResult& result);

    // The time limits are kept here and not by libldap, which has none for a peer that falls silent in the
    // middle of a handshake or a message.
    QTimer m_silenceTimer;
    LdapResult::Status m_statusAfterSilence = LdapResult::Unavailable;

    // While there is one, the search waits. It cannot outlast this object.
    std::shared_ptr<std::promise<void>> m_portion;

    std::optional<ConnectionThread> m_thread;
};
