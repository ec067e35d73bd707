// Every change that the engine announces. The usersToNotify of a deletion are those who could see what is
// gone: they are in the event because they cannot be looked up any more.
#pragma once

#include "engine/EngineEvent.h"
#include "model/attachments/Attachment.h"
#include "model/attachments/AttachmentDownloadTask.h"
#include "model/attachments/AttachmentUploadTask.h"
#include "model/messages/TextMessageSet.h"
#include "model/settings/LocalDataItem.h"
#include "model/settings/ServerProperty.h"
#include "model/users/User.h"

// Carries only the id, so a listener that needs more of the user has to look it up. A class
// declared here also needs its X row in ENGINE_EVENT_TYPES: the row gives the code for Type and
// the definition of toString.
ENGINE_EVENT(UserCreatedEngineEvent, (qint64, userId, .isHidden = true));
// The new state comes first, then the old one. Both have the same type, so the compiler accepts
// them swapped.
ENGINE_EVENT(UserUpdatedEngineEvent, (User, user, .isHidden = true), (User, oldUser, .isHidden = true));
// Two sets of the same type follow each other, attachment ids before user ids. Here too a swap
// would compile.
ENGINE_EVENT(UserDeletedEngineEvent, (qint64, userId),
             (FlatSet<qint64>, deletedAttachmentIds, .sizeAs = "size()"), (FlatSet<qint64>, usersToNotify));

// Announces a new picture as well.
ENGINE_EVENT(UserPictureChangedEngineEvent, (qint64, userId));
// An event of its own, since the id alone would not tell a listener whether there still is a
// picture.
ENGINE_EVENT(UserPictureDeletedEngineEvent, (qint64, userId));

ENGINE_EVENT(RoomCreatedEngineEvent, (qint64, roomId));
ENGINE_EVENT(RoomUpdatedEngineEvent, (qint64, roomId));
ENGINE_EVENT(RoomDeletedEngineEvent, (qint64, roomId),
             (FlatSet<qint64>, deletedAttachmentIds, .sizeAs = "size()"), (FlatSet<qint64>, usersToNotify));
// Has the same fields as the deletion of a room, yet a handler for one is not called for the
// other: visit compares the codes and not the fields.
ENGINE_EVENT(ChatHistoryClearedEngineEvent, (qint64, roomId),
             (FlatSet<qint64>, deletedAttachmentIds, .sizeAs = "size()"), (FlatSet<qint64>, usersToNotify));

// Announces a new picture as well.
ENGINE_EVENT(RoomPictureUpdatedEngineEvent, (qint64, roomId));
ENGINE_EVENT(RoomPictureDeletedEngineEvent, (qint64, roomId));

// In all three relation events the user comes before the room. Both are plain numbers, so only
// this order tells them apart.
ENGINE_EVENT(UserToRoomRelationCreatedEngineEvent, (qint64, userId), (qint64, roomId));
ENGINE_EVENT(UserToRoomRelationUpdatedEngineEvent, (qint64, userId), (qint64, roomId));
ENGINE_EVENT(UserToRoomRelationDeletedEngineEvent, (qint64, userId), (qint64, roomId),
             (FlatSet<qint64>, usersToNotify));

// One event covers a whole set, so isNewlyCreated holds for all messages in it.
ENGINE_EVENT(TextMessagesCreatedEngineEvent, (TextMessageSet, textMessages), (bool, isNewlyCreated));

// Of read marks others may hear later than the reader, who then is named here. 0 stands for everybody.
ENGINE_EVENT(TextMessagesUpdatedEngineEvent, (TextMessageSet, textMessages),
             (TextMessageSet, oldTextMessages), (qint64, onlyForUserId, .isHidden = true));
// Its code is 32 although it stands between 17 and 18. The order of these declarations has no
// effect.
ENGINE_EVENT(TextMessagesMarkedAsReadEngineEvent, (qint64, userId, .isHidden = true));
ENGINE_EVENT(TextMessageDeletedEngineEvent, (TextMessage, textMessage, .isHidden = true));

ENGINE_EVENT(AttachmentCreatedEngineEvent, (Attachment, attachment, .isHidden = true),
             (bool, isNewlyCreated, .isHidden = true));
// A change of state and a move to another message both arrive as this event. Comparing the message
// and room ids of the two attachments tells them apart.
ENGINE_EVENT(AttachmentUpdatedEngineEvent, (Attachment, attachment, .isHidden = true),
             (Attachment, oldAttachment, .isHidden = true));
// The record is already gone when this is announced, hence the id of its message. The same
// attachment id may come back at once in an AttachmentCreatedEngineEvent, when updateAttachment
// replaces the record.
ENGINE_EVENT(AttachmentDeletedEngineEvent, (qint64, attachmentId, .isHidden = true),
             (qint64, textMessageId, .isHidden = true));

ENGINE_EVENT(AttachmentUploadTaskCreatedEngineEvent, (AttachmentUploadTask, attachmentUploadTask),
             (Attachment, attachment));
ENGINE_EVENT(AttachmentUploadTaskUpdatedEngineEvent, (AttachmentUploadTask, attachmentUploadTask),
             (AttachmentUploadTask, oldAttachmentUploadTask));
// Not sent for a task that goes together with its attachment in deleteAttachmentByAttachmentId;
// there AttachmentDeletedEngineEvent is the only sign.
ENGINE_EVENT(AttachmentUploadTaskDeletedEngineEvent, (AttachmentUploadTask, deletedAttachmentUploadTask));

ENGINE_EVENT(AttachmentDownloadTaskCreatedEngineEvent, (AttachmentDownloadTask, attachmentDownloadTask),
             (Attachment, attachment));
ENGINE_EVENT(AttachmentDownloadTaskUpdatedEngineEvent, (AttachmentDownloadTask, attachmentDownloadTask),
             (AttachmentDownloadTask, oldAttachmentDownloadTask));
ENGINE_EVENT(AttachmentDownloadTaskDeletedEngineEvent,
             (AttachmentDownloadTask, deletedAttachmentDownloadTask));

ENGINE_EVENT(LocalDataItemCreatedEngineEvent, (LocalDataItem, localDataItem));
ENGINE_EVENT(LocalDataItemDeletedEngineEvent, (LocalDataItem, localDataItem));

ENGINE_EVENT(ServerPropertyChangedEngineEvent, (ServerProperty, serverProperty),
             (ServerProperty, oldServerProperty));
