// Ann and Bob share a room, Eve has one of her own, and the administrator has none. All four are logged in,
// and nobody has heard anything yet.
#pragma once

#include "engine/users/UserEngine.h"
#include "server/TarnelServer.h"
#include "server/sessions/UserSessionPool.h"
#include "support/server/ServerFixture.h"

using namespace client_server_protocol;
using namespace testing;

class Office : public ServerFixture
{
protected:
    Office() { settle(); }

    // Those of the four who have got such a message since the last call, once for each: "ann bob bob".
    template<class Message>
    std::string whoGot(const std::function<void(const Message&)>& inspect = {})
    {
        waitForLateEvents();
        QStringList names;
        for (const auto& [user, client] :
             {std::pair(&ann, &anns), {&bob, &bobs}, {&eve, &eves}, {&admin, &admins}}) {
            for (const Message& message : client->template takeAll<Message>()) {
                names += user->m_userName;
                if (inspect)
                    inspect(message);
            }
        }
        return names.join(' ').toStdString();
    }

    // Lasts until somebody has tried to.
    void keepMembershipsFromBeingRead()
    {
        database().query("ALTER TABLE USER_TO_ROOM_RELATION RENAME TO OUT_OF_REACH");
        engine()->clearStorageCache();
        ASSERT_TRUE(waitUntil([&] { return m_log.contains("DataLayerException"); }));
        database().query("ALTER TABLE OUT_OF_REACH RENAME TO USER_TO_ROOM_RELATION");
    }

    void change(const User& user, const std::function<void(User&)>& edit)
    {
        User changed = engine()->userEngine()->findUserByUserId(user.m_userId);
        edit(changed);
        ASSERT_TRUE(engine()->userEngine()->updateUser(changed));
    }

    const User ann = addUser("ann");
    const User bob = addUser("bob");
    const User eve = addUser("eve");
    const User admin = addAdmin("admin");
    const Room room = addPublicRoom({ann, bob});
    const Room evesRoom = addPublicRoom({eve}, "Attic");
    LoggedInClient& anns = logIn(ann);
    LoggedInClient& bobs = logIn(bob);
    LoggedInClient& eves = logIn(eve);
    LoggedInClient& admins = logIn(admin);
};
