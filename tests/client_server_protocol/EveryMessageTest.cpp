// What holds for all message classes alike.
#include "client_server_protocol/Lists.h"
#include "client_server_protocol/messages/All.h"
#include "support/LogCapture.h"
#include "support/Test.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

using Messages = std::vector<std::unique_ptr<NetworkMessage>>;

// Creates one default-constructed message of each type in the macro's list, so a type added there
// is tested here without further work. The vector takes over the raw pointers.
Messages nullMessages()
{
#define NEW_MESSAGE(code, Name) new Name,
    // The macro expands to one "new Name," for each type, which fills the array in the order of
    // the list. The expected lists of names below rely on that order.
    NetworkMessage* const messages[] = {NETWORK_MESSAGE_TYPES(NEW_MESSAGE)};
    return Messages(std::begin(messages), std::end(messages));
}

const ResponseError refusal("Permission denied.");

} // namespace

TEST(EveryMessage, isWrittenReadClonedAndPrinted)
{
    LogCapture log;
    for (const auto& message : nullMessages()) {
        const QString name = message->type().name();
        SCOPED_TRACE(name.toStdString());
        // A default-constructed message is null and so is its clone, but one that was read from
        // bytes is not, even if its items are the same.
        EXPECT_TRUE(message->isNull());
        EXPECT_EQ(message->isRequest(), name.endsWith("Request"));
        EXPECT_EQ(message->isResponse(), name.endsWith("Response"));
        EXPECT_TRUE(message->toString().startsWith(name + "["));
        EXPECT_TRUE(message->clone()->isNull());
        EXPECT_EQ(message->clone()->toString(), message->toString());

        const QByteArray bytes = message->toByteArray(Compression::Forbidden);
        const auto read = NetworkMessage::createFromByteArray(bytes);
        // The one type whose default values are refused when read. It has to leave the loop here,
        // as there is no copy to compare.
        if (message->as<SetMeetingDateTimeDurationRequest>()) {
            EXPECT_FALSE(read) << "a meeting needs a time";
            continue;
        }
        ASSERT_TRUE(read);
        // References to the base class, for which typeid gives the class of the object itself.
        const NetworkMessage& original = *message;
        const NetworkMessage& copy = *read;
        EXPECT_EQ(typeid(copy), typeid(original));
        EXPECT_FALSE(read->isNull());
        // Compares bytes, which covers the items whatever their types are.
        EXPECT_EQ(read->clone()->toByteArray(Compression::Forbidden), bytes);
    }
}

TEST(EveryMessage, isRefusedWithAMistypedFirstItem)
{
    QStringList accepted;
    for (const auto& message : nullMessages()) {
        ArgList args = message->toArgs();
        // The first item makes way for a double, and the others follow unchanged, so a refusal is
        // due to the type of that one item.
        args.removeAt(0);
        LogCapture log;
        if (NetworkMessage::createFromByteArray(plainForm(message->type(), listOf(1.5)) + args.data())) {
            accepted.append(message->type().name());
            EXPECT_THAT(log.take(), IsEmpty());
        } else {
            // A refusal logs two lines, of which the second names the class. An accepted message
            // must log nothing.
            EXPECT_THAT(log.take(),
                        ElementsAre(_, "Cannot create " + message->type().name() + " from QByteArray"));
        }
    }
    // These do not insist on their first item. A class that turns up here in addition has stopped
    // checking its own.
    EXPECT_THAT(accepted, ElementsAre("DataSyncRequiredEvent", "SimulateServerCrashRequest",
                                      "ClearStorageCacheRequest"));
}

// Records which classes can still be read when the sender does not know their last item. A class
// that leaves the list no longer understands such a peer, and one that joins it has become more
// lenient.
TEST(EveryMessage, isRefusedWithoutItsLastItemUnlessOlderPeersLeaveThatOut)
{
    LogCapture log;
    QStringList accepted;
    for (const auto& message : nullMessages()) {
        ArgList args = message->toArgs();
        // A message without items has nothing to remove and is not counted.
        if (args.removeLast() && NetworkMessage::createFromArgs(message->type(), args))
            accepted.append(message->type().name());
    }
    // TextMessagesInRoomRequest is missing: its older form lacks an item in the middle.
    EXPECT_THAT(
        accepted,
        ElementsAre("HandshakeRequest", "HandshakeResponse", "TcpPingRequest", "TcpPingResponse",
                    "LoginRequest", "LoginResponse", "PresenceStatusesRequest",
                    "UserPicturesChecksumResponse", "AppendAttachmentChunkResponse", "AttachmentChunkRequest",
                    "TypingStateBroadcast", "TextMessageSummaryChecksumsRequest", "TextMessagePagesRequest",
                    "AttachmentSummaryChecksumsRequest", "AttachmentPagesRequest", "CreateUserRequest",
                    "TextMessageCreatedEvent", "TextMessagesResponse", "TextMessageChangedEvent",
                    "ServerHealthResponse", "SimulateServerCrashRequest", "CreatePrivateRoomResponse",
                    "SetRoomArchivedRequest", "SetRoomPinnedRequest", "SetTextMessagesReadTimestampsRequest",
                    "SetRoomNotificationsMutedRequest", "ClearStorageCacheRequest"));
}

TEST(EveryResponse, carriesAnErrorUnlessItIsBare)
{
    LogCapture log;
    for (const auto& message : nullMessages()) {
        if (!message->isResponse())
            continue;
        // The first two items, where a response has its request id and its error, are replaced by
        // the id 7 and the refusal. The rest stays.
        ArgList rest = message->toArgs();
        rest.removeAt(0);
        rest.removeAt(0);
        const auto read = NetworkMessage::createFromByteArray(
            plainForm(message->type(), listOf(7, refusal.toByteArray())) + rest.data());
        // A bare response has another item in the second place, so it is either not read or does
        // not yield this text. That must agree with what hasErrorItem() says of the class.
        const bool carriesError =
            read && static_cast<const Response&>(*read).error().errorText() == refusal.errorText();
        EXPECT_EQ(carriesError, static_cast<const Response&>(*message).hasErrorItem())
            << message->type().name().toStdString();
    }
}

// The lists are what clients in the field know otherwise, and do not grow.
TEST(ErrorResponse, existsIfTheResponseHasAnItemForItButForSomeOldRequests)
{
    const Messages messages = nullMessages();
    // The names of the responses that can carry an error, collected first because the loop over
    // the requests looks them up.
    QStringList withErrorItem;
    for (const auto& message : messages) {
        if (message->isResponse() && static_cast<const Response&>(*message).hasErrorItem())
            withErrorItem.append(message->type().name());
    }

    // The exceptions in both directions: no response is created although its class has an item for
    // the error, or one is created although the class has none.
    QStringList refusedByAnEvent, answeredWithoutTheError;
    for (const auto& message : messages) {
        if (!message->isRequest())
            continue;
        const auto& request = static_cast<const Request&>(*message);
        const QString name = request.type().name();
        // "Request" has seven letters, so LoginRequest becomes LoginResponse.
        const QString responseName = name.chopped(7) + "Response";
        const auto response = NetworkMessage::createErrorResponse(request, refusal);
        // Collects a request if the two facts disagree. AttachmentChunkRequest gets no response
        // although AttachmentChunkResponse has the item, so it goes into the first list.
        // LoginRequest is answered by a response without the item and goes into the second.
        if (bool(response) != withErrorItem.contains(responseName))
            (response ? answeredWithoutTheError : refusedByAnEvent).append(name);
        if (!response)
            continue;
        EXPECT_EQ(response->type().name(), responseName);
        EXPECT_FALSE(response->isNull());
        // Holds for the second list too: the object knows its error even if its byte form has no
        // place for it.
        EXPECT_EQ(response->error().errorText(), refusal.errorText());
    }
    EXPECT_THAT(refusedByAnEvent,
                ElementsAre("AttachmentChunkRequest", "CreateUserRequest", "SetUserNameRequest",
                            "SetUserPasswordRequest", "AttachmentThumbnailRequest", "UserSessionInfosRequest",
                            "ForceUserToChangeItsPasswordRequest", "KeyFrameForScreenSharingRequiredRequest",
                            "DirectoryServerOptionsRequest", "SetDirectoryServerOptionsRequest",
                            "ServerPushNotificationOptionsRequest", "SetServerPushNotificationOptionsRequest",
                            "TestPushNotificationRequest", "SmtpServerOptionsRequest",
                            "SetSmtpServerOptionsRequest", "UserSelfRegistrationOptionsRequest",
                            "SetUserSelfRegistrationOptionsRequest", "ClearChatHistoryRequest",
                            "ImportUsersRequest", "SetAutoAddNewUsersToRoomRequest",
                            "SetCanUsersSelfAddToRoomRequest", "SetCanUsersSelfRemoveFromRoomRequest",
                            "ClonePublicRoomRequest", "MoveAttachmentToAnotherTextMessageRequest",
                            "SetUserPushNotificationOptionsRequest", "SetTelemetryEventsEnabledRequest",
                            "SetClientDeviceTokenRequest", "SetRoomPictureRequest", "WebClientOptionsRequest",
                            "SetWebClientOptionsRequest", "StartCallRequest", "AcceptCallRequest"));
    // The peer does not get the text of the error in these answers, so their other items must not
    // look like a success.
    EXPECT_THAT(answeredWithoutTheError,
                ElementsAre("TcpPingRequest", "LoginRequest", "InitConnectionRequest"));
}

TEST(ErrorResponse, repeatsTheRequestIdAndReportsNoSuccess)
{
    // Uses the response without a check, so it is meant for requests that get one.
    const auto answerTo = [](const Request& request) {
        return NetworkMessage::createErrorResponse(request, ResponseError("abc"))
            ->toByteArray(Compression::Forbidden);
    };

    // After the code come the id 42 (2a) and an item of ten bytes that wraps the error with its
    // text "abc" (616263). The last item is -1 in 64 bits, so no valid value is reported.
    EXPECT_EQ(answerTo(CreatePublicRoomRequest(42, "room")),
              hex("b500 062a000000 180a000000 02011a03000000616263 08ffffffffffffffff"));
    EXPECT_EQ(answerTo(InitConnectionRequest(42, QByteArray("id"))), hex("0600 062a000000 0203"));
    // Both numbers are zero, so the 1000 and the 5 of the request are not sent back as in a real
    // answer.
    EXPECT_EQ(answerTo(TcpPingRequest(42, 1000, 5)),
              hex("0400 062a000000 080000000000000000 080000000000000000"));
    // Compares the beginning, as more items follow: the id 0 of a default request, the same 0203
    // as in the answer to InitConnectionRequest, and an empty byte array.
    EXPECT_TRUE(answerTo(LoginRequest()).startsWith(hex("0800 0600000000 0203 1800000000")));
}
