/*
 * Carries out one SMTP delivery with a libcurl easy handle and translates its result into an
 * outcome. deliver refuses unfit input first, then sets the options for the connection and for the
 * mail, and blocks in curl_easy_perform. Meanwhile libcurl calls back: watchSocket hands each new
 * socket to the link, and takeBytes feeds it the mail from m_unsentBytes. outcomeOf decides last
 * whether another attempt may follow.
 */
#include "email_kit/impl/SmtpDialogue.h"

#include <QUrl>

#include <cstring>

namespace {

constexpr long ConnectTimeoutSeconds = 10;
constexpr long SendTheMailReply = 354;
constexpr long FirstFailureReply = 400;
constexpr long AuthenticationRequiredReply = 530;

CURL* createHandle()
{
    // The static makes the global set-up run once, even if several threads come here together.
    // After a failure each handle is null, which deliver reports.
    static const bool isInitialised = curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    return isInitialised ? curl_easy_init() : nullptr;
}

// Empty if the host is none.
QByteArray urlOf(const SmtpClientConfig& config)
{
    QUrl url;
    url.setScheme(config.m_protocol == SmtpClientConfig::Smtps ? "smtps" : "smtp");
    url.setPort(config.m_serverPort);
    url.setHost(config.m_serverHost);
    return url.host().isEmpty() ? QByteArray() : url.toEncoded();
}

int watchSocket(void* link, curl_socket_t socket, curlsocktype)
{
    // An error makes libcurl give up this connection, so a socket that the link does not accept is
    // not used.
    return static_cast<ConnectionThread::Link*>(link)->watchSocket(socket) ? CURL_SOCKOPT_OK
                                                                           : CURL_SOCKOPT_ERROR;
}

size_t takeBytes(char* buffer, size_t size, size_t count, void* source)
{
    auto* bytes = static_cast<QByteArray*>(source);
    const qsizetype taken = std::min(qsizetype(size * count), bytes->size());
    std::memcpy(buffer, bytes->constData(), size_t(taken));
    // What has been handed over is removed, so the next call goes on from there. Once nothing is
    // left the result is 0, which tells libcurl that the mail is complete.
    bytes->remove(0, taken);
    return size_t(taken);
}

} // namespace

SmtpDialogue::SmtpDialogue(const SmtpClientConfig& config, ConnectionThread::Link* link)
    : m_config(config),
      m_link(link),
      m_curl(createHandle())
{
}

SmtpDialogue::~SmtpDialogue()
{
    // The handle goes first, as it still points to the list of recipients, which libcurl does not
    // copy.
    curl_easy_cleanup(m_curl);
    curl_slist_free_all(m_recipients);
}

SmtpDialogue::Outcome SmtpDialogue::deliver(const EmailMessage& message)
{
    // libcurl would pass a line break on.
    if (!message.isSafeToSend())
        return {SmtpClientError::InconsistentStateError, "a line break in an address, a name or the subject"};
    // Without a recipient it would ask the server for HELP, and call that a success.
    if (message.m_recipients.isEmpty())
        return {SmtpClientError::InconsistentStateError, "no recipient"};
    const QByteArray url = urlOf(m_config);
    if (url.isEmpty())
        return {SmtpClientError::ConnectionError, "not a host name"};
    if (!m_curl || !setUpConnection(url) || !setUpMail(message))
        return {SmtpClientError::InconsistentStateError, "libcurl cannot be set up"};

    return outcomeOf(curl_easy_perform(m_curl));
}

bool SmtpDialogue::setUpConnection(const QByteArray& url)
{
    // TRY goes on in plain text if the server offers no STARTTLS, whereas ALL fails then.
    const long useTls = m_config.m_isUnencryptedConnectionAllowed ? CURLUSESSL_TRY : CURLUSESSL_ALL;
    // libcurl copies the strings given as options, so the temporaries may die after each call.
    // NOSIGNAL matters because this runs beside other threads.
    const bool isReady = set(CURLOPT_URL, url.constData()) && set(CURLOPT_USE_SSL, useTls)
                         && set(CURLOPT_CAINFO, qUtf8Printable(m_config.m_caBundlePath))
                         && set(CURLOPT_PROXY, "") && set(CURLOPT_NOSIGNAL, 1L)
                         && set(CURLOPT_CONNECTTIMEOUT, ConnectTimeoutSeconds)
                         && set(CURLOPT_SOCKOPTFUNCTION, watchSocket) && set(CURLOPT_SOCKOPTDATA, m_link);
    if (!isReady || m_config.m_userName.isEmpty())
        return isReady;

    return set(CURLOPT_LOGIN_OPTIONS, "AUTH=PLAIN;AUTH=LOGIN")
           && set(CURLOPT_USERNAME, qUtf8Printable(m_config.m_userName))
           && set(CURLOPT_PASSWORD, m_config.m_password.toUtf8().constData());
}

bool SmtpDialogue::setUpMail(const EmailMessage& message)
{
    for (const EmailAddress& recipient : message.m_recipients) {
        // On failure the result is null and the old list stays valid. It is kept in m_recipients,
        // so that the destructor still frees it.
        curl_slist* longer = curl_slist_append(m_recipients, qUtf8Printable(recipient.m_address));
        if (!longer)
            return false;
        m_recipients = longer;
    }
    // A member and not a local, since libcurl reads it through a pointer only later, during
    // curl_easy_perform.
    m_unsentBytes = message.toMime();
    return set(CURLOPT_MAIL_FROM, qUtf8Printable(message.m_sender.m_address))
           && set(CURLOPT_MAIL_RCPT, m_recipients) && set(CURLOPT_UPLOAD, 1L)
           && set(CURLOPT_READFUNCTION, takeBytes) && set(CURLOPT_READDATA, &m_unsentBytes);
}

SmtpDialogue::Outcome SmtpDialogue::outcomeOf(CURLcode code) const
{
    if (code == CURLE_OK)
        return {};

    long reply = 0;
    // The last reply of the server, or 0 if none came.
    curl_easy_getinfo(m_curl, CURLINFO_RESPONSE_CODE, &reply);
    QString reason = curl_easy_strerror(code);
    if (reply != 0)
        reason += QString(" (last reply: %1)").arg(reply);

    const bool isUnreachable = code == CURLE_COULDNT_RESOLVE_HOST || code == CURLE_COULDNT_CONNECT
                               || code == CURLE_OPERATION_TIMEDOUT;
    // After 354 the server has asked for the text and may have received it, so a timeout then is
    // final: a second attempt could deliver the mail twice. A timeout after 250, or before any
    // reply, is tried again.
    if (isUnreachable && reply != SendTheMailReply)
        return {.m_error = SmtpClientError::ConnectionError, .m_reason = reason, .m_isFinal = false};
    if (code == CURLE_USE_SSL_FAILED || code == CURLE_SSL_CONNECT_ERROR
        || code == CURLE_PEER_FAILED_VERIFICATION)
        return {SmtpClientError::ConnectionError, reason};
    // 530 comes from a server that wants a log-in first, so it must be tested before the general
    // failures from 400 on. A 550 falls through to those.
    if (code == CURLE_LOGIN_DENIED || reply == AuthenticationRequiredReply)
        return {SmtpClientError::AuthError, reason};
    if (reply >= FirstFailureReply)
        return {SmtpClientError::SmtpServerError, reason};
    return {SmtpClientError::ConnectionError, reason};
}
