// The real program on a disk that one client's upload can fill.
#include "client_server_protocol/messages/Rooms.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "support/Test.h"
#include "support/client/Transfers.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"

#include <QTemporaryDir>

using namespace client_server_protocol;

namespace {

// Gives each test a server on a disk of 24 MB, with a logged-in client, a room and a message on
// which files can be hung. The constant megabyte is the unit in which the tests fill that disk.
struct SmallDisk : testing::Test
{
    void SetUp() override
    {
        // The shell takes the storage path as $0 and mounts a small file system in memory over it.
        // Only the server, inside the namespace, sees that disk; the folder outside stays as it
        // was.
        const auto withSmallDisk = [&](const QStringList& command) {
            const char* script = R"(mount -t tmpfs -o size=24m none "$0" && exec "$@")";
            return QStringList{"--map-root-user", "--mount", "sh", "-c", script, storage.path()} + command;
        };
        if (Program("unshare", withSmallDisk({"true"})).waitForExit() != 0)
            GTEST_SKIP() << "This machine allows no mount namespaces.";

        server.emplace("unshare", withSmallDisk({TARNEL_SERVER, "--listen", "127.0.0.1:0", "--storage-dir",
                                                 storage.path(), "--create-admin", "--username", "root",
                                                 "--password", "secret"}));
        // The order is fixed: the room needs a client, and the message needs the room.
        logIn();
        roomId = client->ask<CreatePublicRoomRequest>("Films").createdRoomId();
        messageId = post("A long one").createdTextMessageId();
    }

    // Replaces the client by one with a new connection. Called again on a full disk, it shows that
    // a newcomer is let in as well.
    LoginResponseStatus logIn()
    {
        client.emplace(server->port());
        client->handshake();
        return client->ask<LoginRequest>("root", "secret", ClientType::Windows, "", false).status();
    }

    CreateTextMessageResponse post(const QString& text)
    {
        return client->ask<CreateTextMessageRequest>(roomId, 0, TextMessageType::Regular,
                                                     TextMarkupType::TextPlain, text, QByteArray());
    }

    // The deletion comes last. The login and the message must therefore succeed while the disk is
    // still full, before the deletion can free anything.
    void expectThatOthersGoOn()
    {
        EXPECT_EQ(logIn(), LoginResponseStatus::Success);
        EXPECT_FALSE(post("Who has filled the disk?").error().hasError());
        EXPECT_FALSE(client->ask<DeleteTextMessageRequest>(messageId).error().hasError());
    }

    const QTemporaryDir storage;
    const QByteArray megabyte = QByteArray(1024 * 1024, 'x');
    std::optional<ServerProgram> server;
    std::optional<TestClient> client;
    qint64 roomId = 0;
    qint64 messageId = 0;
};

} // namespace

TEST_F(SmallDisk, filledByAnUploadStillTakesMessagesAndDeletions)
{
    // Announces 100 MiB for a disk of 24, so the loop below must meet an error before the file is
    // complete.
    const qint64 id = beginUpload(*client, messageId, 100 * megabyte.size(), QByteArray(20, 'x'));
    qint64 size = 0;
    // The size accepted so far is the position of the next chunk: 0, then 1 MiB, then 2 MiB. A
    // refused chunk is not counted.
    while (sendChunk(*client, id, size, megabyte) == ChunkError::NoError)
        size += megabyte.size();
    // At least 11 chunks must have gone in, so the loop was not stopped by a refusal at the
    // beginning.
    EXPECT_GT(size, 10 * megabyte.size());
    expectThatOthersGoOn();
}

TEST_F(SmallDisk, filledByThumbnailsStillTakesMessagesAndDeletions)
{
    int count = 0;
    // Each call begins another attachment of the same message and gives it a thumbnail of 1 MiB.
    // The files themselves are never sent, so only the thumbnails use up the disk.
    const auto addThumbnail = [&] {
        const qint64 id = beginUpload(*client, messageId, "");
        return client->ask<SetAttachmentThumbnailRequest>(id, megabyte).error();
    };
    // Ends at the first thumbnail that does not fit. Its attachment is left as it is, and the
    // message must still be deletable.
    while (!addThumbnail().hasError())
        ++count;
    EXPECT_GT(count, 10);
    expectThatOthersGoOn();
}
