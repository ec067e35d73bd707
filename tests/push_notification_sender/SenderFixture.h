// A sender over an engine, with the peer for all its services.
#pragma once

#include "network/AesCrypt.h"
#include "push_notification_sender/PushNotificationSender.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/engine/TestEngine.h"
#include "support/push/PushPeer.h"

// A device that stays as it is.
struct Phone : PushDeliveryContext
{
    PushDeliveryContext operator()(const auto&...) const { return *this; }
};

class SenderFixture : public testing::Test
{
protected:
    // Made at its first use, from the config as it is then.
    PushNotificationSender& sender()
    {
        if (!m_sender)
            m_sender.emplace(config, engine.get());
        return *m_sender;
    }

    Phone android(const QString& token = "phone") const
    {
        return {{hex("0aff"), bob.m_userId, ClientType::Android, token, {}, false, {}}};
    }

    Phone iPhone(const QString& token = "abc1") const
    {
        return {{hex("0aff"), bob.m_userId, ClientType::iOS, token, QString("cafe"), true, {}}};
    }

    PeerRequest testPushTo(const Phone& device)
    {
        sender().sendTestPushNotification(device);
        return peer.waitForPush();
    }

    // Only pushes that set out together overtake each other, so two more in a row show that none is on its
    // way.
    void expectNoPush()
    {
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(testPushTo(android("last")).deviceToken(), "last");
            EXPECT_EQ(testPushTo(iPhone("ffff")).deviceToken(), "ffff");
        }
    }

    void changeOptions(const std::function<void(ServerPushNotificationOptions&)>& change)
    {
        ServerPushNotificationOptions options = engine.settings()->serverPushNotificationOptions();
        change(options);
        engine.settings()->setServerPushNotificationOptions(options);
    }

    // Takes the log up to the next warnings, which must be one.
    std::string waitForWarning()
    {
        QStringList lines;
        EXPECT_TRUE(waitUntil([&] { return !(lines = log.take(QtWarningMsg)).isEmpty(); }));
        EXPECT_THAT(lines, testing::SizeIs(1));
        return lines.value(0).toStdString();
    }

    LogCapture log;
    PushPeer peer;
    PushConfig config = peer.config();
    TestEngine engine;
    const User ann = engine.addUser("ann");
    const User bob = engine.addUser("bob");
    const Room room = engine.addRoom({ann, bob});
    std::optional<PushNotificationSender> m_sender;
};
