// A database from before there were limits on what a client may have stored, in the real program.
#include "client_server_protocol/messages/Attachments.h"
#include "client_server_protocol/messages/Rooms.h"
#include "client_server_protocol/messages/TextMessageHistory.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "support/Test.h"
#include "support/server/ServerProgram.h"
#include "support/server/TestServer.h"

using namespace client_server_protocol;

namespace {

// Creates a message with five attachments through the real program, stops it, and overwrites their
// file names in the database with texts of 60 million characters. A second start must then cope
// with rows that no client could store today: the history request has to return every attachment
// with a shortened name, and the program's peak memory has to stay far below what the full names
// would take.
constexpr qint64 MiB = 1024 * 1024;

// Read whole, each of them took 180 MB.
constexpr int FileCount = 5;
// An SQL expression, put into the statement unquoted so that SQLite builds the text itself:
// 30,000,000 zero bytes, written as two hex digits each, give 60,000,000 characters "0".
constexpr char SixtyMillionCharacters[] = "hex(zeroblob(30000000))";

struct OldFileNames : testing::Test
{
    // Called twice on the same folder, the second time with the administrator already there. It
    // returns void because ASSERT_EQ needs that, and a failure here leaves only this method, not
    // the test.
    void launch()
    {
        program.emplace(data.folder(), sslArgs,
                        QStringList{"--create-admin", "--username", "root", "--password", "secret"});
        client.emplace(program->port());
        client->handshake();
        ASSERT_EQ(client->ask<LoginRequest>("root", "secret", ClientType::Windows, "", false).status(),
                  LoginResponseStatus::Success);
    }

    TemporaryDatabase data;
    const SslArgs sslArgs = writeTestCertificate(data.folder());
    std::optional<ServerProgram> program;
    std::optional<TestClient> client;
};

} // namespace

TEST_F(OldFileNames, ofAnyLengthLetTheServerStartAndServeTheirRoomInLittleMemory)
{
    launch();
    const qint64 roomId = client->ask<CreatePublicRoomRequest>("Archive").createdRoomId();
    const qint64 messageId = client
                                 ->ask<CreateTextMessageRequest>(roomId, 0, TextMessageType::Regular,
                                                                 TextMarkupType::TextPlain, "Files", "")
                                 .createdTextMessageId();
    for (int i = 0; i < FileCount; ++i)
        client->ask<CreateAttachmentRequest>(roomId, messageId, QString("%1.txt").arg(i), 1);
    // The program has to be gone before its rows are changed behind its back.
    program.reset();
    const auto state = AttachmentState::UploadFromClientToServerInProgress; // looked for at every start
    data.query(QString("UPDATE ATTACHMENT SET FILE_NAME = %1, ATTACHMENT_STATE = %2 WHERE ROOM_ID = %3")
                   .arg(SixtyMillionCharacters)
                   .arg(int(state))
                   .arg(roomId));

    launch();
    const auto history = client->ask<LatestTextMessagesInRoomRequest>(roomId, 0, 10);
    EXPECT_EQ(history.textMessages().size(), 1);
    EXPECT_EQ(history.attachments().size(), FileCount);
    // Of the 60,000,000 zeros the first 1,000 remain.
    for (const Attachment& attachment : history.attachments())
        EXPECT_EQ(attachment.m_fileName, QString(1000, '0'));
    // Five names at 180 MB each would come to 900 MB if read together. The peak covers the start
    // as well as the request.
    EXPECT_LT(program->peakResidentBytes() / MiB, 400);
}
