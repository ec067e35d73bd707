/*
 * Checks a user with its status, property keys, properties and picture, mainly how each is shown
 * as text and sent as bytes. userWith supplies one fixed user whose properties alone vary, and
 * byteArrayItem wraps nested bytes the way the messages do. The expected bytes are put together by
 * hand or through an ArgMap, so that a changed key, order or type shows up. Reading is lenient in
 * some places and strict in others, and the tests pin down which.
 */
#include "model/users/User.h"
#include "model/users/UserPicture.h"
#include "model/users/UserPropertyKey.h"
#include "support/LogCapture.h"
#include "support/Test.h"

namespace {

User userWith(const UserProperties& properties)
{
    return User::of(7, "alee", "c0ffee", UserStatus::Suspended, true, properties, 1, 2);
}

QByteArray byteArrayItem(const QByteArray& bytes)
{
    ArgList args;
    args.appendByteArray(bytes);
    return args.data();
}

} // namespace

TEST(UserStatus, allowsOnlyTheseTransitions)
{
    using enum UserStatus::Value;
    // Rows are the old status and columns the new one, in the order Active, Suspended,
    // DeletionInProgress, because the numbers of the statuses serve as indexes. A status never
    // changes to itself, and a deletion in progress can only turn into a suspension.
    const bool isAllowed[3][3] = {{false, true, true}, {true, false, true}, {false, true, false}};
    for (const UserStatus from : {Active, Suspended, DeletionInProgress}) {
        for (const UserStatus to : {Active, Suspended, DeletionInProgress})
            EXPECT_EQ(from.isTransitionAllowed(to), isAllowed[from.value()][to.value()])
                << qPrintable(from.name() + to.name());
    }

    LogCapture log;
    EXPECT_FALSE(UserStatus(Active).isTransitionAllowed(UserStatus::Value(7)));
    EXPECT_EQ(log.take(), QStringList{"Unexpected newValue: 7"});
}

TEST(UserPropertyKey, hasTheNumbersOfTheKeys)
{
    LogCapture log;
    EXPECT_EQ(UserPropertyKey::fromInt(6).displayName(), "Date Of Birth");
    // The key 17 is the last one that is known here, and the next number falls back to Undefined
    // with a message.
    EXPECT_EQ(UserPropertyKey::fromInt(17), UserPropertyKey::UserAvatar);
    EXPECT_EQ(UserPropertyKey::fromInt(18), UserPropertyKey::Undefined);
    EXPECT_EQ(log.take(), QStringList{"Unexpected intValue: 18"});
}

TEST(User, hashesAPasswordAsUtf8)
{
    EXPECT_EQ(User::passwordHash(""), "da65b2d789c8e4755ffccaefdd482ef14ac16e40");
    // The ä takes two bytes in UTF-8 but one in Latin-1, so another encoding would give another
    // hash.
    EXPECT_EQ(User::passwordHash("pässword"), "23315f397d559db94cacaaf9e3432d9ed7151195");
}

TEST(User, isShownByNicknameThenNamesThenUserName)
{
    const struct
    {
        // Each name is trimmed before it is judged empty. In the last case only blanks are left,
        // so the user name is shown, and then it is not repeated in brackets.
        QString nickname, firstName, lastName, shown, shownWithUserName;
    } cases[] = {
        {" Bob ", "Ann", "Lee", "Bob", "Bob (alee)"},
        {"  ", "Ann ", " Lee", "Ann Lee", "Ann Lee (alee)"},
        {"", "Ann", "", "Ann", "Ann (alee)"},
        {"", "", " Lee", "Lee", "Lee (alee)"},
        {"", " ", "", "alee", "alee"},
    };
    for (const auto& [nickname, firstName, lastName, shown, shownWithUserName] : cases) {
        UserProperties properties;
        // Set in all cases to show that the title never gets into the displayed name.
        properties.m_title = "Dr";
        properties.m_nickname = nickname;
        properties.m_firstName = firstName;
        properties.m_lastName = lastName;
        EXPECT_EQ(userWith(properties).displayName(), shown);
        EXPECT_EQ(userWith(properties).displayNameWithUserName(), shownWithUserName);
    }
}

TEST(User, neverPrintsThePasswordHash)
{
    EXPECT_EQ(
        userWith({}).toString(),
        "QString User[m_userId=7, m_userName=alee, m_status.name()=Suspended, m_isAdmin=true, m_properties="
            + UserProperties().toString() + ", m_createdUtcMillis=1, m_lastModifiedUtcMillis=2]");
    EXPECT_EQ(User().toString(), "QString User[Null]");
}

TEST(User, isSentAsEightItems)
{
    // Only the status and the admin flag vary. They come as two items of a type byte and a value
    // byte, so 0201 0101 means status 1, Suspended, and an admin.
    const auto bytesWith = [](const char* statusAndAdminFlag) {
        return hex("08 0700000000000000  1a 04000000") + "alee" + hex("1a 06000000") + "c0ffee"
               + hex(statusAndAdminFlag) + byteArrayItem(UserProperties().toByteArray())
               + hex("08 0100000000000000  08 0200000000000000");
    };
    EXPECT_EQ(userWith({}).toByteArray(), bytesWith("0201 0101"));
    EXPECT_EQ(User().toByteArray(), QByteArray());

    LogCapture log;
    User user;
    // The unknown status 7 is read as Suspended with a message, and an extra item at the end is
    // ignored, so that neither makes the user unreadable.
    EXPECT_TRUE(User::fromByteArray(bytesWith("0207 0101") + hex("0101"), &user));
    EXPECT_EQ(user, userWith({}));
    EXPECT_EQ(log.take(), QStringList{"Unexpected intValue: 7"});

    // A bool of 2 is refused, unlike an unknown status, and the target keeps its earlier value.
    // Counted from 0, index 4 is the admin flag, after id, name, hash and status.
    EXPECT_FALSE(User::fromByteArray(bytesWith("0200 0201"), &user));
    EXPECT_EQ(user, userWith({}));
    EXPECT_EQ(log.take(), QStringList{R"("Cannot read bool by index 4")"});

    // No bytes at all stand for the null user, so this read succeeds and overwrites the target.
    EXPECT_TRUE(User::fromByteArray({}, &user));
    EXPECT_TRUE(user.isNull());
}

TEST(UserProperties, keepEachFieldUnderItsKey)
{
    // The texts all differ, so two fields that swapped their keys would be noticed.
    const UserProperties properties =
        UserProperties::of("Dr", "Ann", "M", "Lee", "al", QDate(2000, 1, 1), "Chief", "Sales", "Sells",
                           QStringList{"1", "2"}, QStringList{"a@b"}, QStringList{"url"},
                           QStringList{"Street"}, GlobalPermissions::allDenied(), true, false);
    ArgMap map;
    for (const auto& [key, text] : {std::pair(1, "Dr"),
                                    {2, "Ann"},
                                    {3, "M"},
                                    {4, "Lee"},
                                    {5, "al"},
                                    {7, "Chief"},
                                    {8, "Sales"},
                                    {9, "Sells"}})
        map.insertString(key, text);
    // The date of birth travels as its Julian day, which for 1 January 2000 is 2451545.
    map.insertInt32(6, 2451545);
    map.insertStringList(10, {"1", "2"});
    map.insertStringList(11, {"a@b"});
    map.insertStringList(12, {"url"});
    map.insertStringList(13, {"Street"});
    map.insertByteArray(14, GlobalPermissions::allDenied().toByteArray());
    map.insertBool(15, true);
    map.insertBool(16, false);

    EXPECT_EQ(properties.toByteArray(), map.toByteArray());
    EXPECT_EQ(UserProperties::fromByteArray(map.toByteArray()), properties);
    EXPECT_EQ(
        properties.toString(),
        "QString UserProperties[m_title=Dr, m_firstName=Ann, m_middleName=M, m_lastName=Lee, m_nickname=al, "
        "m_dateOfBirth=Sat Jan 1 2000, m_jobTitle=Chief, m_jobDepartment=Sales, m_jobDescription=Sells, "
        "m_phoneNumbers={1, 2}, m_emailAddresses={a@b}, m_socialProfileUrls={url}, "
        "m_postalAddresses={Street}, "
        "m_personalGlobalPermissions="
            + GlobalPermissions::allDenied().toString()
            + ", m_isUserForcedToChangeItsPassword=true, m_isUserFromDirectoryServer=false]");

    // Key 2 now holds a number instead of a text. Only the first name is lost by that, and the
    // other fields are still read.
    map.insertInt32(2, 5);
    UserProperties withoutFirstName = properties;
    withoutFirstName.m_firstName.clear();
    EXPECT_EQ(UserProperties::fromByteArray(map.toByteArray()), withoutFirstName);
}

TEST(UserProperties, tellNoDateOfBirthFromAMissingKey)
{
    // No date is written as -1 under key 6. A missing key is read as Julian day 0 instead, which
    // is a real date to Qt, so the two cases stay apart.
    EXPECT_TRUE(UserProperties().toByteArray().contains(hex("040600 18 05000000 06 ffffffff")));
    EXPECT_EQ(UserProperties::fromByteArray(UserProperties().toByteArray()), UserProperties());
    EXPECT_EQ(UserProperties::fromByteArray(hex("ff")), UserProperties());
    EXPECT_EQ(UserProperties::fromByteArray({}).m_dateOfBirth.toJulianDay(), 0);
}

TEST(UserProperties, simplifyWhatPeopleType)
{
    // Entries are trimmed, inner runs of spaces shrink to one, and entries that are empty or
    // already present are dropped. The second x equals the first only after trimming, so that must
    // come before the comparison.
    EXPECT_EQ(UserProperties::simplified(QStringList{" x ", "", "y  z", " ", "x"}),
              (QStringList{"x", "y z"}));
    EXPECT_TRUE(UserProperties::simplified(QString(" \t")).isNull());
}

TEST(UserPicture, isSentWithEmptyPropertiesAndPrintsOnlyItsSize)
{
    const auto bytesWith = [](const QByteArray& properties) {
        return hex("08 0700000000000000  18 03000000") + "PNG" + byteArrayItem(properties)
               + hex("08 0100000000000000  08 0200000000000000");
    };
    const UserPicture picture = UserPicture::of(7, "PNG", UserPictureProperties(), 1, 2);
    EXPECT_EQ(picture.toByteArray(), bytesWith({}));
    EXPECT_EQ(
        picture.toString(),
        "QString UserPicture[m_userId=7, m_imageData.length()=3, "
        "m_properties=QString UserPictureProperties[], m_createdUtcMillis=1, m_lastModifiedUtcMillis=2]");

    UserPicture read;
    // Whatever stands in the place of the properties is skipped, so the picture equals one with
    // empty properties.
    EXPECT_TRUE(UserPicture::fromByteArray(bytesWith("anything"), &read));
    EXPECT_EQ(read, picture);
}
