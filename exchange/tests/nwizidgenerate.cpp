/*
 * Checks that ids in use are not given out again, and what `Init`, the mask and the commit change
 * about that.
 */
#include "exchange/nwizidgenerate.h"

#include <gtest/gtest.h>

TEST(NetworkIds, NewOnesPassOverThoseInUseAndGoOnAfterInit)
{
    NWizIDGenerate ids;
    EXPECT_EQ(ids.CreateNWizID(), 1);
    EXPECT_TRUE(ids.AddUseID(2));
    EXPECT_EQ(ids.CreateNWizID(), 3);
    EXPECT_EQ(ids.CreateDiruvaNWID(), INT32_MIN);
    ids.Init();
    // 1 is free again, yet the counter stands behind 3 and goes on with 4.
    EXPECT_TRUE(ids.AddUseID(1));
    EXPECT_EQ(ids.CreateNWizID(), 4);
    EXPECT_EQ(ids.CreateDiruvaNWID(), INT32_MIN + 1);
}

TEST(NetworkIds, AWizardsIdIsGivenOnceWithoutItsTopBits)
{
    NWizIDGenerate ids;
    // The mask 0x3FFFFFFF turns 0x5 in front into 0x1.
    EXPECT_EQ(ids.GenNWizID(0x50000009), 0x10000009);
    EXPECT_EQ(ids.GenNWizID(0x10000009), 0);
}

TEST(NetworkIds, ADeletedIdIsFreeOnlyAfterTheCommit)
{
    NWizIDGenerate ids;
    ids.AddUseID(7);
    ids.AddUseID(8);
    ids.DelNWizID(7);
    EXPECT_FALSE(ids.AddUseID(7));
    ids.CommitDelete();
    EXPECT_TRUE(ids.AddUseID(7));
    EXPECT_FALSE(ids.AddUseID(8));
}
