// The real program on a disk that one client's upload can fill.
#include "client_server_protocol/messages/Rooms.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "support/Test.h"
#include "support/client/Transfers.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"

#include <QTemporaryDir>

using namespace client_server_protocol;

TEST(SmallDisk, filledByAnUploadStillTakesMessagesAndDeletions)
{
    const QTemporaryDir storage;
    const auto withSmallDisk = [&](const QStringList& command) {
        const char* script = R"(mount -t tmpfs -o size=24m none "$0" && exec "$@")";
        return QStringList{"--map-root-user", "--mount", "sh", "-c", script, storage.path()} + command;
    };
    if (Program("unshare", withSmallDisk({"true"})).waitForExit() != 0)
        GTEST_SKIP() << "This machine allows no mount namespaces.";

    ServerProgram server(
        "unshare", withSmallDisk({TARNEL_SERVER, "--listen", "127.0.0.1:0", "--storage-dir", storage.path(),
                                  "--create-admin", "--username", "root", "--password", "secret"}));
    TestClient client(server.port());
    client.handshake();
    client.ask<LoginRequest>("root", "secret", ClientType::Windows, "", false);
    const qint64 roomId = client.ask<CreatePublicRoomRequest>("Films").createdRoomId();
    const auto post = [&](const QString& text) {
        return client.ask<CreateTextMessageRequest>(roomId, 0, TextMessageType::Regular,
                                                    TextMarkupType::TextPlain, text, QByteArray());
    };
    const qint64 messageId = post("A long one").createdTextMessageId();

    const QByteArray chunk(1024 * 1024, 'x');
    const qint64 attachmentId = beginUpload(client, messageId, 100 * chunk.size(), QByteArray(20, 'x'));
    qint64 size = 0;
    while (sendChunk(client, attachmentId, size, chunk) == ChunkError::NoError)
        size += chunk.size();
    EXPECT_GT(size, 10 * chunk.size());

    EXPECT_FALSE(post("Who has filled the disk?").error().hasError());
    EXPECT_FALSE(client.ask<DeleteTextMessageRequest>(messageId).error().hasError());
}
