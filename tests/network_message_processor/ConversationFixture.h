// What the tests of rooms and messages stand on: Ann moderates a public room, Bob is its other member, and
// Eve is not in it. All are logged in, Ann on two devices.
#pragma once

#include "client_server_protocol/messages/Memberships.h"
#include "client_server_protocol/messages/Permissions.h"
#include "client_server_protocol/messages/Pictures.h"
#include "client_server_protocol/messages/Rooms.h"
#include "client_server_protocol/messages/Synchronisation.h"
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "engine/users/UserEngine.h"
#include "support/server/ServerFixture.h"

#include <QDateTime>

using namespace client_server_protocol;

using Ids = QList<qint64>;

inline constexpr qint64 NoSuchId = 999'999'999;
inline constexpr qint64 LastId = std::numeric_limits<qint64>::max();

// A request with a new id.
template<class R, class... Fields>
R make(const Fields&... fields)
{
    return R(Request::nextRequestId(), fields...);
}

inline qint64 now()
{
    return QDateTime::currentMSecsSinceEpoch();
}

inline Ids idsOf(const TextMessageSet& messages)
{
    return messages.textMessageIds().toList();
}

CreateTextMessageRequest posting(qint64 roomId, const QString& text, qint64 parentId = 0,
                                 const TextMessageProperties& properties = {});
UpdateTextMessageRequest editing(qint64 textMessageId, const QString& text,
                                 const TextMessageProperties& properties = {});

// What comes back, in one text: "" for a success, the error of a response, or "event: " and the text of a
// ServerErrorEvent.
QString outcome(TestClient& client, const Request& request);

class ConversationFixture : public ServerFixture
{
protected:
    ConversationFixture();

    RoomEngine* rooms() const { return engine()->roomEngine(); }
    UserToRoomRelationEngine* memberships() const { return engine()->userToRoomRelationEngine(); }
    TextMessageEngine* messages() const { return engine()->textMessageEngine(); }

    Room storedRoom() const { return rooms()->findRoomByRoomId(roomId); }
    TextMessage stored(qint64 textMessageId) const;
    UserToRoomRelationProperties membershipOf(const User& user, qint64 inRoomId) const;

    // Stores a message of Ann's, created at 1000 times its id and read by nobody.
    qint64 store(qint64 inRoomId, const QString& text = "Hello", qint64 parentId = 0);
    Ids storeMany(int count, qint64 inRoomId, const QString& text = "Hello");

    // Ends every connection, so that much can be stored without being sent. Log in again afterwards.
    void disconnectAll();

    // The quick way to very many: the room gets messages with the ids from 1 to the count.
    void restartWithEmptyMessages(qint64 count);

    // Who has been sent such an event since the last look: "ann", "annsPhone", "bob", "eve".
    template<class Event>
    QStringList whoHeard()
    {
        if constexpr (std::same_as<Event, DataSyncRequiredEvent>)
            waitForLateEvents();
        QStringList names;
        for (const auto& [name, client] : namedClients()) {
            if (!client->template takeAll<Event>().isEmpty())
                names.append(name);
        }
        return names;
    }

    // The outcome of a request that goes to its handler without passing the gate: "no answer" if that
    // does not come within the call.
    QString outcomeBehindGate(const User& user, const Request& request);

    const QStringList theMembers{"ann", "annsPhone", "bob"};
    const QStringList everybody{"ann", "annsPhone", "bob", "eve"};

    const User ann = addUser("ann");
    const User bob = addUser("bob");
    const User eve = addUser("eve");
    const qint64 roomId = addPublicRoom({ann, bob}).m_roomId;

    TestClient& anns = logIn(ann);
    TestClient& annsPhone = logIn(ann, ClientType::Android);
    TestClient& bobs = logIn(bob);
    TestClient& eves = logIn(eve);

private:
    QList<std::pair<QString, TestClient*>> namedClients();
};
