// Who may attach, upload, change and download files.
#pragma once

#include "common/FlatSet.h"
#include "engine/permissions/Asker.h"

// Sending a file is one right; adding one to a message later is another, which includes that to edit it.
Permission mayAttachToNewTextMessage(const Asker& asker, qint64 roomId, bool isInDiscussion);
Permission mayAttachToExistingTextMessage(const Asker& asker, qint64 textMessageId);

// Every member who has either of those rights, whoever wrote the message.
Permission mayUploadAttachment(const Asker& asker, qint64 attachmentId);

Permission mayRenameOrDeleteAttachment(const Asker& asker, qint64 attachmentId);
Permission mayMoveAttachment(const Asker& asker, qint64 attachmentId, qint64 targetTextMessageId);

// Every member of its room. Of several attachments, the first that is denied is the answer.
Permission mayDownloadAttachment(const Asker& asker, qint64 attachmentId);
Permission mayDownloadAttachments(const Asker& asker, const FlatSet<qint64>& attachmentIds);
