#include "storage/migration/V8Tables.h"

#include "model/attachments/Attachment.h"
#include "model/messages/TextMarkupType.h"
#include "model/rooms/UserToRoomRelation.h"
#include "model/settings/LocalDataItem.h"
#include "storage/migration/V8Blobs.h"
#include "storage/sqlite/SQLiteStatementWrapper.h"

namespace {

constexpr qint64 AdminRole = 1;

enum MembershipState { Moderator = 1, Archived = 2, Pinned = 4, Muted = 8 };

void convertUser(SQLiteStatementWrapper& from, SQLiteStatementWrapper& to)
{
    to.bindNextColumnsOf(from, 4);
    to.bind((from.nextInt64() & AdminRole) != 0);
    to.bind(V8Blobs::userPropsFromSerializedProfileFields(from.nextByteArray()).toByteArray());
    to.bindNextColumnsOf(from, 2);
}

void convertMembership(SQLiteStatementWrapper& from, SQLiteStatementWrapper& to)
{
    to.bindNextColumnsOf(from, 2);

    const qint32 state = from.nextInt32();
    UserToRoomRelationProperties properties;
    properties.m_isModerator = state & Moderator;
    properties.m_isArchived = state & Archived;
    properties.m_isPinned = state & Pinned;
    properties.m_isNotificationsMuted = state & Muted;
    to.bind(properties.toByteArray());
}

// The content types that v8 knew have kept their numbers.
qint32 markupTypeOf(qint32 contentType)
{
    const bool isKept = contentType >= TextMarkupType::TextHtml && contentType <= TextMarkupType::TextCode;
    return isKept ? contentType : TextMarkupType::TextPlain;
}

void convertMessage(SQLiteStatementWrapper& from, SQLiteStatementWrapper& to)
{
    to.bindNextColumnsOf(from, 4);

    const qint32 markupType = markupTypeOf(from.nextInt32());
    const QString text = from.nextString();
    TextMessageType type = TextMessageType::Regular;
    TextMessageProperties properties;
    properties.m_priority = TextMessagePriority::fromInt(from.nextInt32());
    V8Blobs::processSerializedTextMessageMetadata(from.nextByteArray(), &type, &properties);
    to.bind(qint32(type.value()));
    to.bind(markupType);
    to.bind(text);
    to.bind(properties.toByteArray());

    to.bindNextColumnsOf(from, 2);
}

void convertAttachment(SQLiteStatementWrapper& from, SQLiteStatementWrapper& to)
{
    to.bindNextColumnsOf(from, 7);
    from.nextBytesInPlace(); // the file's metadata has no place in v9
    to.bind(AttachmentProperties::of(from.nextBool()).toByteArray());
    to.bindNextColumnsOf(from, 2);
}

// Only messages had a creation time. The others get their last-modified time for it, hence that column twice.
// clang-format off
constexpr V8Table tables[] = {
    {"ID_COUNTER", "ENTITY_TYPE, NEXT_ENTITY_ID"},

    {"ROOM", "ROOM_ID, ROOM_TYPE, ROOM_NAME, NULL, LAST_MODIFIED_UTC_MILLIS, LAST_MODIFIED_UTC_MILLIS"},

    {"USER",
     "USER_ID, USER_NAME, PASSWORD_HASH, ACCOUNT_STATUS, USER_ROLES, PROFILE_FIELDS, "
     "LAST_MODIFIED_UTC_MILLIS, LAST_MODIFIED_UTC_MILLIS",
     convertUser},

    {"USER_TO_ROOM_RELATION", "USER_ID, ROOM_ID, STATE", convertMembership, "TRUE", /*keyColumnCount=*/2},

    {"USER_PICTURE", "USER_ID, USER_PICTURE_DATA, NULL, LAST_MODIFIED_UTC_MILLIS, LAST_MODIFIED_UTC_MILLIS"},

    {"TEXT_MESSAGE",
     "TEXT_MESSAGE_ID, USER_ID, ROOM_ID, PARENT_TEXT_MESSAGE_ID, CONTENT_TYPE, CONTENT, PRIORITY, METADATA, "
     "CREATED_UTC_MILLIS, LAST_MODIFIED_UTC_MILLIS",
     convertMessage},

    {"ATTACHMENT",
     "ATTACHMENT_ID, TEXT_MESSAGE_ID, ROOM_ID, ATTACHMENT_STATE, FILE_NAME, FILE_SIZE, FILE_CHECKSUM, "
     "FILE_METADATA, HAS_THUMBNAIL, LAST_MODIFIED_UTC_MILLIS, LAST_MODIFIED_UTC_MILLIS",
     convertAttachment},

    {"ATTACHMENT_DOWNLOAD_TASK", "ATTACHMENT_ID, FILE_PATH_NAME, STATE"},

    {"ATTACHMENT_UPLOAD_TASK", "ATTACHMENT_ID, FILE_PATH_NAME, STATE"},

    // The snapshot of the old cache (2) is left out, as the triggers that delete it in time are not copied.
    // So is everything that this server would take for a note of its own: of a room to delete, for example.
    {"LOCAL_DATA_ITEM", "LOCAL_DATA_ITEM_ID, DATA_TYPE, DATA", nullptr, "DATA_TYPE NOT BETWEEN 2 AND 10"},

    {"SERVER_PROPERTY", "TYPE, DATA"},
};
// clang-format on

} // namespace

static_assert(std::size(LocalDataItemDataType::rows) == 11, "A new type must not be copied from v8 either");

std::span<const V8Table> v8Tables()
{
    return tables;
}
