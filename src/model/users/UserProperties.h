// The profile of a user, with his personal permissions and the flags of his account.
#pragma once

#include "model/permissions/GlobalPermissions.h"

#include <QDate>

struct UserProperties : KeyedRecord<UserProperties>
{
    QString m_title;
    QString m_firstName;
    QString m_middleName;
    QString m_lastName;
    QString m_nickname;
    QDate m_dateOfBirth;
    QString m_jobTitle;
    QString m_jobDepartment;
    QString m_jobDescription;
    QStringList m_phoneNumbers;
    QStringList m_emailAddresses;
    QStringList m_socialProfileUrls;
    QStringList m_postalAddresses;
    GlobalPermissions m_personalGlobalPermissions;
    bool m_isUserForcedToChangeItsPassword = false;
    bool m_isUserFromDirectoryServer = false;

    FIELDS(m_title, m_firstName, m_middleName, m_lastName, m_nickname, m_dateOfBirth, m_jobTitle,
           m_jobDepartment, m_jobDescription, m_phoneNumbers, m_emailAddresses, m_socialProfileUrls,
           m_postalAddresses, m_personalGlobalPermissions, m_isUserForcedToChangeItsPassword,
           m_isUserFromDirectoryServer)

    // The first address; setting one makes it the only one, even if it is empty.
    QString emailAddress() const { return m_emailAddresses.value(0); }
    void setEmailAddress(const QString& address) { m_emailAddresses = {address}; }

    // What is left for those who may not see personal details: the permissions and the flags.
    UserProperties withoutPersonalDetails() const;

    // Without needless white space. A list also loses its empty and its repeated entries.
    static QString simplified(const QString& text);
    static QStringList simplified(const QStringList& texts);

    QByteArray toByteArray() const;
    static UserProperties fromByteArray(const QByteArray& bytes);
};
