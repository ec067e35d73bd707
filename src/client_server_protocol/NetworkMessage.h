// A message between a client and the server, and its byte form. It does not change once it is built.
//
//     const QByteArray bytes = NudgeEvent(roomId, userId).toByteArray(Compression::Allowed);
//     const auto message = NetworkMessage::createWithin(NetworkMessage::MaxInflatedSize, bytes).value();
//     if (const auto* nudge = message ? message->as<NudgeEvent>() : nullptr)
//         ring(nudge->roomId());
//
// The classes stand in messages/, one header a family. Message.h says how one is declared.
#pragma once

#include "client_server_protocol/NetworkMessageType.h"

#include <memory>
#include <optional>

class ArgList;
class ArgReader;
class FieldLogger;
class ToStringHelper;

namespace client_server_protocol {

class FieldReader;
class FieldWriter;
class Request;
class Response;
class ResponseError;

// Whether the receiver has said in its handshake that it reads compressed messages.
enum class Compression { Forbidden, Allowed };

class NetworkMessage
{
public:
    virtual ~NetworkMessage() = default;

    // No compressed message is unpacked further: zlib packs a thousand bytes into one, and anybody may send
    // them. This is eight full frames.
    static constexpr qsizetype MaxInflatedSize = 64 * 1024 * 1024;

    // Takes the plain and the compressed form, from anybody. Bytes that make no message are logged and give
    // nullptr, never a null message. What unpacks to more than so many bytes gives nothing, but to the limit
    // above everything is read.
    static std::optional<std::unique_ptr<NetworkMessage>> createWithin(qsizetype maxInflatedSize,
                                                                       const QByteArray& bytes);
    // The same to that limit, for tests and tools.
    static std::unique_ptr<NetworkMessage> createFromByteArray(const QByteArray& bytes);
    static std::unique_ptr<NetworkMessage> createFromArgs(NetworkMessageType type, const ArgList& args);

    // How long the bytes say that they are when unpacked. Some clients take this for a hint, so it need not
    // be true.
    static qsizetype announcedSize(const QByteArray& bytes);

    // The answer to a request that is refused before a handler sees it: its response, if that has an item for
    // the error. For others, and for some old requests, nullptr: their senders expect a ServerErrorEvent.
    static std::unique_ptr<Response> createErrorResponse(const Request& request, const ResponseError& error);

    // What names a session where its id, which is a secret, must not be shown.
    static QByteArray userSessionIdHash(const QByteArray& userSessionId);

    NetworkMessageType type() const { return m_type; }

    // A null message is what a default constructor or a failed fromArgs gives.
    bool isNull() const { return m_isNull; }
    virtual bool isRequest() const { return false; }
    virtual bool isResponse() const { return false; }

    // Nullptr if the message is of another class.
    template<class Message>
    const Message* as() const
    {
        return m_type == Message::Type ? static_cast<const Message*>(this) : nullptr;
    }

    virtual std::unique_ptr<NetworkMessage> clone() const = 0;

    ArgList toArgs() const;
    QByteArray toByteArray(Compression compression) const;
    QString toString() const;

    // The order of magnitude of the plain byte form, for a small part of what making it would cost.
    qsizetype roughSize() const;

protected:
    NetworkMessage(NetworkMessageType type, bool isNull) : m_type(type), m_isNull(isNull) {}
    NetworkMessage(const NetworkMessage&) = default;
    NetworkMessage& operator=(const NetworkMessage&) = default;

    // Fills a new message. False, after a log line, when the list is of no use.
    [[nodiscard]] bool read(const ArgList& args);

    // What stands in front of the fields of a request or response: items in the list, pairs in the log text.
    virtual void writeHead(ArgList&) const {}
    virtual void readHead(ArgReader&) {}
    virtual ToStringHelper beginLogText() const;

    // Called when all fields are read. A message may adjust them to each other here, or say why it is
    // refused, which is then logged.
    virtual QString finishReading() { return QString(); }

    // True for the few messages that take whatever they are sent and log nothing.
    virtual bool isNeverRefused() const { return false; }

private:
    virtual void writeFields(FieldWriter& writer) const = 0;
    virtual void readFields(FieldReader& reader) = 0;
    virtual void logFields(FieldLogger& logger) const = 0;

    NetworkMessageType m_type;
    bool m_isNull;
};

} // namespace client_server_protocol
