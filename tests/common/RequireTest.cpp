/*
 * Checks that failTest() throws and reports its failure at the caller's line.
 */
#include "support/Require.h"
#include "support/Test.h"

#include <gtest/gtest-spi.h>

using namespace testing;

TEST(Require, endsTheTestAtTheLineThatCalledTheHelper)
{
    TestPartResultArray failures;
    int line = 0;
    {
        // Catches the failure so that this test does not fail itself; its scope ends before the
        // real checks.
        const ScopedFakeTestPartResultReporter reporter(&failures);
        // Names the next line, so the two must stay together.
        line = __LINE__ + 1;
        EXPECT_THROW(failTest("Nobody came."), AssertionException);
    }
    ASSERT_EQ(failures.size(), 1);
    EXPECT_STREQ(failures.GetTestPartResult(0).file_name(), __FILE__);
    EXPECT_EQ(failures.GetTestPartResult(0).line_number(), line);
    EXPECT_THAT(failures.GetTestPartResult(0).message(), HasSubstr("Nobody came."));
}
