// Reading the messages of rooms as the user scrolls, and telling which of them he has read.
#pragma once

#include "client_server_protocol/Message.h"
#include "client_server_protocol/MessageValues.h"
#include "model/attachments/AttachmentSet.h"
#include "model/messages/TextMessageSet.h"
#include "model/sync/IdToTimeMap.h"

namespace client_server_protocol {

// One page of messages beside a boundary message, which is not among them. A parent id of 0 pages the room
// itself. Older clients leave the parent out, so their lists have five items.
REQUEST(TextMessagesInRoomRequest, (qint64, roomId), (qint64, parentTextMessageId, .readIf = anyBut<5>),
        (qint64, boundaryTextMessageId), (qint32, maxTextMessagesLimit), (MessageFetchDirection, direction));
BARE_RESPONSE(TextMessagesInRoomResponse, (qint64, roomId), (qint64, parentMessageId),
              (TextMessageSet, textMessages, .sizeAs = "size()"),
              (AttachmentSet, attachments, .sizeAs = "size()"),
              (CommentCounts, commentCountByMessageId, .sizeAs = "size()"));

REQUEST(LatestTextMessagesInRoomRequest, (qint64, roomId), (qint64, greaterThanTextMessageId),
        (qint32, maxTextMessagesLimit));
BARE_RESPONSE(LatestTextMessagesInRoomResponse, (qint64, roomId),
              (TextMessageSet, textMessages, .hasEmptyItemAfter = true, .sizeAs = "size()"),
              (AttachmentSet, attachments, .sizeAs = "size()"));

REQUEST(TextMessageBundleRequest, (MinTextMessageIds, roomIdToMinTextMessageIdMap));
BARE_RESPONSE(TextMessageBundleResponse, (TextMessageSet, textMessages, .sizeAs = "size()"),
              (AttachmentSet, attachments, .sizeAs = "size()"));

// When each of the messages was read. Without times, it was now.
class SetTextMessagesReadTimestampsRequest : public Request
{
    REQUEST_FIELDS(SetTextMessagesReadTimestampsRequest, (QList<qint64>, textMessageIds, .sizeAs = "size()"),
                   (QList<qint64>, readTimestamps, .readIf = atLeast<3>, .sizeAs = "size()"))

    // A few packed kilobytes can name an id a million times. It counts once, with its last time.
    QString finishReading() override
    {
        if (m_readTimestamps.isEmpty()) {
            FlatSet<qint64>::sortAndRemoveDuplicates(&m_textMessageIds);
            return QString();
        }
        if (m_readTimestamps.size() != m_textMessageIds.size())
            return "Wrong readTimestamps size";

        QList<IdAndTime> marks(m_textMessageIds.size());
        std::ranges::transform(m_textMessageIds, m_readTimestamps, marks.begin(),
                               [](qint64 id, qint64 utcMillis) {
                                   return IdAndTime{id, utcMillis};
                               });
        const IdToTimeMap timeById(std::move(marks));
        m_textMessageIds = timeById.keys();
        m_readTimestamps.resize(timeById.size());
        std::ranges::transform(timeById, m_readTimestamps.begin(), &IdAndTime::utcMillis);
        return QString();
    }
};
RESPONSE(SetTextMessagesReadTimestampsResponse);

} // namespace client_server_protocol
