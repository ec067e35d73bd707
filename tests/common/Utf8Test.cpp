/*
 * Checks utf8Size against the length of the real conversion for each string that three pieces of
 * the list can form.
 */
#include "common/Utf8.h"

#include "support/Test.h"

TEST(Utf8, countsTheBytesWithoutWritingThem)
{
    // Halves of one surrogate pair: low directly after high makes a character of four bytes,
    // otherwise they stay unpaired.
    const QChar high(0xd83d), low(0xde42);
    const QString pieces[] = {"",  "a",  "abcd",  "ü",       "\u07ff", "\u0800", "\uffff",        "🙂",
                              low, high, "a🙂", "abcdabc", "\u007f", "\u0080", QString(17, 'x')};
    for (const QString& first : pieces) {
        for (const QString& second : pieces) {
            for (const QString& third : pieces) {
                const QString text = first + second + third;
                ASSERT_EQ(utf8Size(text), text.toUtf8().size()) << qPrintable(text);
            }
        }
    }
}
