// What handlers use that stands above the server, and so cannot be reached through it. Each outlives the
// processor's last request.
#pragma once

class AttachmentFileStorage;

struct HandlerServices
{
    AttachmentFileStorage* m_attachmentFileStorage = nullptr;
};
