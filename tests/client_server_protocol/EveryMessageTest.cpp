// What holds for all message classes alike.
#include "client_server_protocol/Lists.h"
#include "client_server_protocol/messages/All.h"
#include "support/LogCapture.h"
#include "support/Test.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

using Messages = std::vector<std::unique_ptr<NetworkMessage>>;

Messages nullMessages()
{
#define NEW_MESSAGE(code, Name) new Name,
    NetworkMessage* const messages[] = {NETWORK_MESSAGE_TYPES(NEW_MESSAGE)};
    return Messages(std::begin(messages), std::end(messages));
}

const ResponseError refusal("Permission denied.");

} // namespace

TEST(EveryMessage, isWrittenReadClonedAndPrinted)
{
    const Messages messages = nullMessages();
    ASSERT_EQ(messages.size(), 320u);
    LogCapture log;

    for (const auto& message : messages) {
        const QString name = message->type().name();
        SCOPED_TRACE(name.toStdString());
        EXPECT_TRUE(message->isNull());
        EXPECT_EQ(message->isRequest(), name.endsWith("Request"));
        EXPECT_EQ(message->isResponse(), name.endsWith("Response"));
        EXPECT_TRUE(message->toString().startsWith(name + "["));
        EXPECT_TRUE(message->clone()->isNull());
        EXPECT_EQ(message->clone()->toString(), message->toString());

        const QByteArray bytes = message->toByteArray(Compression::Forbidden);
        const auto read = NetworkMessage::createFromByteArray(bytes);
        if (message->as<SetMeetingDateTimeDurationRequest>()) {
            EXPECT_FALSE(read) << "a meeting needs a time";
            continue;
        }
        ASSERT_TRUE(read);
        const NetworkMessage& original = *message;
        const NetworkMessage& copy = *read;
        EXPECT_EQ(typeid(copy), typeid(original));
        EXPECT_FALSE(read->isNull());
        EXPECT_EQ(read->clone()->toByteArray(Compression::Forbidden), bytes);
    }
}

TEST(EveryMessage, isRefusedWithAMistypedFirstItem)
{
    QStringList accepted;
    for (const auto& message : nullMessages()) {
        ArgList args = message->toArgs();
        args.removeAt(0);
        LogCapture log;
        if (NetworkMessage::createFromByteArray(plainForm(message->type(), listOf(1.5)) + args.data())) {
            accepted.append(message->type().name());
            EXPECT_THAT(log.take(), IsEmpty());
        } else {
            EXPECT_THAT(log.take(),
                        ElementsAre(_, "Cannot create " + message->type().name() + " from QByteArray"));
        }
    }
    EXPECT_THAT(accepted, ElementsAre("DataSyncRequiredEvent", "SimulateServerCrashRequest",
                                      "ClearStorageCacheRequest"));
}

TEST(EveryMessage, isRefusedWithoutItsLastItemUnlessOlderPeersLeaveThatOut)
{
    LogCapture log;
    QList<int> accepted;
    for (const auto& message : nullMessages()) {
        ArgList args = message->toArgs();
        if (args.removeLast() && NetworkMessage::createFromArgs(message->type(), args))
            accepted.append(message->type().value());
    }
    // 376 is missing: its older form lacks an item in the middle.
    EXPECT_THAT(accepted, ElementsAre(1, 2, 3, 4, 7, 8, 14, 18, 40, 42, 52, 55, 57, 61, 63, 90, 119, 121, 122,
                                      144, 157, 187, 188, 210, 232, 241, 383));
}

TEST(EveryResponse, carriesAnErrorUnlessItIsBare)
{
    LogCapture log;
    QList<int> bare;
    for (const auto& message : nullMessages()) {
        if (!message->isResponse())
            continue;
        ArgList rest = message->toArgs();
        rest.removeAt(0);
        rest.removeAt(0);
        const auto read = NetworkMessage::createFromByteArray(
            plainForm(message->type(), listOf(7, refusal.toByteArray())) + rest.data());
        if (!read || static_cast<const Response&>(*read).error().errorText() != refusal.errorText())
            bare.append(message->type().value());
    }
    EXPECT_THAT(bare, ElementsAreArray({4,   6,   8,   15,  18,  20,  40,  56,  58,  60,  62,  64,
                                        66,  77,  93,  97,  100, 113, 115, 121, 144, 148, 150, 152,
                                        164, 168, 207, 209, 213, 237, 244, 258, 294, 307, 342, 349,
                                        351, 353, 355, 377, 379, 384, 386, 390, 399, 406, 408}));
}

TEST(ErrorResponse, existsForTheRequestsWhoseSendersExpectOne)
{
    QList<int> answered;
    for (const auto& message : nullMessages()) {
        const auto response =
            message->isRequest()
                ? NetworkMessage::createErrorResponse(static_cast<const Request&>(*message), refusal)
                : nullptr;
        if (!response)
            continue;
        answered.append(message->type().value());
        EXPECT_EQ(response->type().name(), message->type().name().chopped(7) + "Response");
        EXPECT_FALSE(response->isNull());
        EXPECT_EQ(response->error().errorText(), refusal.errorText());
    }
    EXPECT_THAT(answered,
                ElementsAreArray({1,   3,   7,   9,   74,  78,  137, 157, 159, 172, 174, 176, 178, 180, 182,
                                  184, 186, 188, 190, 192, 194, 198, 200, 202, 210, 223, 225, 227, 229, 232,
                                  234, 238, 241, 245, 248, 251, 254, 259, 261, 264, 266, 268, 270, 272, 274,
                                  276, 278, 280, 282, 284, 288, 295, 298, 300, 302, 308, 372, 381, 419}));
}

TEST(ErrorResponse, repeatsTheRequestIdAndReportsNoSuccess)
{
    const auto answerTo = [](const Request& request) {
        return NetworkMessage::createErrorResponse(request, ResponseError("abc"))
            ->toByteArray(Compression::Forbidden);
    };

    EXPECT_EQ(answerTo(CreatePublicRoomRequest(42, "room")),
              hex("b500 062a000000 180a000000 02011a03000000616263 08ffffffffffffffff"));
    EXPECT_EQ(answerTo(InitConnectionRequest(42, QByteArray("id"))), hex("0600 062a000000 0203"));
    EXPECT_EQ(answerTo(TcpPingRequest(42, 1000, 5)),
              hex("0400 062a000000 080000000000000000 080000000000000000"));
    EXPECT_TRUE(answerTo(LoginRequest()).startsWith(hex("0800 0600000000 0203 1800000000")));
}
