#include "serialization/ArgReader.h"

#include "support/Test.h"

namespace {

template<class... T>
ArgList listOf(const T&... values)
{
    ArgList args;
    (args.append(values), ...);
    return args;
}

ArgList parsed(const QByteArray& bytes)
{
    ArgList args;
    EXPECT_TRUE(ArgList::fromByteArray(bytes, &args)) << bytes.toHex().data();
    return args;
}

// The value is written as these bytes, read from them both ways, and printed so. No shorter piece is a list.
template<class T>
void expectItem(const T& value, const char* digits, const QString& text)
{
    SCOPED_TRACE(digits);
    const QByteArray bytes = hex(digits);
    EXPECT_EQ(listOf(value).data(), bytes);

    T got{};
    EXPECT_TRUE(parsed(bytes).get(0, &got));
    EXPECT_TRUE(got == value);

    ArgReader reader(bytes + hex("0101"));
    EXPECT_TRUE(reader.next<T>() == value);
    EXPECT_TRUE(reader.nextBool());

    EXPECT_EQ(parsed(bytes).toString(), "ArgList[" + text + "]");
    for (qsizetype size = 1; size < bytes.size(); ++size)
        EXPECT_TRUE(ArgReader(bytes.first(size)).hasError()) << size;
}

QByteArray nested(int depth)
{
    QByteArray bytes;
    for (int level = depth; level > 0; --level) {
        const qint32_le size((level - 1) * 5);
        bytes.append(char(ArgType::ArgList)).append(reinterpret_cast<const char*>(&size), sizeof(size));
    }
    return bytes;
}

} // namespace

// clang-format off
TEST(ArgList, writesReadsAndPrintsEveryType)
{
    expectItem(true,                      "01 01",                           "Bool:true");
    expectItem(qint8(-1),                 "02 ff",                           "Int8:-1");
    expectItem(quint8(255),               "03 ff",                           "UInt8:255");
    expectItem(qint16(-2),                "04 feff",                         "Int16:-2");
    expectItem(quint16(0x0102),           "05 0201",                         "UInt16:258");
    expectItem(qint32(-2),                "06 feffffff",                     "Int32:-2");
    expectItem(quint32(0xfffffffe),       "07 feffffff",                     "UInt32:4294967294");
    expectItem(qint64(1) << 40,           "08 0000000000010000",             "Int64:1099511627776");
    expectItem(~quint64(0),               "09 ffffffffffffffff",             "UInt64:18446744073709551615");
    expectItem(0.5f,                      "0a 0000003f",                     "Float:0.5");
    expectItem(1e6,                       "0b 0000000080842e41",             "Double:1e+06");
    expectItem(QList<qint8>{1, -1},       "0c 02000000 01 ff",               "Int8List(2)[1, -1]");
    expectItem(QList<quint8>{255},        "0d 01000000 ff",                  "UInt8List(1)[255]");
    expectItem(QList<qint16>{1, -1},      "0e 02000000 0100 ffff",           "Int16List(2)[1, -1]");
    expectItem(QList<quint16>{2},         "0f 01000000 0200",                "UInt16List(1)[2]");
    expectItem(QList<qint32>{},           "10 00000000",                     "Int32List(0)[]");
    expectItem(QList<quint32>{3},         "11 01000000 03000000",            "UInt32List(1)[3]");
    expectItem(QList<qint64>{4},          "12 01000000 0400000000000000",    "Int64List(1)[4]");
    expectItem(QList<quint64>{5},         "13 01000000 0500000000000000",    "UInt64List(1)[5]");
    expectItem(QList<float>{0.5f},        "14 01000000 0000003f",            "FloatList(1)[0.5]");
    expectItem(QList<double>{2.0},        "15 01000000 0000000000000040",    "DoubleList(1)[2]");
    expectItem(listOf(quint8(1)),         "16 02000000 03 01",               "ArgList[UInt8:1]");
    expectItem(hex("6162ff"),             "18 03000000 6162ff",              "ByteArray(3)[97, 98, -1]");
    expectItem(QString("aü"),             "1a 03000000 61c3bc",              "String[aü]");
    expectItem(QString(),                 "1a 00000000",                     "String[]");
    expectItem(QString(2, QChar(0xfeff)), "1a 06000000 efbbbf efbbbf",       "String[\ufeff\ufeff]");
    expectItem(QStringList{"a", ""},      "1b 02000000 01000000 61 00000000", "StringList[a, ]");
    expectItem(QPoint(1, -1),             "1c 01000000 ffffffff",            "Point[1, -1]");
    expectItem(QSize(),                   "1e ffffffff ffffffff",            "Size[-1, -1]");
    expectItem(QRect(10, 20, 300, 200),   "22 0a000000 14000000 2c010000 c8000000", "Rect[10, 20, 300x200]");
}
// clang-format on

TEST(ArgList, refusesMalformedBytesAndKeepsWhatItHeld)
{
    const char* const malformed[] = {
        "00",
        "17 00000000",
        "19 00000000",
        "1d",
        "23",
        "24",
        "ff",      // types without a byte form
        "0101 01", // a byte too many
        "18 ffffffff",
        "12 ffffffff",
        "16 ffffffff", // negative lengths
        "12 00000020",
        "12 ffffff7f 00", // counts whose size passes 32 bits
        "1b 01000000 ffffffff",
        "1b ffffff7f 00000000", // strings that are not there
        "16 01000000 01 01",    // a nested item that sticks out
    };
    for (const char* digits : malformed) {
        ArgList args = listOf(true);
        EXPECT_FALSE(ArgList::fromByteArray(hex(digits), &args)) << digits;
        EXPECT_EQ(args, listOf(true));
    }
}

TEST(ArgList, acceptsWhatIsOddButWellFormed)
{
    EXPECT_EQ(parsed({}).size(), 0);
    EXPECT_TRUE(ArgReader(hex("01 07")).nextBool());
    EXPECT_EQ(parsed(hex("1b ffffffff")).toString(), "ArgList[StringList[]]");

    const QByteArray farRect = hex("22 ffffff7f 00000080 ffffff7f 00000080");
    EXPECT_EQ(listOf(ArgReader(farRect).nextRect()).data(), farRect);
}

TEST(ArgList, boundsTheDepthOfNesting)
{
    EXPECT_FALSE(ArgReader(nested(arg_item::MaxNestingDepth)).hasError());
    EXPECT_TRUE(ArgReader(nested(arg_item::MaxNestingDepth + 1)).hasError());
    EXPECT_TRUE(ArgReader(nested(1'600'000)).hasError());
}

TEST(ArgList, givesAnItemOnlyByItsIndexAndExactType)
{
    const ArgList args = listOf(QString("abc"), qint32(5));
    qint32 number = -1;
    qint64 wider = -1;
    EXPECT_FALSE(args.getInt32(-1, &number) || args.getInt32(0, &number) || args.getInt32(2, &number));
    EXPECT_FALSE(args.getInt64(1, &wider));
    EXPECT_EQ(number, -1);
    EXPECT_EQ(wider, -1);
    EXPECT_EQ(args.argTypeAt(1), ArgType::Int32);
    EXPECT_EQ(args.argTypeAt(2), ArgType::Invalid);
}

TEST(ArgList, findsItsItemsAfterRemovingAndAppending)
{
    ArgList args = listOf(QString("abc"), qint32(5), true);
    const ArgList copy = args;
    EXPECT_EQ(args.argTypeAt(2), ArgType::Bool);

    EXPECT_TRUE(args.removeAt(0));
    args.appendInt64List(FlatSet<qint64>{2, 1});
    EXPECT_EQ(args, listOf(qint32(5), true, QList<qint64>{1, 2}));
    EXPECT_EQ(args.argTypeAt(2), ArgType::Int64List);
    EXPECT_EQ(copy.toString(), "ArgList[String[abc], Int32:5, Bool:true]");

    EXPECT_TRUE(args.removeLast() && args.removeLast() && args.removeLast());
    EXPECT_FALSE(args.removeLast());
}

TEST(ArgList, writesAListInsideAByteArrayInPlace)
{
    ArgList args;
    args.appendByteArrayOf([&] {
        args.appendString(QString(1000, 'x'));
        args.appendByteArrayOf([] {});
    });
    EXPECT_EQ(args.size(), 1);
    EXPECT_EQ(args, listOf(listOf(QString(1000, 'x'), QByteArray()).data()));
}

TEST(ArgList, printsNoMoreThanIsUseful)
{
    EXPECT_EQ(listOf(QList<qint32>{1, 2, 3, 4, 5, 6, 7}, hex("0102030405060708")).toString(),
              "ArgList[Int32List(7)[1, 2, 3, 4, 5, 6, 7], ByteArray(8)[1, 2, 3 .. 6, 7, 8]]");
    EXPECT_EQ(listOf(true, false).toString(12), "ArgList[Bool");
    EXPECT_EQ(listOf(qint32(1234), QString("secret"), QStringList{"secret"}).toStringWithoutValues(),
              "ArgList[Int32, String(6), StringList]");
}

TEST(ArgReader, keepsItsFirstErrorAndGivesDefaultsAfterIt)
{
    ArgReader reader(listOf(true, qint32(5)));
    EXPECT_TRUE(reader.nextBool());
    EXPECT_TRUE(reader.nextInt64List().isEmpty());
    EXPECT_EQ(reader.nextInt32(), 0);
    EXPECT_EQ(reader.nextSize(), QSize(-1, -1));
    EXPECT_FALSE(reader.hasNext());
    EXPECT_EQ(reader.argTypeOfNext(), ArgType::Int32);
    reader.fail("A later error");
    EXPECT_EQ(reader.toString(), "ArgReader[m_args=ArgList[Bool:true, Int32:5]nullptr, m_nextIndex=1, "
                                 "m_errorText=Cannot read QList<qint64> by index 1]");
}

TEST(ArgReader, stepsOverAnItemThatItWasForgiven)
{
    ArgReader reader(listOf(QString("abc"), qint32(5)));
    reader.nextInt32();
    reader.forgive();
    reader.skip();
    EXPECT_EQ(reader.nextInt32(), 5);
    reader.skip();
    reader.nextFloat();
    EXPECT_EQ(reader.errorText(), "Cannot read float by index 2");
}

TEST(ArgReader, hasFailedAlreadyOverBytesThatAreNoList)
{
    ArgReader reader(hex("0101 06"));
    EXPECT_FALSE(reader.nextBool());
    EXPECT_EQ(reader.errorText(), "Cannot create ArgList from QByteArray");
    EXPECT_FALSE(ArgReader(QByteArray()).hasError());
}

TEST(ArgList, takesItselfAndItsOwnBytesAsItems)
{
    ArgList args;
    args.appendString("first");
    for (int round = 0; round < 5; ++round) {
        const QByteArray before(args.data().constData(), args.data().size());
        args.appendByteArray(args.data());
        QByteArray bytes;
        ASSERT_TRUE(args.getByteArray(args.size() - 1, &bytes));
        EXPECT_EQ(bytes, before);

        const QByteArray longer(args.data().constData(), args.data().size());
        args.appendArgList(args);
        ArgList list;
        ASSERT_TRUE(args.getArgList(args.size() - 1, &list));
        EXPECT_EQ(list.data(), longer);
    }
}
