/*
 * Reads values out of a JSON document by path and checks both the values and the errors. A read
 * never stops the caller: it gives an empty or zero value and adds to the reader's error list,
 * which is looked at afterwards. Errors stay in the reader, so the tables below make a new one for
 * each path. Just a few problems also reach the log, which is checked separately.
 */
#include "common/json/JsonReader.h"

#include "common/files/FileUtil.h"
#include "support/LogCapture.h"
#include "support/Test.h"

#include <QJsonArray>
#include <QTemporaryDir>

namespace {

// Holds a value for each case below: texts with blanks, a number beyond 32 bits kept as text, and
// an array whose elements differ in kind.
const QByteArray document = R"({
    "word": " hi ", "blank": "  ", "empty": "", "null": null, "yes": true, "key": "0aFF",
    "long": 1234567, "longText": "12345678901", "rooms": [{"id": 7}, [1.5]]
})";

} // namespace

TEST(JsonReader, readsEveryTypeByItsPath)
{
    JsonReader reader(document);
    // TrimmedNotBlank strips the blanks, Required keeps them and accepts an empty text, and AsIs
    // lets even a missing value pass.
    EXPECT_EQ(reader.readString("word", JsonReader::TrimmedNotBlank), "hi");
    EXPECT_EQ(reader.readString("word", JsonReader::Required), " hi ");
    EXPECT_EQ(reader.readString("empty", JsonReader::Required), "");
    EXPECT_EQ(reader.readString("missing", JsonReader::AsIs), "");
    EXPECT_EQ(reader.readString("yes", JsonReader::AsIs), "true");
    EXPECT_EQ(reader.readString("rooms[1][0]", JsonReader::AsIs), "1.5");
    EXPECT_EQ(reader.readInt32("rooms[0].id"), 7);
    // On an array, "length" as the last part gives the number of elements.
    EXPECT_EQ(reader.readInt32("rooms.length"), 2);
    EXPECT_EQ(reader.readInt64("longText"), 12345678901);
    EXPECT_EQ(reader.readHexEncodedByteArray("key"), hex("0a ff"));
    EXPECT_TRUE(reader.valueByPath(" ").isObject());
    // A missing last key is undefined and no error, unlike a path that runs through a value
    // without children.
    EXPECT_TRUE(reader.valueByPath("missing").isUndefined());
    EXPECT_EQ(reader.errors().toString(), "JsonReaderErrors[]");
    EXPECT_FALSE(reader.hasErrors());

    EXPECT_EQ(JsonReader(QJsonArray{4, 5}).readInt32("[1]"), 5);
}

TEST(JsonReader, aPathThatLeadsNowhereGivesNullAndAnError)
{
    // 4294967296 is 2 to the power of 32, which would wrap to index 0 if cut to 32 bits and
    // wrongly find the first room.
    const std::pair<QString, const char*> cases[] = {
        {"rooms[2]", "Index out of bounds: "},
        {"rooms.id", "Invalid index, integer expected: "},
        {"rooms[4294967296]", "Invalid index, integer expected: "},
        {"rooms.length.x", R"(The "length" must be last part in path: )"},
        {"word.x", "Cannot traverse further: "},
        {"rooms.", "Empty path part encountered: "},
    };
    for (const auto& [path, problem] : cases) {
        JsonReader reader(document);
        EXPECT_TRUE(reader.valueByPath(path).isNull());
        EXPECT_EQ(reader.errors().m_texts, QStringList{problem + path});
    }
}

TEST(JsonReader, aValueThatIsNoIntegerGivesZeroAndItsErrors)
{
    LogCapture log;
    // Blank and empty texts count as missing, as integers are read from trimmed text. For "a.b"
    // two errors pile up: the path fails first, and the null it gives then breaks the rule that a
    // value is required.
    const std::pair<const char*, QString> cases[] = {
        {"null", R"(The "null" is required)"},
        {"blank", R"(The "blank" cannot be blank)"},
        {"empty", R"(The "empty" cannot be blank)"},
        {"yes", R"(Cannot parse qint32: "true")"},
        {"long", R"(Cannot parse qint32: "1.23457e+06")"},
        {"longText", R"(Cannot parse qint32: "12345678901")"},
        {"rooms", "Unexpected QJsonValue::Type: 4"},
        {"a.b", R"(Cannot traverse further: a.b; The "a.b" is required)"},
    };
    for (const auto& [path, errors] : cases) {
        JsonReader reader(document);
        EXPECT_EQ(reader.readInt32(path), 0);
        EXPECT_EQ(reader.errors().toString(), "JsonReaderErrors[" + errors + "]");
    }
    // Of all these cases, just the array's unexpected type is logged.
    EXPECT_EQ(log.take(), QStringList{R"("Unexpected QJsonValue::Type: 4")"});
}

TEST(JsonReader, errorsPileUpInTheirOrder)
{
    LogCapture log;
    JsonReader reader(document);
    EXPECT_EQ(reader.readString("a", JsonReader::Required), "");
    EXPECT_EQ(reader.readHexEncodedByteArray("b"), "");
    // A successful read in between does not clear the earlier errors.
    EXPECT_EQ(reader.readInt32("rooms[0].id"), 7);
    // The message shows "hi" without the blanks of the document, so trimming comes before
    // decoding.
    EXPECT_EQ(reader.readHexEncodedByteArray("word"), "");
    EXPECT_EQ(reader.errors().m_texts, QStringList({R"(The "a" is required)", R"(The "b" is required)",
                                                    R"(ByteArrayUtil::fromHex failed: "hi")"}));
}

TEST(JsonReader, readsAFileOrSaysWhyNot)
{
    const QTemporaryDir directory;
    const QString path = directory.filePath("file.json");
    // A file that cannot be read still gives a reader, whose error list tells why.
    EXPECT_EQ(JsonReader::fromFile(path).errors().m_texts, QStringList{"File not found: " + path});
    // value(0) gives an empty text for an empty list, so a missing error fails the test instead of
    // stopping the program.
    EXPECT_TRUE(JsonReader::fromFile("/").errors().m_texts.value(0).startsWith("Cannot open file: /;"));

    ASSERT_TRUE(FileUtil::writeAll(path, "{"));
    EXPECT_EQ(JsonReader::fromFile(path).errors().m_texts, QStringList{"unterminated object"});

    ASSERT_TRUE(FileUtil::writeAll(path, document));
    EXPECT_EQ(JsonReader::fromFile(path).readInt32("rooms[0].id"), 7);
}
