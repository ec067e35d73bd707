// What handlers use that stands above the server, and so cannot be reached through it. Each outlives the
// processor's last request.
#pragma once

class AttachmentFileStorage;
class EmailAddressVerificationDataPool;
class LimitedPlaces;

struct HandlerServices
{
    AttachmentFileStorage* m_attachmentFileStorage = nullptr;
    EmailAddressVerificationDataPool* m_verificationCodes = nullptr;

    // These two are the processor's own.
    LimitedPlaces* m_directoryLogins = nullptr;
    LimitedPlaces* m_verificationMails = nullptr;
};
