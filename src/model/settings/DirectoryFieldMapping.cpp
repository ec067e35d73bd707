#include "model/settings/DirectoryFieldMapping.h"

#include "serialization/MapItems.h"

namespace {

struct MappableProperty
{
    UserPropertyKey::Value key;
    const char* usualAttribute;
};

// clang-format off
constexpr MappableProperty mappableProperties[] = {
    {UserPropertyKey::FirstName,         "givenName"},
    {UserPropertyKey::MiddleName,        "initials"},
    {UserPropertyKey::LastName,          "sn"},
    {UserPropertyKey::Title,             ""},
    {UserPropertyKey::UserAvatar,        "thumbnailPhoto"},
    {UserPropertyKey::Nickname,          "displayName"},
    {UserPropertyKey::DateOfBirth,       ""},
    {UserPropertyKey::JobTitle,          "title"},
    {UserPropertyKey::JobDepartment,     "department"},
    {UserPropertyKey::JobDescription,    ""},
    {UserPropertyKey::PhoneNumbers,      "telephoneNumber"},
    {UserPropertyKey::EmailAddresses,    "mail"},
    {UserPropertyKey::SocialProfileUrls, ""},
    {UserPropertyKey::PostalAddresses,   "streetAddress"},
};
// clang-format on

} // namespace

DirectoryFieldMapping::DirectoryFieldMapping()
{
    for (const MappableProperty& property : mappableProperties)
        insert(property.key, QString());
}

DirectoryFieldMapping DirectoryFieldMapping::defaultValue()
{
    DirectoryFieldMapping mapping;
    for (const MappableProperty& property : mappableProperties)
        mapping.insert(property.key, property.usualAttribute);
    return mapping;
}

const QList<UserPropertyKey>& DirectoryFieldMapping::userPropertyKeys()
{
    static const QList<UserPropertyKey> keys = [] {
        QList<UserPropertyKey> list;
        for (const MappableProperty& property : mappableProperties)
            list.append(property.key);
        return list;
    }();
    return keys;
}

QByteArray DirectoryFieldMapping::toByteArray() const
{
    ArgList args;
    writeEntries(args, m_attributeNames);
    return args.data();
}

DirectoryFieldMapping DirectoryFieldMapping::fromByteArray(const QByteArray& bytes)
{
    DirectoryFieldMapping mapping;
    ArgReader reader(bytes);
    readEntries(reader, mapping.m_attributeNames);
    if (reader.hasError()) {
        qCritical() << reader.errorText();
        return {};
    }
    return mapping;
}

QString DirectoryFieldMapping::toString() const
{
    return "QString DirectoryFieldMapping[" + logTextOfEntries(m_attributeNames, "=") + "]";
}
