/*
 * Checks the entropy estimate for a password and the grades drawn from it. Entropy is the number
 * of characters, with a run counted once, times the binary logarithm of the sizes of the character
 * classes in use.
 */
#include "common/validators/PasswordValidationMath.h"

#include "support/LogCapture.h"
#include "support/Test.h"

#include <cmath>

using namespace PasswordValidationMath;

TEST(PasswordStrength, entropyCountsARunOnceAndEachClassInUse)
{
    EXPECT_EQ(passwordEntropy(""), 0);
    EXPECT_DOUBLE_EQ(passwordEntropy("aaaaaaaa"), std::log2(26));
    // The blank and ü add to the length but belong to no class, so six characters are drawn from
    // ten digits.
    EXPECT_DOUBLE_EQ(passwordEntropy("1212 ü"), 6 * std::log2(10));
    // 26 + 26 + 10 + 32 = 94.
    EXPECT_DOUBLE_EQ(passwordEntropy("aA1\\"), 4 * std::log2(94));
    // With no class in use this is the logarithm of zero, which must still be graded as very weak.
    EXPECT_EQ(passwordEntropy("   "), -qInf());
}

TEST(PasswordStrength, aBoundaryBelongsToTheUpperGrade)
{
    // Symbols form a class of 32, so each adds exactly 5 bits, and alternating them avoids runs.
    // For 30 bits, 6 characters are taken, which is exactly the lower bound of Weak.
    const auto ofBits = [](int bits) { return passwordStrength(QString("!?").repeated(64).left(bits / 5)); };
    const std::pair<int, const char*> cases[] = {
        {0, "VeryWeak"},    {25, "VeryWeak"}, {30, "Weak"},   {40, "Weak"},       {45, "Reasonable"},
        {55, "Reasonable"}, {60, "Strong"},   {70, "Strong"}, {75, "VeryStrong"}, {640, "VeryStrong"},
    };
    for (const auto& [bits, name] : cases)
        EXPECT_EQ(ofBits(bits).name(), name) << bits;
    EXPECT_EQ(passwordStrength("   ").name(), "VeryWeak");
}

TEST(PasswordStrength, anUnknownNumberIsLogged)
{
    LogCapture log;
    EXPECT_EQ(PasswordStrength::fromInt(6).displayName(), "Unacceptably weak");
    // The cast gets round fromInt and its fallback, so the value itself has to cope with 7.
    const PasswordStrength seven = PasswordStrength::Value(7);
    EXPECT_EQ(seven.displayName(), "7");
    EXPECT_EQ(seven.colorName(), "");
    EXPECT_EQ(log.take(), QStringList({"Unexpected value: 6", R"(Unexpected m_value: "7")"}));
}
