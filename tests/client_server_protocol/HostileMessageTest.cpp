// What a stranger's message may cost, and what it must not bring into the log.
#include "client_server_protocol/Lists.h"
#include "client_server_protocol/messages/All.h"
#include "common/ReadBudget.h"
#include "support/LogCapture.h"
#include "support/Test.h"

using namespace client_server_protocol;
using namespace testing;
using namespace Qt::StringLiterals;
using Type = NetworkMessageType;

namespace {

// This relies on a serialized list being nothing but its items one after the other: the bytes of a
// one-item list, repeated, read as a list of that many empty records. A count of 0 gives no bytes.
QByteArray emptyRecords(qsizetype count)
{
    return listOf(QByteArray()).data().repeated(count);
}

// Entries of a map with the keys 0, 1, 2 and so on, each between the same other bytes.
QByteArray entries(qint64 count, const QByteArray& beforeKey, const QByteArray& afterKey)
{
    QByteArray bytes;
    // Each key goes in as its eight raw bytes, in the byte order of the machine. With nothing
    // before the key and one byte after it, an entry takes 9 bytes, so two entries take 18.
    for (qint64 key = 0; key < count; ++key)
        bytes.append(beforeKey).append(reinterpret_cast<const char*>(&key), sizeof(key)).append(afterKey);
    return bytes;
}

} // namespace

// Every builder runs with two sizes: 10'000 elements must still be read and 1'000'000 must be
// refused. A limit that is too strict fails here just like one that is too lax.
TEST(HostileMessage, isRefusedIfItsElementsWouldTakeFarMoreMemoryThanItsBytes)
{
    // Each makes a message with so many of the smallest elements.
    using Make = QByteArray (*)(int count);
    const Make cases[] = {
        [](int n) { return plainForm(Type::SearchUserResponse, listOf(7, emptyRecords(n))); },
        [](int n) { return plainForm(Type::ImportUsersRequest, listOf(7, emptyRecords(n))); },
        [](int n) { return plainForm(Type::AttachmentsResponse, listOf(7, emptyRecords(n))); },
        [](int n) {
            return plainForm(Type::TextMessageBundleResponse, listOf(7, emptyRecords(n), QByteArray()));
        },
        [](int n) {
            return plainForm(Type::UserSessionInfosResponse, listOf(7, QByteArray(), 1ll, emptyRecords(n)));
        },
        [](int n) { return plainForm(Type::ServerCrashReportsResponse, listOf(7, QStringList(n))); },
        [](int n) { return plainForm(Type::PresenceStatusChangedEvent, listOf(entries(n, "", hex("02")))); },
        [](int n) {
            return plainForm(Type::PingScoresResponse, listOf(7, entries(n, "", hex("0100 0100"))));
        },
        [](int n) { return plainForm(Type::PingTimesResponse, listOf(7)) + hex("0100 0100").repeated(n); },
        [](int n) {
            // The count stands in the list itself and has to match the entries behind it. An entry
            // is 1 + 8 + 5 = 14 bytes, so the large message has about 14 MB.
            return plainForm(Type::UserThumbnailsResponse, listOf(7, n))
                   + entries(n, hex("08"), hex("1800000000"));
        },
    };
    LogCapture log;
    for (const Make make : cases) {
        const auto modest = NetworkMessage::createFromByteArray(make(10'000));
        // This must be an ASSERT because the next check dereferences the message. The hex form of
        // the same message without elements tells which builder failed.
        ASSERT_TRUE(modest) << make(0).toHex().constData();
        EXPECT_FALSE(NetworkMessage::createFromByteArray(make(1'000'000)))
            << modest->type().name().toStdString();
        // The log is taken once per builder, so the three lines are the limit for both reads
        // together.
        EXPECT_LE(log.take().size(), 3);
    }
}

TEST(HostileMessage, costsAFewLogLinesHoweverManyOfItsValuesAreWrong)
{
    constexpr int Count = 1000;
    // The status 7 is an unknown number, and the properties are bytes that do not form a list.
    const QByteArray user =
        listOf(u"ann"_s, u""_s, qint8(7), false, hex("ff"), QList<qint64>(), QList<qint64>()).data();
    const QByteArray cases[] = {
        plainForm(Type::PresenceStatusChangedEvent, listOf(entries(Count, "", hex("80")))),
        plainForm(Type::ImportUsersRequest, listOf(7, listOf(user).data().repeated(Count))),
    };
    LogCapture log;
    for (const QByteArray& bytes : cases) {
        EXPECT_TRUE(NetworkMessage::createFromByteArray(bytes));
        // The count is exact, so a reader that stays silent about wrong values fails too. Unlike
        // too many elements, wrong values leave the message readable.
        EXPECT_EQ(log.take().size(), ReadBudget::MaxComplaints);
    }
}

TEST(HostileMessage, isPrintedInPartOnly)
{
    const QString text(1'000'000, 'x');
    LogCapture log;
    // Only the log matters here, so the results are dropped. Both reads share the limit of 10'000
    // characters, although each is given a text of a million.
    ServerErrorEvent::fromArgs(listOf(7, text));
    LogoutResponse::fromArgs(listOf(7, listOf(text).data()));
    EXPECT_LT(log.take().join('\n').size(), 10'000);

    EXPECT_LT(SearchUserRequest(7, text).toString().size(), 100'000);
    EXPECT_LT(LogoutResponse(7, ResponseError(text)).toString().size(), 100'000);
    EXPECT_LT(UsersToRoomsChartRequest(7, text.toLatin1()).toString().size(), 100'000);
    EXPECT_LT(TextMessagePagesResponse(7, 1, QList<EntityPage>(100'000)).toString().size(), 100'000);
    // The parentheses make a list of a million zeros; braces would make a list with one id. Even
    // at one digit per id, the full text would be ten times the limit.
    EXPECT_LT(AddUserToPublicRoomsResponse(7, QList<qint64>(1'000'000)).toString().size(), 100'000);
}

TEST(SecretInAMessage, isShownNeitherByTheMessageNorByAFailedRead)
{
    // Short enough for the text of a list to show all of its bytes.
    const QString secret = "Hush-77";
    const QByteArray key = secret.toLatin1();
    const auto showsSecret = [&](const QString& text) {
        // A byte array may be printed as text, as hex or as decimal numbers, so all three are
        // looked for. 72, 117 and 115 are the codes of the first three characters, which also
        // catches a list that is cut off after them.
        return text.contains(secret) || text.contains(key.toHex()) || text.contains("72, 117, 115");
    };
    SmtpServerOptions smtp;
    // The fields are set directly, so the null flag has to be cleared by hand for the record to
    // count as filled.
    smtp.m_isNull = false;
    smtp.m_password = secret;
    DirectoryServerOptions directory;
    directory.m_isNull = false;
    directory.m_adminPassword = secret;
    ServerPushNotificationOptions push = ServerPushNotificationOptions::defaultValue();
    push.m_isUseCustomPushOptionsForAndroid = true;
    push.m_customPushOptionsForAndroid = CustomPushOptionsForAndroid::of("", "", secret, "", secret, "", "");
    UserToImport user;
    user.m_isNull = false;
    user.m_password = secret;

    // The clones let messages of different classes share one array. A plain array can take over
    // the temporary pointers, whereas a vector built from such a list would have to copy them.
    const std::unique_ptr<NetworkMessage> messages[] = {
        LoginRequest(7, "ann", secret, ClientType::Web, secret, true).clone(),
        SetClientDeviceTokenRequest(7, secret).clone(),
        SetVoIPDeviceTokenRequest(7, secret).clone(),
        FirebaseOptionsResponse(7, push.toFirebaseOptions()).clone(),
        FirebaseOptionsChangedEvent(push.toFirebaseOptions()).clone(),
        SetServerPushNotificationOptionsRequest(7, push).clone(),
        LoginResponse(7, LoginResponseStatus::Success, key, 1, false).clone(),
        InitConnectionRequest(7, key).clone(),
        UdpCryptKeyChangedEvent(key).clone(),
        RenewWebApiAccessTokenResponse(7, key).clone(),
        SetPushNotificationEncryptionKeyRequest(7, key).clone(),
        CreateUserRequest(7, "ann", secret, {}).clone(),
        SetUserPasswordRequest(7, 1, secret, secret).clone(),
        ForceUserToChangeItsPasswordResponse(7, 1, secret).clone(),
        UserSelfRegistrationRequest(7, "ann", secret, "ann@example.org", secret).clone(),
        CheckEmailAddressVerificationCodeRequest(7, "ann", "ann@example.org", secret).clone(),
        ImportUsersRequest(7, {user}).clone(),
        SetSmtpServerOptionsRequest(7, smtp).clone(),
        SetDirectoryServerOptionsRequest(7, directory, true).clone(),
    };
    LogCapture log;
    for (const auto& message : messages) {
        SCOPED_TRACE(message->type().name().toStdString());
        EXPECT_FALSE(showsSecret(message->toString()));
        // The two items put in front shift the message's own ones, and a bool comes first, where
        // no class here expects it. The read therefore fails with the secret both at index 1 and
        // further back in the list.
        EXPECT_FALSE(NetworkMessage::createFromByteArray(plainForm(message->type(), listOf(true, secret))
                                                         + message->toArgs().data()));
        const QString lines = log.take().join('\n');
        // This shows that the refused list really was logged; without it, an empty log would pass
        // the next check.
        EXPECT_TRUE(lines.startsWith("Wrong args:"));
        EXPECT_FALSE(showsSecret(lines));
    }
}
