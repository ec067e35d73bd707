#pragma once

// How a whole file has fared on its way into the storage, and the state in which that leaves its attachment.
enum class ImportResult {
    Ready,              // ReadyForDownloadFromServerToClient
    ChecksumMismatch,   // ChecksumVerificationOnServerSideMismatch
    CopyFailed,         // UploadFromClientToServerFailed
    VerificationFailed, // ChecksumVerificationOnServerSideFailed
    AttachmentDeleted,
};
