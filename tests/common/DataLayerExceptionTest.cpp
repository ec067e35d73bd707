/*
 * Checks that what() gives the bare message, also through the standard base class, while
 * toString() adds the location.
 */
#include "common/DataLayerException.h"

#include "support/Test.h"

TEST(DataLayerException, tellsItsLocationInTheLogTextOnly)
{
    const DataLayerException exception("void f():12", "kein Platz für x");
    const std::runtime_error& standard = exception;
    EXPECT_STREQ(standard.what(), "kein Platz für x");
    EXPECT_EQ(exception.toString(), "QString DataLayerException at void f():12 - kein Platz für x");
}
