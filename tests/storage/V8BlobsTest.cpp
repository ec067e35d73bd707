#include "storage/migration/V8Blobs.h"

#include "support/LogCapture.h"
#include "support/Test.h"

using testing::ElementsAre;

namespace {

template<class... Items>
QByteArray list(const Items&... items)
{
    ArgList args;
    (args.append(items), ...);
    return args.data();
}

QByteArray field(qint16 key, const QString& text)
{
    return list(key, text);
}

QByteArray listField(qint16 key, const QStringList& texts)
{
    return list(key, texts);
}

UserProperties profileOf(const QByteArray& blob)
{
    return V8Blobs::userPropsFromSerializedProfileFields(blob);
}

std::pair<TextMessageType, TextMessageProperties> metadataOf(const QByteArray& blob)
{
    std::pair<TextMessageType, TextMessageProperties> result;
    V8Blobs::processSerializedTextMessageMetadata(blob, &result.first, &result.second);
    return result;
}

const QByteArray noList = hex("ff");

} // namespace

TEST(V8Blobs, everyProfileFieldFindsItsPlace)
{
    const UserProperties profile = profileOf(
        list(field(1, "overwritten"), field(1, "Dr"), field(2, "first"), field(3, "middle"), field(4, "last"),
             field(5, "nick"), list(qint16(6), qint64(2'451'545)), field(7, "job"), field(8, "department"),
             field(9, "description"), listField(10, {"1", "2"}), listField(11, {"a@x", "b@x"}),
             listField(12, {"url"}), listField(13, {"street"})));

    EXPECT_EQ(profile, UserProperties::of("Dr", "first", "middle", "last", "nick", QDate(2000, 1, 1), "job",
                                          "department", "description", QStringList{"1", "2"},
                                          QStringList{"a@x"}, QStringList{"url"}, QStringList{"street"},
                                          GlobalPermissions(), false, false));
}

TEST(V8Blobs, aProfileWithoutValuesHasOneEmptyAddressAndNoDate)
{
    UserProperties expected;
    expected.m_emailAddresses = {""};
    EXPECT_EQ(profileOf(QByteArray()), expected);
    for (const qint64 day : {-1LL, -784'350'574'880LL, 784'354'017'365LL})
        EXPECT_EQ(profileOf(list(list(qint16(6), day))), expected) << day;
}

TEST(V8Blobs, aDamagedProfileFieldIsSkipped)
{
    LogCapture log;
    EXPECT_EQ(profileOf(noList), UserProperties());
    EXPECT_EQ(profileOf(list(field(5, "nick"), true, noList, field(14, "?"), list(qint16(5), 7))).m_nickname,
              "nick");
    EXPECT_THAT(log.take(QtWarningMsg),
                ElementsAre("Invalid serialized profile fields data",
                            "Serialized profile field at 1 has incorrect type",
                            "Failed to deserialize profile field at 2", "Invalid type of profile field at 3",
                            "Invalid value of profile field at 4"));
}

TEST(V8Blobs, allMetadataFindsItsPlace)
{
    const DateTimeDuration time = DateTimeDuration::of(10, 20);
    const QByteArray nested =
        list(qint16(1), hex("2a00000000000000 ff"), qint16(2), hex("0200000000000000 0900000000000000"),
             qint16(2), QByteArray(), qint16(3), noList);
    const auto [type, properties] = metadataOf(
        list(qint8(1), qint16(256), qint8(2), time.toByteArray(), qint8(2), QByteArray(), qint8(3), qint8(5),
             qint8(4), qint8(3), qint8(5), qint64(7), qint8(5), qint64(8), qint8(6), nested));

    TextMessageProperties expected;
    expected.m_dateTimeDuration = time;
    expected.m_issueStatus = IssueStatus::Done;
    expected.m_issueType = IssueType::Bug;
    expected.m_issueAssignees = {8};
    expected.m_lastEditedUtcMillis = 42;
    expected.m_textMessageReadTimestamps = {{2, 9}};
    EXPECT_EQ(type, TextMessageType::Issue);
    EXPECT_EQ(properties, expected);
}

TEST(V8Blobs, damagedMetadataIsLoggedAndChangesNothing)
{
    const auto nested = [](const QByteArray& bytes) { return list(qint8(6), bytes); };
    const std::pair<QByteArray, const char*> cases[] = {
        {noList, "Incorrect serialized message metadata data"},
        {list(qint8(7), true), "Incorrect metadata type at 0"},
        {list(qint16(1), qint16(256)), "Incorrect metadata type at 0"},
        {list(qint8(1), qint32(256)), "Incorrect metadata value type at 1"},
        {list(qint8(1), qint16(0), qint8(5)), "Incorrect metadata value type at 3"},
        {nested(noList), "Incorrect metadata properties data"},
        {nested(list(qint16(4), noList)), "Incorrect property key type at 0"},
        {nested(list(qint16(3), noList, qint16(1), true)), "Incorrect property data type at 2"},
        {nested(list(qint16(1), hex("01020304"))), "Failed to read last edited timestamp"},
    };
    for (const auto& [blob, complaint] : cases) {
        LogCapture log;
        EXPECT_EQ(metadataOf(blob), metadataOf(QByteArray())) << complaint;
        EXPECT_THAT(log.take(QtWarningMsg), ElementsAre(complaint));
    }
}
