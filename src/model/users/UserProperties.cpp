#include "model/users/UserProperties.h"

// A date is kept as its Julian day.
template<>
struct WireItem<QDate>
{
    static constexpr qint32 NoDate = -1;

    static void write(ArgList& args, QDate date)
    {
        args.appendInt32(date.isValid() ? qint32(date.toJulianDay()) : NoDate);
    }
    static QDate read(ArgReader& reader)
    {
        const qint32 day = reader.nextInt32();
        return day == NoDate ? QDate() : QDate::fromJulianDay(day);
    }
};

UserProperties UserProperties::withoutPersonalDetails() const
{
    // What is kept is named, so that a field added later is hidden until somebody decides otherwise.
    UserProperties rest;
    rest.setEmailAddress(QString());
    rest.m_personalGlobalPermissions = m_personalGlobalPermissions;
    rest.m_isUserForcedToChangeItsPassword = m_isUserForcedToChangeItsPassword;
    rest.m_isUserFromDirectoryServer = m_isUserFromDirectoryServer;
    return rest;
}

QString UserProperties::simplified(const QString& text)
{
    const QString result = text.simplified();
    return result.isEmpty() ? QString() : result;
}

QStringList UserProperties::simplified(const QStringList& texts)
{
    QStringList result;
    for (const QString& text : texts)
        result.append(text.simplified());
    result.removeAll(QString());
    result.removeDuplicates();
    return result;
}

QByteArray UserProperties::toByteArray() const
{
    // Here, since only this file knows how a date is written.
    return KeyedRecord::toByteArray();
}

UserProperties UserProperties::fromByteArray(const QByteArray& bytes)
{
    // A map without a date of birth means day 0, not the null date: clients read it so as well.
    UserProperties properties;
    properties.m_dateOfBirth = QDate::fromJulianDay(0);
    return readKeys(bytes, properties) ? properties : UserProperties();
}
