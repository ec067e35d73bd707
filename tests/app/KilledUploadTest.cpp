// The real program is killed in the middle of an upload, and started again.
#include "client_server_protocol/messages/Synchronisation.h"
#include "common/RandomUtil.h"
#include "support/Test.h"
#include "support/client/Transfers.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"
#include "support/storage/Entities.h"

using namespace client_server_protocol;

namespace {

// Gives each test a running server, a logged-in client and an empty message of Ann's to attach
// files to, and lets the test replace server and client halfway through an upload. The data folder
// outlives the restart, so whatever the second program knows of the upload comes from there.
// Attachment ids stay valid across the restart, while the connection and its login have to be made
// anew.
struct KilledUpload : testing::Test
{
    KilledUpload()
    {
        {
            const std::unique_ptr<Storage> storage = data.open();
            const User ann = addUser(storage.get(), "ann");
            messageId = addMessage(storage.get(), ann, addRoom(storage.get(), {ann}), "").m_textMessageId;
        }
        killAndRestart();
    }

    // Assigning through emplace destroys the old program before the new one is constructed, so two
    // never share the folder. In the fixture's constructor there is nothing to kill yet, and this
    // is simply the first start.
    void killAndRestart()
    {
        program.emplace(data.folder(), sslArgs);
        client.emplace(program->port());
        client->handshake(Compression::Forbidden);
        client->ask<LoginRequest>("ann", "ann", ClientType::Windows, "", false);
    }

    // By asking, since it may have happened before the client was there.
    [[nodiscard]] bool waitUntilReady(qint64 id)
    {
        const auto state = [&] {
            return client->ask<AttachmentsRequest>(PackedIdSet{id})
                .attachments()
                .findByAttachmentId(id)
                .m_attachmentState;
        };
        const AttachmentState ready = AttachmentState::ReadyForDownloadFromServerToClient;
        // The order matters: if the file is ready already, its verdict may have been announced
        // before this client logged in, and waiting for it would be in vain.
        return state() == ready || waitForVerdict(*client, id) == ready;
    }

    // Declared first because the certificate is written into its folder, and because members are
    // destroyed in reverse order: client and program go before the folder they use.
    TemporaryDatabase data;
    const SslArgs sslArgs = writeTestCertificate(data.folder());
    qint64 messageId = 0;
    std::optional<ServerProgram> program;
    std::optional<TestClient> client;
};

} // namespace

TEST_F(KilledUpload, goesOnWhereTheServerSaysItWas)
{
    constexpr qint64 ChunkSize = 100'000;
    const QByteArray content = RandomUtil::randomByteArray(20 * ChunkSize);
    const qint64 id = beginUpload(*client, messageId, content);
    // Only 19 of the 20 chunks are sent, so the upload cannot be complete when the kill comes,
    // however fast the server is.
    for (int i = 0; i < 19; ++i)
        client->send(
            AppendAttachmentChunkRequest(i, id, i * ChunkSize, content.sliced(i * ChunkSize, ChunkSize)));
    // Request ids count from 0, so the answer to id 4 confirms the fifth chunk. The others may or
    // may not have been handled by then.
    client->waitFor<AppendAttachmentChunkResponse>(
        [](const auto& response) { return response.requestId() == 4; });
    killAndRestart();

    const qint64 arrived = client->ask<AttachmentFileInfoRequest>(id).uploadedPartSize();
    // Five confirmed chunks make 500,000 bytes that must have survived. More is allowed, up to the
    // 1,900,000 that were sent.
    ASSERT_GE(arrived, 5 * ChunkSize);
    // Sends the whole remainder from the server's own offset: had 700,000 bytes arrived, this
    // would be one chunk of 1,300,000.
    EXPECT_EQ(sendChunk(*client, id, arrived, content.sliced(arrived)), ChunkError::NoError);
    EXPECT_TRUE(waitUntilReady(id));
    EXPECT_TRUE(download(*client, id) == content);
}

TEST_F(KilledUpload, isVerifiedWithoutTheClientsHelp)
{
    // A file of holes is quickly made, and its hash takes long enough for the kill to come first.
    constexpr qint64 Size = 512 << 20;
    const qint64 id = beginUpload(*client, messageId, Size, hex("5b088492c9f4778f409b7ae61477dec124c99033"));
    // An empty chunk makes the server create the file without any content. QFile::resize needs an
    // existing file and would fail otherwise.
    sendChunk(*client, id, 0, {});
    ASSERT_TRUE(
        QFile::resize(data.folder() + "/attachments/3d/a8/9ee273be13437e7ecf760f3fbd4dc0e8d1fe", Size));
    // Carries no bytes, but its offset equals the announced size of 536,870,912, which tells the
    // server that the upload is complete and leaves only the hash to be checked.
    EXPECT_EQ(sendChunk(*client, id, Size, {}), ChunkError::NoError);
    killAndRestart();
    EXPECT_TRUE(waitUntilReady(id));
}
