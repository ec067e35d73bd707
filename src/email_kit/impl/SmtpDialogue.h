// One attempt to deliver a mail, by libcurl. Everything here blocks, the destructor too: it says QUIT and
// waits for the answer.
#pragma once

#include "email_kit/SmtpClient.h"

#include <curl/curl.h>

class SmtpDialogue
{
public:
    struct Outcome
    {
        SmtpClientError m_error;
        QString m_reason;
        bool m_isFinal = true; // false if nothing of the mail has been sent, so that it cannot arrive twice
    };

    SmtpDialogue(const SmtpClientConfig& config, ConnectionThread::Link* link);
    ~SmtpDialogue();

    // Once.
    Outcome deliver(const EmailMessage& message);

private:
    Q_DISABLE_COPY_MOVE(SmtpDialogue)

    [[nodiscard]] bool setUpConnection(const QByteArray& url);
    [[nodiscard]] bool setUpMail(const EmailMessage& message);
    Outcome outcomeOf(CURLcode code) const;

    template<class Value>
    [[nodiscard]] bool set(CURLoption option, Value value)
    {
        return curl_easy_setopt(m_curl, option, value) == CURLE_OK;
    }

    const SmtpClientConfig m_config;
    ConnectionThread::Link* const m_link;
    CURL* const m_curl;
    curl_slist* m_recipients = nullptr;
    QByteArray m_unsentBytes;
};
