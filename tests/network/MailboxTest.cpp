#include "network/impl/Mailbox.h"
#include "support/Test.h"
#include "support/Wait.h"

#include <QCoreApplication>

namespace {

TEST(Mailbox, runsFollowUpsAfterTheBatchAndTheirsInTheNextPass)
{
    Mailbox mailbox;
    QString order;
    mailbox.post([&] {
        order += "first ";
        mailbox.postFollowUp([&] {
            order += "follow-up ";
            mailbox.postFollowUp([&] { order += "late"; });
        });
    });
    mailbox.post([&] { order += "second "; });

    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(order, "first second follow-up ");
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(order, "first second follow-up late");
}

TEST(Mailbox, keepsTheTasksBehindOneThatThrows)
{
    Mailbox mailbox;
    QString order;
    mailbox.post([] { throw std::runtime_error("database"); });
    mailbox.post([&] { order += "second "; });

    EXPECT_THROW(QCoreApplication::sendPostedEvents(), std::runtime_error);
    mailbox.post([&] { order += "third"; });

    EXPECT_TRUE(waitUntil([&] { return order == "second third"; }));
}

} // namespace
