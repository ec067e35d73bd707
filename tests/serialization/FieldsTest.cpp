#include "serialization/Fields.h"

#include "support/LogCapture.h"
#include "support/Test.h"

struct Look : KeyedRecord<Look>
{
    bool m_isBold = true;
    FlatSet<qint8> m_sizes;

    FIELDS(m_isBold, m_sizes)
};

struct Note : ListRecord<Note>
{
    qint16 m_id = 0;
    Look m_look;

    FIELDS(m_id, m_look)
};

struct Account : SettingsRecord<Account>
{
    static constexpr Unreadable unreadable = Unreadable::LogsList;

    qint16 m_port = 0;
    Secret<QString> m_password;

    FIELDS(m_port, m_password)
};

TEST(KeyedRecord, isAMapWithAKeyForEachField)
{
    const QByteArray bytes = hex("04 0100 18 02000000 0100   04 0200 18 07000000 0c 02000000 0307");
    const Look look = Look::of(false, FlatSet<qint8>{7, 3});
    EXPECT_EQ(look.toByteArray(), bytes);
    EXPECT_EQ(Look::fromByteArray(bytes), look);
}

TEST(KeyedRecord, keepsItsDefaultsForWhatIsMissingMistypedOrDamaged)
{
    ArgMap map;
    map.insertInt8(1, 0);
    map.insertInt8List(2, {7, 3, 7});
    for (const qint16 unknownKey : {-1, 0, 3})
        map.insertBool(unknownKey, false);
    EXPECT_EQ(Look::fromByteArray(map.toByteArray()), Look::of(true, FlatSet<qint8>{3, 7}));
    EXPECT_EQ(Look::fromByteArray(map.toByteArray() + hex("04")), Look());
    EXPECT_EQ(Look::fromByteArray({}), Look());
}

TEST(ListRecord, isItsFieldsInOrderOrNoBytesWhenNull)
{
    Note note;
    EXPECT_EQ(note.toByteArray(), QByteArray());
    ASSERT_TRUE(Note::fromByteArray(hex("04 0500 18 00000000"), &note));
    EXPECT_EQ(note, Note::of(5, Look()));
    EXPECT_EQ(note.toByteArray(), hex("04 0500 18 17000000") + Look().toByteArray());
    ASSERT_TRUE(Note::fromByteArray({}, &note));
    EXPECT_TRUE(note.isNull());
}

TEST(ListRecord, isNeverHalfFilled)
{
    LogCapture log;
    Note note = Note::of(1, Look());
    EXPECT_FALSE(Note::fromByteArray(hex("04 0500"), &note));
    EXPECT_EQ(note.m_id, 1);
    EXPECT_EQ(log.take(), QStringList{"\"Cannot read QByteArray by index 1\""});
}

TEST(SettingsRecord, isNullWhenUnreadableAndLogsNoSecret)
{
    LogCapture log;
    EXPECT_TRUE(Account::fromByteArray(hex("06 19000000 1a 02000000 7077")).isNull());
    EXPECT_EQ(log.take(), QStringList{"Wrong args: \"ArgList[Int32, String(2)]\""});
}

TEST(WireItem, refusesAListOfRecordsForOneThatIsUnreadable)
{
    const QList<Note> notes{Note::of(2, Look()), Note::of(1, Look())};
    ArgList args;
    WireItem<QList<Note>>::write(args, notes);
    args.appendByteArray(hex("18 03000000 040500"));

    LogCapture log;
    ArgReader reader(args);
    EXPECT_EQ(WireItem<QList<Note>>::read(reader), notes);
    EXPECT_FALSE(reader.hasError());
    WireItem<QList<Note>>::read(reader);
    EXPECT_TRUE(reader.hasError());
}
