// How a client finds out which text messages and attachments changed while it was away. It compares one
// checksum for each room, then those of pages, then the times of the ids in a page, and last it asks for
// the entities themselves.
#pragma once

#include "client_server_protocol/Message.h"
#include "client_server_protocol/MessageValues.h"
#include "model/attachments/AttachmentSet.h"
#include "model/messages/TextMessageSet.h"
#include "model/sync/EntityIdRange.h"
#include "model/sync/EntityIdToLastModifiedMap.h"
#include "model/sync/EntityPage.h"

namespace client_server_protocol {

REQUEST(TextMessageSummaryChecksumsRequest,
        (qint32, textMessagesPerPage, .readIf = exactly<2>, .otherwise = 10));
BARE_RESPONSE(TextMessageSummaryChecksumsResponse, (RoomChecksums, roomIdToChecksumMap));

REQUEST(TextMessagePagesRequest, (qint64, roomId),
        (qint32, textMessagesPerPage, .readIf = exactly<3>, .otherwise = 10));
BARE_RESPONSE(TextMessagePagesResponse, (qint64, roomId), (EntityPageList, textMessagePages));

REQUEST(TextMessageIdToLastModifiedRequest, (qint64, roomId), (EntityIdRange, textMessageIdRange));
BARE_RESPONSE(TextMessageIdToLastModifiedResponse, (qint64, roomId),
              (EntityIdRange, requestedTextMessageIdRange),
              (EntityIdToLastModifiedMap, textMessageIdToLastModifiedMap));

REQUEST(TextMessagesRequest, (PackedIdSet, textMessageIds, .sizeAs = "size()"));
BARE_RESPONSE(TextMessagesResponse,
              (TextMessagesThatFit, textMessages, .hasEmptyItemAfter = true, .sizeAs = "size()"));

REQUEST(AttachmentSummaryChecksumsRequest,
        (qint32, attachmentsPerPage, .readIf = exactly<2>, .otherwise = 10));
BARE_RESPONSE(AttachmentSummaryChecksumsResponse, (RoomChecksums, roomIdToChecksumMap));

REQUEST(AttachmentPagesRequest, (qint64, roomId),
        (qint32, attachmentsPerPage, .readIf = exactly<3>, .otherwise = 10));
BARE_RESPONSE(AttachmentPagesResponse, (qint64, roomId, .initial = -1), (EntityPageList, attachmentPages));

REQUEST(AttachmentIdToLastModifiedRequest, (qint64, roomId), (EntityIdRange, attachmentIdRange));
BARE_RESPONSE(AttachmentIdToLastModifiedResponse, (qint64, roomId),
              (EntityIdRange, requestedAttachmentIdRange),
              (EntityIdToLastModifiedMap, attachmentIdToLastModifiedMap));

REQUEST(AttachmentsRequest, (PackedIdSet, attachmentIds, .sizeAs = "size()"));
BARE_RESPONSE(AttachmentsResponse, (AttachmentSet, attachments, .sizeAs = "size()"));

} // namespace client_server_protocol
