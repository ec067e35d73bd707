#include "model/settings/DirectoryServerOptions.h"
#include "model/ByteForm.h"

namespace {

DirectoryFieldMapping mappingOf(UserPropertyKey key, const QString& name)
{
    DirectoryFieldMapping mapping;
    mapping.insert(key, name);
    return mapping;
}

// The 14 mappable keys, of which only the first name has an attribute, "cn".
const QByteArray mappingBytes =
    hex("040100 1a00000000  040200 1a02000000636e  040300 1a00000000  040400 1a00000000  040500 1a00000000"
        "040600 1a00000000  040700 1a00000000  040800 1a00000000  040900 1a00000000  040a00 1a00000000"
        "040b00 1a00000000  040c00 1a00000000  040d00 1a00000000  041100 1a00000000");

const QByteArray itemsBeforeTheMapping = hex("0101  1a0100000068 058501  0100  1a0100000064 1a0100000070"
                                             "1a0100000062 1a0100000061  0101  08e803000000000000");

DirectoryServerOptions optionsWith(const DirectoryFieldMapping& mapping)
{
    return DirectoryServerOptions::of(true, HostPort("h", 389), false, "d", "p", "b", "a", true, 1000,
                                      mapping);
}

} // namespace

TEST(DirectoryFieldMapping, startsFromTheUsualAttributes)
{
    EXPECT_EQ(
        DirectoryFieldMapping::defaultValue().toString(),
        "QString DirectoryFieldMapping[Title=, FirstName=givenName, MiddleName=initials, LastName=sn, "
        "Nickname=displayName, DateOfBirth=, JobTitle=title, JobDepartment=department, JobDescription=, "
        "PhoneNumbers=telephoneNumber, EmailAddresses=mail, SocialProfileUrls=, "
        "PostalAddresses=streetAddress, UserAvatar=thumbnailPhoto]");
    EXPECT_EQ(DirectoryFieldMapping::defaultValue().value(UserPropertyKey::JobTitle), "title");
    EXPECT_EQ(DirectoryFieldMapping::defaultValue().value(UserPropertyKey::Undefined), "");

    QList<int> numbers;
    for (const UserPropertyKey key : DirectoryFieldMapping::userPropertyKeys())
        numbers.append(key.value());
    EXPECT_THAT(numbers, testing::ElementsAre(2, 3, 4, 1, 17, 5, 6, 7, 8, 9, 10, 11, 12, 13));
}

TEST(DirectoryFieldMapping, isPairsOfKeyAndName)
{
    expectByteForm(mappingOf(UserPropertyKey::FirstName, "cn"), mappingBytes);
    expectRead(hex("040200 1a02000000636e"), mappingOf(UserPropertyKey::FirstName, "cn"));
    expectRead({}, DirectoryFieldMapping());
    expectRead(hex("046300 1a0100000078"), mappingOf(UserPropertyKey::Undefined, "x"),
               {"Unexpected intValue: 99"});
    expectRead(hex("040200 1a02000000636e 040300"), DirectoryFieldMapping(), {cannotRead("QString", 3)});
}

TEST(DirectoryServerOptions, areElevenItemsOrNothing)
{
    expectByteForm(optionsWith(mappingOf(UserPropertyKey::FirstName, "cn")),
                   itemsBeforeTheMapping + hex("1872000000") + mappingBytes);
    expectByteForm(DirectoryServerOptions(), {});
    expectRead(itemsBeforeTheMapping, DirectoryServerOptions(), {cannotRead("QByteArray", 10)});
}

TEST(DirectoryServerOptions, outliveADamagedMapping)
{
    expectRead(itemsBeforeTheMapping + hex("1802000000 0101"), optionsWith({}), {cannotRead("qint16", 0)});
}

TEST(DirectoryServerOptions, areOffByDefault)
{
    EXPECT_EQ(DirectoryServerOptions::defaultValue(),
              DirectoryServerOptions::of(false, HostPort("", 636), true, "", "", "", "", true, 3600000,
                                         DirectoryFieldMapping::defaultValue()));
}

TEST(DirectoryServerOptions, printTheLengthOfThePassword)
{
    EXPECT_EQ(optionsWith({}).toString(),
              "QString DirectoryServerOptions[m_isDirectoryServerEnabled=true, m_hostPort="
                  + HostPort("h", 389).toString()
                  + ", m_isSslEnabled=false, m_adminDn=d, m_adminPassword.size()=1, m_baseDnForUserAuth=b, "
                    "m_attrNameForUserAuth=a, m_isUserSyncEnabled=true, m_userSyncIntervalInMillis=1000, "
                    "m_fieldMapping="
                  + DirectoryFieldMapping().toString() + "]");
}
