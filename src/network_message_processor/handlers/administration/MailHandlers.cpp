// The two mails that the server sends: the code by which a newcomer proves that an address is his, and the
// administrator's test of the settings.
#include "client_server_protocol/messages/SelfRegistration.h"
#include "client_server_protocol/messages/ServerOptions.h"
#include "common/validators/EmailAddressInputValidator.h"
#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/UserEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"
#include "network_message_processor/routines/EmailAddressVerificationDataPool.h"
#include "network_message_processor/routines/MailDelivery.h"
#include "server/TarnelServer.h"

namespace handlers {
namespace {

using CodeError = SendEmailAddressVerificationCodeError;
using CodeRequest = SendEmailAddressVerificationCodeRequest;
using CodeResponse = SendEmailAddressVerificationCodeResponse;

// Twice what an address can have.
constexpr qsizetype MaxRecipientLength = 512;

// What a stranger sends goes into the dialogue with the mail server, and into a header.
bool isFitForRecipient(const QString& text)
{
    // A line break would end a command or a header line, and angle brackets enclose the address in
    // the dialogue. The comparison with the blank covers all control characters below it, and the
    // blank itself, so a user name of two words is refused as well.
    const auto hasMeaningThere = [](QChar unit) {
        return unit <= u' ' || QStringView(u"\x7f<>").contains(unit);
    };
    // The length is tested first, which spares walking through an overlong text. It counts UTF-16
    // units, not bytes.
    return text.size() <= MaxRecipientLength && std::ranges::none_of(text, hasMeaningThere);
}

// Finds the first reason that stands against sending a code. The order decides which one the
// client is told: with self-registration switched off it hears only that, and nothing about
// whether the name or address is taken.
CodeError checkPossibility(const CodeRequest& request, const Engine* engine)
{
    const auto options = engine->serverPropertyEngine()->userSelfRegistrationOptions();
    if (!options.m_isUserSelfRegistrationEnabled)
        return CodeError::UserSelfRegistrationDisabled;
    if (!options.m_isEmailVerificationRequired)
        return CodeError::EmailAddressVerificationDisabled;
    if (!engine->userEngine()->findUserByUserName(request.userName()).isNull())
        return CodeError::UsernameIsAlreadyInUse;
    // An overlong address is not looked up. One of 600 units passes here as not in use, and
    // sendVerificationCode then refuses it through isFitForRecipient.
    if (request.emailAddress().size() <= MaxRecipientLength
        && !engine->userEngine()->findUserByEmailAddress(request.emailAddress()).isNull())
        return CodeError::EmailAddressIsAlreadyInUse;
    if (engine->serverPropertyEngine()->smtpServerOptions().isNull())
        return CodeError::InvalidSmtpServerOptions;
    return CodeError::NoError;
}

EmailMessage verificationMail(const CodeRequest& request, const QString& code,
                              const SmtpServerOptions& options)
{
    const QString senderName =
        options.m_senderDisplayName.isEmpty() ? "Tarnel Server" : options.m_senderDisplayName;
    // The user name becomes the display name of the recipient, which is why it has to pass
    // isFitForRecipient just like the address.
    return {.m_sender = {options.m_senderEmail, senderName},
            .m_recipients = {{request.emailAddress(), request.userName()}},
            .m_subject = "Email Address Verification Code",
            .m_body = "Your verification code is: " + code};
}

// Turns the result of the mail client into the answer. Failures share one CodeError, and the
// number in the text tells them apart. The refusal of an unfit recipient takes this form too.
CodeResponse codeResponseOf(qint32 requestId, SmtpClientError error)
{
    if (error == SmtpClientError::NoError)
        return CodeResponse(requestId, CodeError::NoError, QString());
    return CodeResponse(requestId, CodeError::EmailSendingError,
                        "SmtpClient::ErrorCode: " + QString::number(error.value()));
}

// Runs from the cheap refusals to the mail itself. Each step before the delivery can answer and
// return, and only after the last of them is a code stored. From then on the answer waits for the
// delivery to finish.
void sendVerificationCode(const CodeRequest& request, const RequestContext& context,
                          Reply<CodeResponse> reply)
{
    TarnelServer* server = context.server();
    const qint32 requestId = request.requestId();
    const CodeResponse timedOut(requestId, CodeError::TimedOut, QString());

    if (const CodeError error = checkPossibility(request, context.engine()); error != CodeError::NoError)
        return reply.send(CodeResponse(requestId, error, QString()));
    if (!isFitForRecipient(request.userName()) || !isFitForRecipient(request.emailAddress()))
        return reply.send(codeResponseOf(requestId, SmtpClientError::InconsistentStateError));
    // The place is asked for after the other checks, so a request that is refused anyway takes
    // none. Without a place the client gets the same answer as when the delivery times out, and no
    // code is made.
    std::unique_ptr<Place> place = context.verificationMails()->ask(context.findClient());
    if (!place)
        return reply.send(timedOut);

    // The code holds whatever becomes of the mail, which may arrive although we have given up on it.
    const QString code = context.verificationCodes()->insert(request.userName(), request.emailAddress());
    const SmtpServerOptions options = context.engine()->serverPropertyEngine()->smtpServerOptions();
    // The place goes over to the delivery, which owns it from here on. The server as parent keeps
    // the delivery from outliving it.
    auto* delivery = new MailDelivery(verificationMail(request, code, options), std::move(place),
                                      context.engine(), server->config(), /*parent=*/server);
    // The handler has returned by the time this runs, so everything needed is captured by value
    // and the reply is moved in. The lambda is mutable because the reply has to be changeable when
    // it sends.
    QObject::connect(
        delivery, &MailDelivery::finished,
        [=, reply = std::move(reply)](MailDelivery::Outcome outcome, SmtpClientError error) mutable {
            reply.send(outcome == MailDelivery::Outcome::TimedOut ? timedOut
                                                                  : codeResponseOf(requestId, error));
        });
}

CheckEmailAddressVerificationCodeResponse
checkVerificationCode(const CheckEmailAddressVerificationCodeRequest& request, const RequestContext& context)
{
    // The code is looked for under name and address together, the same pair under which
    // sendVerificationCode stored it. A client that alters either one in between has to ask for a
    // new code.
    return CheckEmailAddressVerificationCodeResponse(
        request.requestId(), context.verificationCodes()->isValid(request.userName(), request.emailAddress(),
                                                                  request.verificationCode()));
}

EmailMessage testMail(const QString& recipient, const SmtpServerOptions& options)
{
    return {.m_sender = {options.m_senderEmail, options.m_senderDisplayName},
            .m_recipients = {{recipient, recipient}},
            .m_subject = "Test Email from Tarnel server",
            .m_body =
                "If you receive this message, it means that SMTP for Tarnel server settings are correct."};
}

void sendTestEmail(const SendTestEmailRequest& request, const RequestContext& context,
                   Reply<SendTestEmailResponse> reply)
{
    const qint32 requestId = request.requestId();
    const SmtpServerOptions options = context.engine()->serverPropertyEngine()->smtpServerOptions();
    // Both refusals come before a delivery is made, and each has its own text, so the
    // administrator sees whether the settings or the recipient are at fault.
    if (!options.isValidForEmailing())
        return reply.send(SendTestEmailResponse(requestId, QString("Invalid SMTP options")));
    if (!EmailAddressInputValidator().validate(request.recipientEmailAddress()).m_isValid)
        return reply.send(SendTestEmailResponse(requestId, QString("Invalid SMTP Recipient Email address")));

    // No place is asked for here: the test does not take a turn among the verification mails.
    auto* delivery =
        new MailDelivery(testMail(request.recipientEmailAddress(), options), /*place=*/nullptr,
                         context.engine(), context.server()->config(), /*parent=*/context.server());
    QObject::connect(
        delivery, &MailDelivery::finished,
        [=, reply = std::move(reply)](MailDelivery::Outcome outcome, SmtpClientError error) mutable {
            // If sending never began, the error says nothing of use and a fixed text replaces it.
            // In the other cases, a timeout among them, the administrator reads the description of
            // the error.
            const bool hasBegun = outcome != MailDelivery::Outcome::NotBegun;
            reply.send(
                SendTestEmailResponse(requestId, hasBegun ? error.description() : "SmtpClient::send failed"));
        });
}

} // namespace

// The first two have to be reachable without a login, since a newcomer has no account yet. The
// test mail goes to an address of the caller's choice and stays with administrators.
HandlerRows mailRows()
{
    return {
        beforeLogin(sendVerificationCode),
        beforeLogin(checkVerificationCode),
        on(gate::adminOnly, sendTestEmail),
    };
}

} // namespace handlers
