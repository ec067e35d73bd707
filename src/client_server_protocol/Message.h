// Each of these lines declares a message class. Its constructors, getters, byte form and log text follow
// from its fields, which are given in the order in which they are sent:
//
//     REQUEST(CreateRoomRequest, (QString, roomName));
//     RESPONSE(CreateRoomResponse, (qint64, createdRoomId, .initial = -1));
//     EVENT(RoomCreatedEvent, (qint64, roomId), (QString, roomName));
//
// The class's name must stand in the table of message types. Events, broadcasts and commands are all
// declared with EVENT. A BARE_RESPONSE does not send its error.
// A message that needs members of its own is written as a class, with REQUEST_FIELDS and so on as the
// first thing in it. common/FieldList.h has the options of a field. In what a client sends, every text needs
// a `.limit`: see common/SizeLimit.h.
#pragma once

#include "client_server_protocol/Request.h"
#include "client_server_protocol/Response.h"
#include "client_server_protocol/SizeCheck.h"
#include "common/FieldList.h"
#include "common/Secret.h"

// clang-format off
#define REQUEST(Name, ...) \
    class Name : public Request { REQUEST_FIELDS(Name __VA_OPT__(, ) __VA_ARGS__) }
#define RESPONSE(Name, ...) \
    class Name : public Response { RESPONSE_FIELDS(Name __VA_OPT__(, ) __VA_ARGS__) }
#define BARE_RESPONSE(Name, ...) \
    class Name : public BareResponse { BARE_RESPONSE_FIELDS(Name __VA_OPT__(, ) __VA_ARGS__) }
#define EVENT(Name, ...) \
    class Name : public NetworkMessage { EVENT_FIELDS(Name, __VA_ARGS__) }

#define REQUEST_FIELDS(Name, ...)                                                                         \
public:                                                                                                   \
    Name() : Request(NetworkMessageType::Name) {}                                                         \
    explicit Name(qint32 requestId __VA_OPT__(, ) FIELD_PARAMETERS(__VA_ARGS__))                          \
        : Request(NetworkMessageType::Name, requestId) FIELD_VALUES(__VA_ARGS__)                          \
    {                                                                                                     \
    }                                                                                                     \
    MESSAGE_FUNCTIONS(Name)                                                                               \
    FIELD_LIST(__VA_ARGS__)

#define RESPONSE_FIELDS(Name, ...) ANY_RESPONSE_FIELDS(Name, Response __VA_OPT__(, ) __VA_ARGS__)
#define BARE_RESPONSE_FIELDS(Name, ...) ANY_RESPONSE_FIELDS(Name, BareResponse __VA_OPT__(, ) __VA_ARGS__)

#define ANY_RESPONSE_FIELDS(Name, Base, ...)                                                              \
public:                                                                                                   \
    Name() : Base(NetworkMessageType::Name) {}                                                            \
    Name(qint32 requestId, const ResponseError& error)                                                    \
        : Base(NetworkMessageType::Name, requestId, error)                                                \
    {                                                                                                     \
    }                                                                                                     \
    explicit Name(qint32 requestId __VA_OPT__(, ) FIELD_PARAMETERS(__VA_ARGS__))                          \
        : Base(NetworkMessageType::Name, requestId, ResponseError()) FIELD_VALUES(__VA_ARGS__)            \
    {                                                                                                     \
    }                                                                                                     \
    __VA_OPT__(Name(qint32 requestId, const ResponseError& error, FIELD_PARAMETERS(__VA_ARGS__))          \
                   : Base(NetworkMessageType::Name, requestId, error) FIELD_VALUES(__VA_ARGS__)           \
               {                                                                                          \
               })                                                                                         \
    MESSAGE_FUNCTIONS(Name)                                                                               \
    FIELD_LIST(__VA_ARGS__)

#define EVENT_FIELDS(Name, ...)                                                                           \
public:                                                                                                   \
    Name() : NetworkMessage(NetworkMessageType::Name, true) {}                                            \
    explicit Name(FIELD_PARAMETERS(__VA_ARGS__))                                                          \
        : NetworkMessage(NetworkMessageType::Name, false) FIELD_VALUES(__VA_ARGS__)                       \
    {                                                                                                     \
    }                                                                                                     \
    MESSAGE_FUNCTIONS(Name)                                                                               \
    FIELD_LIST(__VA_ARGS__)

// What is only declared here is defined for all classes at once, in impl/: that keeps these headers light.
#define MESSAGE_FUNCTIONS(Name)                                                                           \
    static constexpr NetworkMessageType::Value Type = NetworkMessageType::Name;                           \
                                                                                                          \
    template<class = void> /* compiled only where it is called */                                         \
    static Name fromArgs(const ArgList& args)                                                             \
    {                                                                                                     \
        Name message;                                                                                     \
        return message.read(args) ? message : Name();                                                     \
    }                                                                                                     \
    template<class = void>                                                                                \
    SizeCheck checkSizes() const                                                                          \
    {                                                                                                     \
        SizeCheck check;                                                                                  \
        eachField(*this, check);                                                                          \
        return check;                                                                                     \
    }                                                                                                     \
    std::unique_ptr<NetworkMessage> clone() const override;                                               \
                                                                                                          \
private:                                                                                                  \
    void writeFields(FieldWriter& writer) const override;                                                 \
    void readFields(FieldReader& reader) override;                                                        \
    void logFields(FieldLogger& logger) const override;
// clang-format on
