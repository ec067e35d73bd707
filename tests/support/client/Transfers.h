// The steps of an upload and of a download, as a client takes them.
//
//     const qint64 id = beginUpload(anns, message.m_textMessageId, bytes);
//     EXPECT_EQ(sendChunk(anns, id, 0, bytes), ChunkError::NoError);
//     EXPECT_EQ(waitForVerdict(bobs, id), AttachmentState::ReadyForDownloadFromServerToClient);
//     EXPECT_EQ(download(bobs, id), bytes);
#pragma once

#include "client_server_protocol/messages/AttachmentTransfer.h"
#include "client_server_protocol/messages/Attachments.h"
#include "support/client/TestClient.h"

using ChunkError = client_server_protocol::AppendAttachmentChunkError;

// Both make the attachment and set its checksum, and give its id.
qint64 beginUpload(TestClient& client, qint64 textMessageId, const QByteArray& content);
qint64 beginUpload(TestClient& client, qint64 textMessageId, qint64 fileSize, const QByteArray& checksum);

ChunkError sendChunk(TestClient& client, qint64 attachmentId, qint64 offset, const QByteArray& data);

// The state in which the client next hears that a verification has ended.
AttachmentState waitForVerdict(TestClient& client, qint64 attachmentId);

// All of the above, with one chunk.
qint64 upload(TestClient& client, qint64 textMessageId, const QByteArray& content);

// Chunk after chunk, until one is empty.
QByteArray download(TestClient& client, qint64 attachmentId, qint32 chunkLength = 100'000);
