#pragma once

// How a whole file has fared on its way into the storage, and the state in which that leaves its attachment.
enum class ImportResult {
    Ready,              // ReadyForDownloadFromServerToClient
    ChecksumMismatch,   // ChecksumVerificationOnServerSideMismatch
    CopyFailed,         // UploadFromClientToServerFailed
    VerificationFailed, // ChecksumVerificationOnServerSideFailed
    AttachmentDeleted,
};

// A source that is spent may become the stored file itself, which saves the copy. Nobody may change it then.
enum class ImportSource { NeededAgain, Spent };
