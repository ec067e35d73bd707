// The files of attachments travel in chunks. An upload may be resumed: the client first asks how much of
// the file the server has.
#pragma once

#include "client_server_protocol/Message.h"

namespace client_server_protocol {

class AppendAttachmentChunkError : public EnumValue<AppendAttachmentChunkError>
{
public:
    enum Value : qint8 {
        NoError,
        AttachmentNotFoundByAttachmentIdError,
        WrongAttachmentStateError,
        WrongChunkOffsetError,
        ChunkDataTooLongError,
        FileWriteError,
        UnknownError,
    };
    static constexpr EnumRow rows[] = {
        {NoError, "NoError"},
        {AttachmentNotFoundByAttachmentIdError, "AttachmentNotFoundByAttachmentIdError"},
        {WrongAttachmentStateError, "WrongAttachmentStateError"},
        {WrongChunkOffsetError, "WrongChunkOffsetError"},
        {ChunkDataTooLongError, "ChunkDataTooLongError"},
        {FileWriteError, "FileWriteError"},
        {UnknownError, "UnknownError"},
    };

    AppendAttachmentChunkError(Value value = NoError) : EnumValue(value) {}
};

REQUEST(AttachmentFileInfoRequest, (qint64, attachmentId));
BARE_RESPONSE(AttachmentFileInfoResponse, (qint64, attachmentId), (bool, isFileExistOnServer),
              (qint64, uploadedPartSize));

// A chunk must not reach beyond the announced size of its file, which the storage knows.
REQUEST(AppendAttachmentChunkRequest, (qint64, attachmentId), (qint64, chunkOffset),
        (QByteArray, chunkData, .sizeAs = "size()", .limit = SizeLimit::JudgedByHandler));
BARE_RESPONSE(AppendAttachmentChunkResponse, (qint64, attachmentId, .hasEmptyItemBefore = true),
              (AppendAttachmentChunkError, result, .readIf = atLeast<4>, .label = "m_error.name()"));

REQUEST(AttachmentChunkRequest, (qint64, attachmentId), (qint64, dataChunkOffset),
        (qint32, dataChunkLength, .readIf = atLeast<4>, .otherwise = 1024000));
RESPONSE(AttachmentChunkResponse, (qint64, attachmentId), (qint64, offset),
         (QByteArray, data, .sizeAs = "size()"));

// How far the server is with a file, and how far the sender is with its checksum.
EVENT(AttachmentUploadProgressEvent, (qint64, attachmentId), (qint64, numberOfBytesDone));
EVENT(AttachmentChecksumCalculationProgressBroadcast, (qint64, attachmentId), (qint64, numberOfBytesDone));

} // namespace client_server_protocol
