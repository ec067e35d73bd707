// The base of what the engine announces, and visit, by which a listener picks the events that concern it.
#pragma once

#include "common/EnumValue.h"
#include "common/FieldList.h"

// The codes and names of all events. For every X there is a class in EngineEvents.h; a RESERVED code has only
// its name.
// clang-format off
#define ENGINE_EVENT_TYPES(X, RESERVED)                 \
    X(0, UserCreatedEngineEvent)                        \
    X(1, UserUpdatedEngineEvent)                        \
    X(2, UserDeletedEngineEvent)                        \
    RESERVED(3, UserPictureCreatedEngineEvent)          \
    X(4, UserPictureChangedEngineEvent)                 \
    X(5, UserPictureDeletedEngineEvent)                 \
    X(6, RoomCreatedEngineEvent)                        \
    X(7, RoomUpdatedEngineEvent)                        \
    X(8, RoomDeletedEngineEvent)                        \
    RESERVED(9, RoomPictureCreatedEngineEvent)          \
    X(10, RoomPictureUpdatedEngineEvent)                \
    X(11, RoomPictureDeletedEngineEvent)                \
    X(12, ChatHistoryClearedEngineEvent)                \
    X(13, UserToRoomRelationCreatedEngineEvent)         \
    X(14, UserToRoomRelationUpdatedEngineEvent)         \
    X(15, UserToRoomRelationDeletedEngineEvent)         \
    X(16, TextMessagesCreatedEngineEvent)               \
    X(17, TextMessagesUpdatedEngineEvent)               \
    X(18, TextMessageDeletedEngineEvent)                \
    X(19, AttachmentCreatedEngineEvent)                 \
    X(20, AttachmentUpdatedEngineEvent)                 \
    X(21, AttachmentDeletedEngineEvent)                 \
    X(22, AttachmentUploadTaskCreatedEngineEvent)       \
    X(23, AttachmentUploadTaskUpdatedEngineEvent)       \
    X(24, AttachmentUploadTaskDeletedEngineEvent)       \
    X(25, AttachmentDownloadTaskCreatedEngineEvent)     \
    X(26, AttachmentDownloadTaskUpdatedEngineEvent)     \
    X(27, AttachmentDownloadTaskDeletedEngineEvent)     \
    X(28, LocalDataItemCreatedEngineEvent)              \
    RESERVED(29, LocalDataItemUpdatedEngineEvent)       \
    X(30, LocalDataItemDeletedEngineEvent)              \
    X(31, ServerPropertyChangedEngineEvent)             \
    X(32, TextMessagesMarkedAsReadEngineEvent)
// clang-format on

class EngineEventType : public EnumValue<EngineEventType>
{
public:
#define EVENT_CODE(code, Name) Name = code,
#define EVENT_ROW(code, Name) {code, #Name},

    enum Value : qint8 { ENGINE_EVENT_TYPES(EVENT_CODE, EVENT_CODE) };
    static constexpr EnumRow rows[] = {ENGINE_EVENT_TYPES(EVENT_ROW, EVENT_ROW)};

#undef EVENT_CODE
#undef EVENT_ROW

    EngineEventType(Value value) : EnumValue(value) {}
};

// Tells what one operation of the engine has changed. It lives while the engine announces it; whoever needs
// its data later takes a copy.
class EngineEvent
{
public:
    virtual ~EngineEvent() = default;
    virtual QString toString() const = 0;
    EngineEventType type() const { return m_type; }

protected:
    explicit EngineEvent(EngineEventType type) : m_type(type) {}

private:
    EngineEventType m_type;
};

// Declares the class of an event by its fields, like EVENT does for messages.
// clang-format off
#define ENGINE_EVENT(Name, ...)                                                                           \
    class Name : public EngineEvent                                                                       \
    {                                                                                                     \
    public:                                                                                               \
        static constexpr EngineEventType::Value Type = EngineEventType::Name;                             \
        explicit Name(FIELD_PARAMETERS(__VA_ARGS__)) : EngineEvent(Type) FIELD_VALUES(__VA_ARGS__) {}     \
        QString toString() const override;                                                                \
        FIELD_LIST(__VA_ARGS__)                                                                           \
    }
// clang-format on

template<class Handler, class Event>
bool callIfMeant(const EngineEvent& event, const Handler& handler, void (Handler::*)(const Event&) const)
{
    if (event.type() != Event::Type)
        return false;
    handler(static_cast<const Event&>(event));
    return true;
}

// Calls the handler that takes this kind of event, if there is one:
//
//     visit(event,
//           [this](const RoomDeletedEngineEvent& event) { forget(event.roomId()); },
//           [this](const UserDeletedEngineEvent& event) { endSessions(event.userId()); });
template<class... Handlers>
void visit(const EngineEvent& event, const Handlers&... handlers)
{
    (callIfMeant(event, handlers, &Handlers::operator()) || ...);
}
