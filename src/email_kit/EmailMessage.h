// A mail of one part, and the bytes in which it travels.
#pragma once

#include <QList>
#include <QString>

struct EmailAddress
{
    QString m_address;
    QString m_displayName; // may be empty
};

struct EmailMessage
{
    enum ContentType { PlainText, Html };

    EmailAddress m_sender;
    QList<EmailAddress> m_recipients;
    QString m_subject;
    QString m_body;
    ContentType m_contentType = PlainText;

    // False if an address, a name or the subject holds CR, LF or NUL, by which it could add commands to the
    // dialogue or headers to the mail.
    bool isSafeToSend() const;

    // Headers and body, with the present time and a new message id.
    QByteArray toMime() const;
};
