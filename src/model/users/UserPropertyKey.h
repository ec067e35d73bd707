// Names a part of a user's profile: a field of UserProperties, by its key there, or the picture.
#pragma once

#include "common/EnumValue.h"

// Gives each part of a profile a number and a text. The numbers follow the order of FIELDS in
// UserProperties, counted from 1, and the picture comes after them with a number of its own.
class UserPropertyKey : public EnumValue<UserPropertyKey, qint16>
{
public:
    // The numbers are implicit: Nickname is 5, as the fifth field, and IsUserFromDirectoryServer
    // is 16. A value inserted in the middle would shift all later ones away from their fields.
    enum Value : qint16 {
        Undefined,
        Title,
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
        PersonalGlobalPermissions,
        IsUserForcedToChangeItsPassword,
        IsUserFromDirectoryServer,
        // 17 has no counterpart among the fields of UserProperties, since the picture is a record
        // of its own.
        UserAvatar,
    };
    // One row for each enumerator, in the same order; a new enumerator needs its row as well.
    static constexpr EnumRow rows[] = {
        {Undefined, "Undefined"},
        {Title, "Title"},
        {FirstName, "FirstName"},
        {MiddleName, "MiddleName"},
        {LastName, "LastName"},
        {Nickname, "Nickname"},
        {DateOfBirth, "DateOfBirth"},
        {JobTitle, "JobTitle"},
        {JobDepartment, "JobDepartment"},
        {JobDescription, "JobDescription"},
        {PhoneNumbers, "PhoneNumbers"},
        {EmailAddresses, "EmailAddresses"},
        {SocialProfileUrls, "SocialProfileUrls"},
        {PostalAddresses, "PostalAddresses"},
        {PersonalGlobalPermissions, "PersonalGlobalPermissions"},
        {IsUserForcedToChangeItsPassword, "IsUserForcedToChangeItsPassword"},
        {IsUserFromDirectoryServer, "IsUserFromDirectoryServer"},
        {UserAvatar, "UserAvatar"},
    };
    static constexpr const char* unknownNumberText = "Unexpected intValue:";

    constexpr UserPropertyKey(Value value = Undefined) : EnumValue(value) {}
};
