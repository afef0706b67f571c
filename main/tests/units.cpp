#include "main/foundation/units.h"

#include <gtest/gtest.h>

TEST(Units, StoredNumberOutsideTheTableCountsAsMillimetres)
{
    EXPECT_EQ(unitName(2), QStringLiteral("m"));
    EXPECT_EQ(unitName(7), QStringLiteral("mm"));
}
