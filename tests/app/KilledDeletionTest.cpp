// The real program is killed in the middle of a deletion, and started again.
#include "client_server_protocol/messages/TextMessages.h"
#include "support/Test.h"
#include "support/Wait.h"
#include "support/client/Transfers.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"
#include "support/storage/Entities.h"

#include <QDir>

using namespace client_server_protocol;

// Writes a message with 50,000 attachments straight into the storage, starts the program on that
// folder, asks for the message's deletion and destroys the program as soon as rows begin to
// disappear. The counts taken while no program runs prove that the kill came midway, and the
// second start has to finish the work with no client asking for it.
TEST(KilledDeletion, ofAMessageWithManyFilesIsCarriedOutAfterTheStart)
{
    constexpr int FileCount = 50'000;
    const TemporaryDatabase data;
    const SslArgs sslArgs = writeTestCertificate(data.folder());
    qint64 messageId = 0;
    {
        // The scope closes this storage before the program opens the same database.
        const std::unique_ptr<Storage> storage = data.open();
        const User ann = addUser(storage.get(), "ann");
        const TextMessage message = addMessage(storage.get(), ann, addRoom(storage.get(), {ann}));
        for (int i = 0; i < FileCount; ++i)
            addAttachment(storage.get(), message);
        messageId = message.m_textMessageId;
    }
    const auto count = [&](const QString& table) {
        return data.query("SELECT COUNT (*) FROM " + table).value(0).toInt();
    };

    std::optional<ServerProgram> program(std::in_place, data.folder(), sslArgs);
    {
        TestClient client(program->port());
        client.handshake(Compression::Forbidden);
        client.ask<LoginRequest>("ann", "ann", ClientType::Windows, "", false);
        upload(client, messageId, "the last of them");
        // Without this the last check, that the folder is gone, could pass though nothing had been
        // removed.
        ASSERT_TRUE(QDir(data.folder() + "/attachments").exists());
        // Sent without waiting for the answer, since the kill has to come while the deletion is
        // still running.
        client.send(DeleteTextMessageRequest(1, messageId));
        ASSERT_TRUE(waitUntil([&] { return count("ATTACHMENT") < FileCount; }));
    }
    program.reset();
    ASSERT_GT(count("ATTACHMENT"), 0);
    ASSERT_EQ(count("TEXT_MESSAGE"), 1);

    program.emplace(data.folder(), sslArgs);
    EXPECT_TRUE(waitUntil([&] { return count("TEXT_MESSAGE") == 0; }));
    EXPECT_EQ(count("ATTACHMENT"), 0);
    EXPECT_TRUE(waitUntil([&] { return !QDir(data.folder() + "/attachments").exists(); }));
}
