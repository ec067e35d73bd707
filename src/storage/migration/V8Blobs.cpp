#include "storage/migration/V8Blobs.h"

#include "serialization/ArgList.h"
#include "serialization/ByteArrayCodec.h"

#include <QDebug>

namespace {

// The keys of schema 8. They do not follow the model, whose own may change.
enum ProfileKey : qint16 {
    Title = 1,
    FirstName,
    MiddleName,
    LastName,
    Nickname,
    DateOfBirth,
    JobTitle,
    JobDepartment,
    JobDescription,
    PhoneNumbers,
    EmailAddresses,
    SocialProfileUrls,
    PostalAddresses,
};

enum MetadataKey : qint8 { Type = 1, MeetingTime, StatusOfIssue, TypeOfIssue, Assignee, Properties };

enum PropertyKey : qint16 { LastEdited = 1, ReadTimestamps, Obsolete };

constexpr qint64 NoDateOfBirth = -1;

// False when the item is not of the key's type, and the function is not called then.
template<class T, class Function>
bool take(const ArgList& args, qint64 index, const Function& use)
{
    T value{};
    if (!args.get(index, &value))
        return false;
    use(value);
    return true;
}

bool readProfileValue(ProfileKey key, const ArgList& field, UserProperties* profile)
{
    // clang-format off
    switch (key) {
    case Title:             return field.get(1, &profile->m_title);
    case FirstName:         return field.get(1, &profile->m_firstName);
    case MiddleName:        return field.get(1, &profile->m_middleName);
    case LastName:          return field.get(1, &profile->m_lastName);
    case Nickname:          return field.get(1, &profile->m_nickname);
    case JobTitle:          return field.get(1, &profile->m_jobTitle);
    case JobDepartment:     return field.get(1, &profile->m_jobDepartment);
    case JobDescription:    return field.get(1, &profile->m_jobDescription);
    case PhoneNumbers:      return field.get(1, &profile->m_phoneNumbers);
    case EmailAddresses:    return field.get(1, &profile->m_emailAddresses);
    case SocialProfileUrls: return field.get(1, &profile->m_socialProfileUrls);
    case PostalAddresses:   return field.get(1, &profile->m_postalAddresses);
    case DateOfBirth:
        return take<qint64>(field, 1, [&](qint64 day) {
            profile->m_dateOfBirth = day == NoDateOfBirth ? QDate() : QDate::fromJulianDay(day);
        });
    }
    // clang-format on
    return false;
}

void applyProperty(PropertyKey key, const QByteArray& value, TextMessageProperties* properties)
{
    if (key == LastEdited) {
        if (!ByteArrayReader(&value).readInt64(&properties->m_lastEditedUtcMillis))
            qWarning() << "Failed to read last edited timestamp";
    } else if (key == ReadTimestamps) {
        const auto timestamps = TextMessageReadTimestamps::fromByteArray(value);
        if (!timestamps.isEmpty())
            properties->m_textMessageReadTimestamps = timestamps;
    }
}

// Pairs of a PropertyKey and bytes.
void processSerializedTextMessageMetadataProperties(const QByteArray& bytes,
                                                    TextMessageProperties* properties)
{
    ArgList pairs;
    if (!ArgList::fromByteArray(bytes, &pairs)) {
        qWarning() << "Incorrect metadata properties data";
        return;
    }
    for (qint64 i = 0; i < pairs.size(); i += 2) {
        qint16 key = 0;
        QByteArray value;
        if (!pairs.get(i, &key) || key < LastEdited || key > Obsolete)
            qWarning() << "Incorrect property key type at" << i;
        else if (!pairs.get(i + 1, &value))
            qWarning() << "Incorrect property data type at" << i;
        else
            applyProperty(PropertyKey(key), value, properties);
    }
}

bool readMetadataValue(MetadataKey key, const ArgList& pairs, qint64 at, TextMessageType* type,
                       TextMessageProperties* properties)
{
    switch (key) {
    case Type:
        return take<qint16>(pairs, at, [&](int number) { *type = TextMessageType::fromInt(number); });
    case MeetingTime:
        return take<QByteArray>(pairs, at, [&](const QByteArray& bytes) {
            if (const auto time = DateTimeDuration::fromByteArray(bytes); !time.isNull())
                properties->m_dateTimeDuration = time;
        });
    case StatusOfIssue:
        return take<qint8>(pairs, at,
                           [&](int number) { properties->m_issueStatus = IssueStatus::fromInt(number); });
    case TypeOfIssue:
        return take<qint8>(pairs, at,
                           [&](int number) { properties->m_issueType = IssueType::fromInt(number); });
    case Assignee:
        return take<qint64>(pairs, at, [&](qint64 userId) { properties->m_issueAssignees = {userId}; });
    case Properties:
        return take<QByteArray>(pairs, at, [&](const QByteArray& bytes) {
            processSerializedTextMessageMetadataProperties(bytes, properties);
        });
    }
    return false;
}

} // namespace

// A list of bytes, each of them a list of a ProfileKey and its value.
UserProperties V8Blobs::userPropsFromSerializedProfileFields(const QByteArray& profileFields)
{
    UserProperties profile;
    ArgList fields;
    if (!ArgList::fromByteArray(profileFields, &fields)) {
        qWarning() << "Invalid serialized profile fields data";
        return profile;
    }
    for (qint64 i = 0; i < fields.size(); ++i) {
        QByteArray bytes;
        ArgList field;
        qint16 key = 0;
        if (!fields.get(i, &bytes))
            qWarning() << "Serialized profile field at" << i << "has incorrect type";
        else if (!ArgList::fromByteArray(bytes, &field))
            qWarning() << "Failed to deserialize profile field at" << i;
        else if (!field.get(0, &key) || key < Title || key > PostalAddresses)
            qWarning() << "Invalid type of profile field at" << i;
        else if (!readProfileValue(ProfileKey(key), field, &profile))
            qWarning() << "Invalid value of profile field at" << i;
    }
    profile.setEmailAddress(profile.emailAddress()); // a user now has exactly one
    return profile;
}

// Pairs of a MetadataKey and its value.
void V8Blobs::processSerializedTextMessageMetadata(const QByteArray& metadata, TextMessageType* type,
                                                   TextMessageProperties* properties)
{
    ArgList pairs;
    if (!ArgList::fromByteArray(metadata, &pairs)) {
        qWarning() << "Incorrect serialized message metadata data";
        return;
    }
    for (qint64 i = 0; i < pairs.size(); i += 2) {
        qint8 key = 0;
        if (!pairs.get(i, &key) || key < Type || key > Properties)
            qWarning() << "Incorrect metadata type at" << i;
        else if (!readMetadataValue(MetadataKey(key), pairs, i + 1, type, properties))
            qWarning() << "Incorrect metadata value type at" << i + 1;
    }
}
