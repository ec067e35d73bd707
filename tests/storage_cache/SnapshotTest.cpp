#include "CacheFixture.h"

using SnapshotTest = CacheFixture;

TEST_F(SnapshotTest, carriesDerivedDataOverARestart)
{
    addMessage(cache(), m_ann, m_room);
    unreadIds(m_bob);
    restart();
    EXPECT_EQ(sizeOf("m_unreadTextMessagesSummaryCache"), 1);
    EXPECT_EQ(unreadIds(m_bob), FlatSet<qint64>{1});
    EXPECT_EQ(cache()->userDao()->findUserByUserName("ann"), m_ann);
}
