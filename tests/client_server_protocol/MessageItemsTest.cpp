#include "client_server_protocol/impl/MessageItems.h"

#include "Lists.h"
#include "support/Test.h"

TEST(MessageItems, listsOfTextsByIdAreTheirEntriesInTheOrderOfTheIds)
{
    ArgList written;
    WireItem<QMap<qint64, QStringList>>::write(written, {{7, {"b", "c"}}, {2, {}}});
    EXPECT_EQ(written, listOf(qint64(2), QStringList(), qint64(7), QStringList{"b", "c"}));
}
