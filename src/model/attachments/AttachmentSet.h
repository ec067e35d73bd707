// Attachments, ascending by id.
#pragma once

#include "model/EntitySet.h"
#include "model/attachments/Attachment.h"

class AttachmentSet : public EntitySet<Attachment>
{
public:
    using EntitySet::EntitySet;
    using EntitySet::insert;

    void insert(const AttachmentSet& other)
    {
        for (const Attachment& attachment : other)
            insert(attachment);
    }

    Attachment findByAttachmentId(qint64 attachmentId) const { return find(attachmentId); }
    FlatSet<qint64> attachmentIds() const { return ids(); }
};
