/*
 * Runs a blocking LDAP dialogue in a thread of its own and turns what it posts back into signals.
 * One timer watches over it: first for the bind, then afresh for each page requested, and it rests
 * while a receiver works on a portion. After each portion the dialogue stays blocked until goOn is
 * called.
 */
#include "ldap/LdapClient.h"

#include "ldap/impl/LdapDialogue.h"

LdapClient::LdapClient(const LdapClientConfig& config, const std::optional<LdapSearchConfig>& search)
{
    m_silenceTimer.setSingleShot(true);
    connect(&m_silenceTimer, &QTimer::timeout, this, [this] {
        m_thread.reset();
        finish({m_statusAfterSilence, "no answer in time"});
    });

    // Not as an optional, in whose destructor GCC 12 sees uninitialised reads when it optimises.
    const auto visit = [this, config, searches = search.has_value(),
                        search = search.value_or(LdapSearchConfig())](ConnectionThread::Link& link) {
        const auto onPageRequested = [&] {
            link.post(
                [this, ms = config.m_pageTimeoutMs] { expectProgressWithin(ms, LdapResult::SearchFailed); });
        };
        const auto handOver = [&](const QList<LdapSearchResultEntry>& entries) {
            auto portion = std::make_shared<std::promise<void>>();
            const std::future<void> end = portion->get_future();
            // The promise is moved, so that this thread keeps no share of it: its destruction, not
            // a value, is what ends the wait below.
            link.post([this, entries, portion = std::move(portion)] {
                m_silenceTimer.stop();
                m_portion = portion;
                emit portionFound(entries);
            });
            end.wait();
        };
        LdapDialogue dialogue;
        LdapResult result = dialogue.connectAndBind(config, link);
        if (result.m_status == LdapResult::Success && searches)
            result = dialogue.search(search, {onPageRequested, handOver});
        link.post([this, result = std::move(result)] { finish(result); });
    };
    const bool hasStarted = m_thread.emplace().start(visit);
    // If the thread has not started, a time of 0 reports it from the event loop, when the caller
    // has had the chance to connect.
    expectProgressWithin(hasStarted ? config.m_bindTimeoutMs : 0, LdapResult::Unavailable);
}

void LdapClient::goOn()
{
    // Without an argument the timer takes its last interval again, that of the page.
    m_silenceTimer.start();
    m_portion.reset();
}

void LdapClient::expectProgressWithin(int timeoutMs, LdapResult::Status statusOtherwise)
{
    m_statusAfterSilence = statusOtherwise;
    m_silenceTimer.start(timeoutMs);
}

void LdapClient::finish(const LdapResult& result)
{
    m_silenceTimer.stop();
    emit finished(result);
}
