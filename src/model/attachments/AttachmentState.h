// How far the upload of an attachment has come. The server sets the states of its own verification and the
// last one; clients set the others.
#pragma once

#include "common/EnumValue.h"

class AttachmentState : public EnumValue<AttachmentState>
{
public:
    enum Value : qint8 {
        Initial = 1,
        ChecksumCalculationOnClientSideInProgress = 5,
        ChecksumCalculationOnClientSideFailed = 7,
        UploadFromClientToServerInProgress = 8,
        UploadFromClientToServerFailed = 9,
        ChecksumVerificationOnServerSideInProgress = 12,
        ChecksumVerificationOnServerSideMismatch = 13,
        ChecksumVerificationOnServerSideFailed = 14,
        ReadyForDownloadFromServerToClient = 15,
    };
    static constexpr EnumRow rows[] = {
        {Initial, "Initial"},
        {ChecksumCalculationOnClientSideInProgress, "ChecksumCalculationOnClientSideInProgress"},
        {ChecksumCalculationOnClientSideFailed, "ChecksumCalculationOnClientSideFailed"},
        {UploadFromClientToServerInProgress, "UploadFromClientToServerInProgress"},
        {UploadFromClientToServerFailed, "UploadFromClientToServerFailed"},
        {ChecksumVerificationOnServerSideInProgress, "ChecksumVerificationOnServerSideInProgress"},
        {ChecksumVerificationOnServerSideMismatch, "ChecksumVerificationOnServerSideMismatch"},
        {ChecksumVerificationOnServerSideFailed, "ChecksumVerificationOnServerSideFailed"},
        {ReadyForDownloadFromServerToClient, "ReadyForDownloadFromServerToClient"},
    };
    static constexpr const char* unknownNumberText = "Unexpected intValue:";

    constexpr AttachmentState(Value value = Initial) : EnumValue(value) {}

    bool isShowProgressToUserRequired() const
    {
        return value() == ChecksumCalculationOnClientSideInProgress
               || value() == UploadFromClientToServerInProgress
               || value() == ChecksumVerificationOnServerSideInProgress;
    }
};
