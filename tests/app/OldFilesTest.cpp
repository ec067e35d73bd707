// The real program on database files as other programs and earlier versions have left them.
#include "client_server_protocol/messages/Pictures.h"
#include "common/Sha1.h"
#include "model/SizeLimits.h"
#include "serialization/ArgList.h"
#include "storage/UserPictureDao.h"
#include "storage/sqlite/SQLiteDatabase.h"
#include "support/Test.h"
#include "support/http/HttpTestClient.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"
#include "support/storage/Entities.h"

#include <QJsonArray>

using namespace client_server_protocol;
using namespace testing;

namespace {

// Prepares databases that the server would not write itself, by raw SQL or directly through the
// storage, and then starts the real program on them and looks at them through Ann's eyes. The
// content has to be in place and its storage closed before one of the helpers launches the
// program. Unread counts come over HTTP, pictures over the desktop protocol.
QByteArray listOf(const QByteArrayList& items)
{
    ArgList args;
    for (const QByteArray& item : items)
        args.appendByteArray(item);
    return args.data();
}

// Ann's password is her name.
struct OldFiles : Test
{
    // Each call starts a fresh program and ends the one before, so a client from an earlier call
    // loses its server.
    quint16 launch()
    {
        program.emplace(data.folder(), sslArgs);
        return program->port();
    }

    // The web client's list of rooms, as Ann sees it.
    QList<int> unreadCountsOfAnn()
    {
        HttpTestClient client(launch());
        client.setHeader("Authorization", "Basic " + QByteArray("ann:ann").toBase64());
        QList<int> counts;
        // A count that is missing or no number becomes -1, which cannot be mistaken for a room
        // with nothing unread.
        for (const QJsonValue room : client.get("/api/v1/rooms").json()["rooms"].toArray())
            counts.append(room["unreadMessageCount"].toInt(-1));
        return counts;
    }

    std::unique_ptr<TestClient> logInAnn()
    {
        auto client = std::make_unique<TestClient>(launch());
        client->handshake();
        const auto response =
            client->ask<LoginRequest>("ann", "ann", ClientType(ClientType::Windows), "token", false);
        EXPECT_EQ(response.status(), LoginResponseStatus::Success);
        return client;
    }

    TemporaryDatabase data;
    const SslArgs sslArgs = writeTestCertificate(data.folder());
    std::optional<ServerProgram> program;
};

} // namespace

TEST_F(OldFiles, mayKeepTheirTextsInUtf16)
{
    // SQLite accepts an encoding only while the database is still empty. Creating a table and
    // dropping it again writes the file, which fixes UTF-16 before the storage adds its own
    // tables.
    SQLiteDatabase(data.path()).exec("PRAGMA encoding = 'UTF-16'; CREATE TABLE T (A); DROP TABLE T");
    addUser(data.open().get(), "ann");
    logInAnn();
}

TEST_F(OldFiles, mayHoldRepliesWhoseMessageHasGone)
{
    {
        const std::unique_ptr<Storage> storage = data.open();
        const User ann = addUser(storage.get(), "ann");
        const TextMessage question = addMessage(storage.get(), ann, addRoom(storage.get(), {ann}));
        // The inner call answers the question and the outer one answers that reply, so deleting
        // the question leaves a chain of two whose beginning is missing.
        addReply(storage.get(), ann, addReply(storage.get(), ann, question));
        storage->textMessageDao()->deleteTextMessageByTextMessageId(question.m_textMessageId);
        addMessage(storage.get(), ann, addRoom(storage.get(), {ann}));
    }
    // The first room holds just the two orphaned replies and must count 0. The second, with an
    // ordinary message, shows by its 1 that the list goes on past the odd room.
    EXPECT_THAT(unreadCountsOfAnn(), ElementsAre(0, 1));
}

// Others, and this server once, saved lists that lacked the messages of rooms which the user had just joined.
TEST_F(OldFiles, mayHoldACacheSnapshotThatIsWrong)
{
    {
        const std::unique_ptr<Storage> storage = data.open();
        const User ann = addUser(storage.get(), "ann");
        addMessage(storage.get(), ann, addRoom(storage.get(), {ann}));
    }
    // Claims that user 1, who is Ann as the first account, has nothing unread, although a message
    // was stored just above.
    const QByteArray nothingUnread =
        UnreadTextMessagesSummary::of(1, QMap<qint64, FlatSet<qint64>>()).toByteArray();
    const QByteArray content = listOf({listOf({nothingUnread}), {}, {}});
    ArgList snapshot;
    snapshot.appendInt16(1);
    snapshot.appendByteArray(content);
    // The hash fits the content, so the snapshot cannot be dismissed as damaged. Only a comparison
    // with the real messages can reveal that it is wrong.
    snapshot.appendByteArray(Sha1::hash(content));
    data.query("INSERT INTO LOCAL_DATA_ITEM VALUES (1, 2, x'" + snapshot.data().toHex() + "')");
    // The 1 comes from the stored message; a server that believed the snapshot would report 0.
    EXPECT_THAT(unreadCountsOfAnn(), ElementsAre(1));
}

TEST_F(OldFiles, mayHoldAPictureThatFitsNoFrame)
{
    {
        const std::unique_ptr<Storage> storage = data.open();
        // One picture at the limit, one 60 bytes above and one 128 above. Their owners get the ids
        // 1, 2 and 3 in this order, which the checks below rely on. Only the first is called
        // "ann", since somebody has to be able to log in.
        for (const qsizetype size : {PictureLimit.max(), PictureLimit.max() + 60, PictureLimit.max() + 128}) {
            const User user =
                addUser(storage.get(), size == PictureLimit.max() ? "ann" : QString::number(size));
            storage->userPictureDao()->insertOrReplaceUserPicture(
                UserPicture::of(user.m_userId, QByteArray(size, 'x'), UserPictureProperties(), 5, 6));
        }
    }
    const std::unique_ptr<TestClient> anns = logInAnn();
    const auto statusOf = [&](qint64 userId) { return anns->ask<UserPictureRequest>(userId, 0ll).status(); };
    EXPECT_EQ(statusOf(1), PictureStatus::CreatedOrUpdated);
    EXPECT_EQ(statusOf(2), PictureStatus::CreatedOrUpdated);
    // The largest picture is reported as not found, and the request still gets a regular answer on
    // the same connection.
    EXPECT_EQ(statusOf(3), PictureStatus::StatusNotFound);
}
