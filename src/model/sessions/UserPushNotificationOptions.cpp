#include "model/sessions/UserPushNotificationOptions.h"

#include "serialization/WireItem.h"

QByteArray UserPushNotificationOptions::toByteArray() const
{
    ArgList args;
    writeFields(args, *this);
    return args.data();
}

UserPushNotificationOptions UserPushNotificationOptions::fromByteArray(const QByteArray& bytes)
{
    if (bytes.isEmpty())
        return {};
    ArgReader reader(bytes);
    UserPushNotificationOptions options;
    readFields(reader, options);
    if (reader.hasError()) {
        qCritical() << reader.errorText();
        return {};
    }
    return options;
}

// Not in the member's initialiser, where the optimiser of g++ 12 takes the list for uninitialised.
FlatSet<qint8> UserPushNotificationOptions::defaultStatuses()
{
    return {PresenceStatus::Available, PresenceStatus::Away, PresenceStatus::BusyWorking,
            PresenceStatus::Sleeping, PresenceStatus::BusyMeeting};
}
