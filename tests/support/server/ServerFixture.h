// What every end-to-end test stands on. See TestServer for what it offers.
//
//     using namespace client_server_protocol;
//     using Nudges = ServerFixture;
//     TEST_F(Nudges, reachTheOtherMember)
//     {
//         const User ann = addUser("ann"), bob = addUser("bob");
//         const Room room = addPrivateRoom(ann, bob);
//         TestClient& bobs = logIn(bob);
//         logIn(ann).ask<SendNudgeRequest>(room.m_roomId);
//         EXPECT_EQ(bobs.waitFor<NudgeEvent>().senderUserId(), ann.m_userId);
//     }
#pragma once

#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/server/TestServer.h"

// Keeps the log of a test, and prints its end if the test fails.
class LoggedTest : public testing::Test
{
protected:
    ~LoggedTest() override;

    LogCapture m_log;
};

class ServerFixture : public LoggedTest, public TestServer
{
};
