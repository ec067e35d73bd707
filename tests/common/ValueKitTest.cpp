/*
 * Pins down how enum values, records, log texts and translations turn into text, numbers and
 * comparisons. Mood and Badge are made up here to drive the shared base templates: Mood supplies
 * the rows and the fallback, and Badge lists its fields once for both printing and comparing.
 * Where an unknown value is expected to be reported, LogCapture collects the lines, and take()
 * hands them over and starts afresh.
 */
#include "common/Record.h"

#include "common/HostPort.h"
#include "support/LogCapture.h"
#include "support/Test.h"

#include <QScopeGuard>

class Mood : public EnumValue<Mood>
{
public:
    // The gap between 1 and 4 gives the tests numbers that fit the type but name no value.
    enum Value : qint8 { Calm = 1, VeryBusy = 4 };
    static constexpr EnumRow rows[] = {{Calm, "Calm"}, {VeryBusy, "VeryBusy"}};
    static constexpr const char* unknownNumberText = "Unexpected intValue:";
    // Differs from the default Calm, so a test can tell a fallback from an untouched default.
    static constexpr Value fallback = VeryBusy;

    Mood(Value value = Calm) : EnumValue(value) {}
};

struct Badge : Record<Badge>
{
    bool m_isNull = true;
    qint8 m_level = 0;
    Mood m_mood;
    Secret<QString> m_pin;

    FIELDS(m_level, m_mood, m_pin)
};

TEST(EnumValue, logsAnUnknownNumberAndFallsBack)
{
    LogCapture log;
    EXPECT_EQ(Mood::fromInt(1), Mood::Calm);
    EXPECT_THAT(log.take(), testing::IsEmpty());

    // 257 is 1 modulo 256, so narrowing it to qint8 before the lookup would wrongly give Calm.
    EXPECT_EQ(Mood::fromInt(257), Mood::VeryBusy);
    Mood mood = Mood::Calm;
    // With an output argument there is no fallback: failure is the return value, and mood keeps
    // what it had.
    EXPECT_FALSE(Mood::fromInt(2, &mood));
    EXPECT_EQ(mood, Mood::Calm);
    EXPECT_EQ(Mood(Mood::Value(7)).name(), "7");
    EXPECT_EQ(log.take(),
              QStringList({"Unexpected intValue: 257", "Unexpected value: 2", "Unexpected m_value: \"7\""}));
}

TEST(EnumValue, namesItsValues)
{
    EXPECT_THAT(Mood::all(), testing::ElementsAre(Mood::Calm, Mood::VeryBusy));
    EXPECT_EQ(Mood(Mood::VeryBusy).name(), "VeryBusy");
    EXPECT_EQ(Mood(Mood::VeryBusy).displayName(), "Very Busy");
}

TEST(Record, printsItsFieldsButOnlyTheLengthOfASecret)
{
    // 65 would print as the letter A if the qint8 were taken for a character.
    EXPECT_EQ(Badge::of(65, Mood::Calm, "1234").toString(),
              "QString Badge[m_level=65, m_mood.name()=Calm, m_pin.size()=4]");
    EXPECT_EQ(Badge().toString(), "QString Badge[Null]");
    static_assert(holdsSecret<QList<Badge>>);
}

TEST(Record, cutsALongTextShort)
{
    const QString shown(MaxLoggedValueLength, 'a');
    EXPECT_EQ(HostPort(shown + 'b', 1).toString(), "QString HostPort[m_host=" + shown + "..., m_port=1]");
}

TEST(Record, comparesEveryFieldAndTheNullFlag)
{
    EXPECT_EQ(Badge::of(1, Mood::Calm, "a"), Badge::of(1, Mood::Calm, "a"));
    EXPECT_NE(Badge::of(1, Mood::Calm, "a"), Badge::of(1, Mood::Calm, "b"));
    // Level 0 and Calm are the defaults too, but of() clears the null flag that a default Badge
    // carries.
    EXPECT_NE(Badge::of(0, Mood::Calm, ""), Badge());
}

TEST(ToStringHelper, takesOnlyAFirstPairForTheNullFlag)
{
    EXPECT_EQ(ToStringHelper("A").toString(), "A[]");
    // A true flag in the first pair replaces all that follows, a false one vanishes, and later or
    // after a base text it is an ordinary field.
    EXPECT_EQ(ToStringHelper("A").append("isNull()", true).append("x", 1).toString(), "A[Null]");
    EXPECT_EQ(ToStringHelper("A").append("m_isNull", false).append("x", 1).toString(), "A[x=1]");
    EXPECT_EQ(ToStringHelper("A").append("x", 1).append("m_isNull", true).toString(),
              "A[x=1, m_isNull=true]");
    EXPECT_EQ(ToStringHelper("A", "B[]").append("m_isNull", true).toString(), "A[m_isNull=true]");
}

TEST(ToStringHelper, foldsTheTextOfABaseClassIn)
{
    // The base's own name and outer brackets are dropped. Text that lacks a name or the closing
    // bracket goes in whole.
    EXPECT_EQ(ToStringHelper("A", "B[x=C[1]]").append("y", 2).toString(), "A[x=C[1], y=2]");
    EXPECT_EQ(ToStringHelper("A", "[x]").toString(), "A[[x]]");
    EXPECT_EQ(ToStringHelper("A", "B[x").toString(), "A[B[x]");
}

TEST(ToStringHelper, printsEachKindOfValue)
{
    // The class name A is cut out of the signature, "bytes.toString()" loses its call, and an
    // empty label prints no equals sign.
    const QString text = ToStringHelper::forMethod("virtual QString space::A::toString() const")
                             .append("bytes.toString()", hex("00ff"))
                             .append("none", static_cast<const char*>(nullptr))
                             .append("map", QMap<QString, QString>{{"b", "2"}, {"a", "1"}})
                             .append("", QSize(4, 3))
                             .append("set", FlatSet<qint8>{65, -1})
                             .append("list", QList<qint64>())
                             .toString();
    EXPECT_EQ(text, "A[bytes=00ff, none=, map={a=1, b=2}, QSize[4x3], set={-1,65}, list={}]");
}

TEST(Tr, fallsBackToEnglish)
{
    EXPECT_EQ(Tr({.de = "Tür", .en = "Door"}).text(), "Door");
    EXPECT_EQ(Tr({.de = "Tür"}).text(), "");

    Tr::setDisplayLanguage(Tr::German);
    // The language is shared by the whole process, so it must go back to English for later tests.
    const auto restore = qScopeGuard([] { Tr::setDisplayLanguage(Tr::English); });
    EXPECT_EQ(Tr({.de = "Tür", .en = "Door"}).text(), "Tür");
    EXPECT_EQ(Tr({.en = "Door"}).text(), "Door");
}

TEST(Tr, takesAnUnknownLanguageForEnglish)
{
    LogCapture log;
    EXPECT_EQ(Tr::toLanguageId("uk"), Tr::Ukrainian);
    EXPECT_EQ(Tr::toLanguageCode(Tr::Chinese), "zh");
    // Codes are case-sensitive. The name lookup further down gives an empty text without logging,
    // hence two lines for three failures.
    EXPECT_EQ(Tr::toLanguageId("DE"), Tr::English);
    EXPECT_EQ(Tr::toLanguageCode(Tr::LanguageId(42)), "en");
    EXPECT_EQ(Tr::toLanguageName(Tr::LanguageId(42)), "");
    EXPECT_EQ(log.take(), QStringList({"LanguageId not found by languageCode: \"DE\"",
                                       "Language code not found by languageId: \"42\""}));
}
