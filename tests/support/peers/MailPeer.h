// A real mail server on this machine, aiosmtpd, which decodes what it gets with a parser of its own.
//
// Some mailboxes, in any domain, make trouble: "unknown" is refused at once and "full" after the text. For
// "hangs-up" and "falls-silent" it takes the mail, and does that in place of an answer.
#pragma once

#include "model/settings/SmtpServerOptions.h"
#include "support/Program.h"
#include "support/peers/PeerCertificate.h"

#include <QMap>

struct ReceivedMail
{
    QString m_sender;
    QStringList m_recipients;
    QMap<QString, QString> m_headers;
    QString m_body;
    bool m_isEncrypted = false;
};

class MailPeer
{
public:
    enum Security { StartTls, Smtps, Unencrypted };
    enum Login { AuthPlain, AuthLogin, NoAuth };

    explicit MailPeer(Security security = StartTls, Login login = AuthPlain,
                      const QString& certifiedAddress = "127.0.0.1");

    // With which it takes mail. The password is "mail-secret".
    SmtpServerOptions options() const;
    QString caBundlePath() const { return m_certificate.certificatePath(); }

    // All so far. A mail that it has answered is among them.
    QList<ReceivedMail> mails();

private:
    const Security m_security;
    const PeerCertificate m_certificate;
    Program m_program;
    quint16 m_port = 0;
};
