// What a client can have stored. Packed, a text of megabytes costs him next to nothing; stored, it is paid
// for by everybody who reads it, and at every start.
#include "client_server_protocol/messages/All.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "gate/GateFixture.h"
#include "network_message_processor/HandlerTable.h"

using namespace organisation;
using namespace testing;

namespace {

// Runs the check with default options, which declare no limit. A type that holds a text then
// leaves the name "field" behind, and the pointer to it turns into true; for other types it stays
// null.
template<class T>
bool needsLimit(const T& value)
{
    SizeCheck check;
    check(value, "field", FieldOptions{});
    return check.m_fieldWithoutLimit;
}

// Puts a fresh request id in front, so that the tables below list nothing but the fields that
// matter.
template<class R, class... Fields>
std::shared_ptr<const Request> make(const Fields&... fields)
{
    return std::make_shared<R>(Request::nextRequestId(), fields...);
}

// Sends oversized values through real connections and then searches the database for them. A
// refusal alone would not prove that nothing was stored.
struct SizeLimits : GateFixture
{
    // The texts of all that comes back. Another message is answered afterwards, on the same connection.
    static QString answerTo(TestClient& client, const Request& request)
    {
        // Millions of equal letters shrink to very little when packed, so the request is cheap to
        // send even though its content is far over the limits.
        client.send(request, Compression::Allowed);
        QStringList texts;
        // A refusal can come as an error event or as the error text of a response, so both are
        // collected. Other events are passed over.
        for (const auto& answer : client.takeEverything()) {
            if (const auto* event = answer->as<ServerErrorEvent>())
                texts.append(event->explanation());
            else if (answer->isResponse())
                texts.append(static_cast<const Response&>(*answer).error().errorText());
        }
        // A response without an error contributes an empty text. Without this step, a success next
        // to a refusal would add a stray " / " to the result. What is left is "" if nothing was
        // refused, and two refusals stay visible as two.
        texts.removeAll(QString());
        return texts.join(" / ");
    }

    // The columns of the database that hold a value of more than a megabyte.
    QStringList largeColumns() const
    {
        // Table and column names are read from the database itself, so a column added later is
        // searched without a change here.
        QStringList found;
        for (const QString& table : database().query("SELECT name FROM sqlite_master WHERE type = 'table'")) {
            for (const QString& column :
                 database().query(QString("SELECT name FROM pragma_table_info('%1')").arg(table))) {
                // For a text, SQLite's length counts characters and stops at a zero character; for
                // a blob it counts bytes. The cast therefore measures what is really stored. An
                // empty table has a maximum of NULL, which ifnull turns into 0.
                const QStringList size = database().query(
                    QString("SELECT ifnull(max(length(CAST(%1 AS BLOB))), 0) FROM %2").arg(column, table));
                // The huge values have 8.5 million bytes, so a stored one is far above this
                // threshold, while ordinary test data stays far below.
                if (size.value(0).toLongLong() > 1'000'000)
                    found.append(table + '.' + column);
            }
        }
        return found;
    }

    // Must stand before hugeBytes, which is initialised from it. The letter takes one byte in
    // UTF-8, so both have the same size of 8.5 million bytes.
    const QString hugeText = QString(8'500'000, 'x');
    const QByteArray hugeBytes = hugeText.toUtf8();
};

} // namespace

TEST(SizeLimit, isDeclaredForEveryTextThatAClientCanSend)
{
    // Gathers all offenders before judging, so that one run names each message with its first
    // field that lacks a limit.
    QStringList forgotten;
// A default-constructed message is enough, because the check looks at how fields are declared and
// not at their content. A field counts if its message is a request or has an entry in the handler
// table. Messages that are neither may hold texts without a limit.
#define ADD_IF_FORGOTTEN(code, Name)                                                                         \
    if (const char* field = Name().checkSizes().m_fieldWithoutLimit;                                         \
        field && (std::derived_from<Name, Request> || HandlerTable::global().find(Name::Type)))              \
        forgotten.append(QString(#Name) + "::" + field);

    // The list of message types drives the macro, so a new type in that list is checked without
    // being added here.
    NETWORK_MESSAGE_TYPES(ADD_IF_FORGOTTEN)
    EXPECT_THAT(forgotten, IsEmpty()) << "Each needs a .limit where it is declared: see common/SizeLimit.h.";
}

TEST(SizeLimit, isNeededByWhateverHoldsATextHoweverDeep)
{
    // The values here are empty on purpose: the verdict depends on the type. An empty map from
    // numbers to lists of texts needs a limit just as a single text does, because the check goes
    // down through containers and structures.
    EXPECT_TRUE(needsLimit(QString()));
    EXPECT_TRUE(needsLimit(Secret<QByteArray>()));
    EXPECT_TRUE(needsLimit(QStringList()));
    EXPECT_TRUE(needsLimit(FlatSet<QString>()));
    EXPECT_TRUE(needsLimit(QMap<qint64, QStringList>()));
    EXPECT_TRUE(needsLimit(UserProperties()));
    EXPECT_TRUE(needsLimit(QList<UserToImport>()));
    EXPECT_TRUE(needsLimit(DirectoryFieldMapping()));

    // Numbers, sets of numbers and structures that hold no text are of bounded size or are not
    // what this check is about, so they must not raise a false alarm.
    EXPECT_FALSE(needsLimit(qint64()));
    EXPECT_FALSE(needsLimit(FlatSet<qint64>()));
    EXPECT_FALSE(needsLimit(RoomPermissions()));
    EXPECT_FALSE(needsLimit(UserPictureProperties()));
}

TEST(SizeLimit, isForAllThatAValueHolds)
{
    // The result of refusalOf is a null pointer for a value that fits, else the text given here.
    const SizeLimit limit(20, "Too much.");
    const auto profile = [](const QString& name, const QStringList& phoneNumbers) {
        UserProperties properties;
        properties.m_firstName = name;
        properties.m_phoneNumbers = phoneNumbers;
        return properties;
    };
    // The bound is inclusive: 20 characters pass, 21 do not.
    EXPECT_EQ(limit.refusalOf(QString(20, 'x')), nullptr);
    EXPECT_STREQ(limit.refusalOf(QString(21, 'x')), "Too much.");
    // Elements of a list cost something beyond their characters. The results fit a charge of 8 for
    // each: 10 for the name, 2 for the number and 8 make 20, which passes, and one more digit
    // makes 21. Three empty numbers come to 24, so a flood of empty entries is refused as well.
    EXPECT_EQ(limit.refusalOf(profile("0123456789", {"12"})), nullptr);
    EXPECT_STREQ(limit.refusalOf(profile("0123456789", {"123"})), "Too much.");
    EXPECT_STREQ(limit.refusalOf(profile("", {"", "", ""})), "Too much.");
    // PassedOn lets a text of any length through, because the handler is to judge it.
    EXPECT_EQ(SizeLimit(SizeLimit::PassedOn).refusalOf(QString(21, 'x')), nullptr);
}

// Each case names a user, a request and the exact text expected back. The users differ in rights,
// so that a request is refused for its size and not because its sender may not make it.
TEST_F(SizeLimits, areToldToTheSenderAndKeepTheDatabaseSmall)
{
    UserProperties profile;
    // The huge text is hidden at different depths: here as the second entry of a list, further
    // down as a value in a map and as one option among several. A limit that looked at the first
    // or the outermost text alone would miss them.
    profile.m_postalAddresses = {"Here", hugeText};
    SmtpServerOptions smtp;
    smtp.m_senderDisplayName = hugeText;
    DirectoryServerOptions directory = DirectoryServerOptions::defaultValue();
    directory.m_fieldMapping.insert(UserPropertyKey::Nickname, hugeText);
    ServerPushNotificationOptions push;
    push.m_customPushOptionsForAndroid = CustomPushOptionsForAndroid::of("", "", "", "", hugeText, "", "");
    const auto regular = TextMessageType::Regular;
    const auto plain = TextMarkupType::TextPlain;

    // clang-format off
    const std::tuple<qint64, std::shared_ptr<const Request>, QString> cases[] = {
        {Member, make<CreateAttachmentRequest>(Lobby, Note, hugeText, 9),         "File name is too long."},
        {Member, make<RenameAttachmentRequest>(NoteFile, hugeText),               "File name is too long."},
        {Member, make<SetAttachmentFileChecksumRequest>(NoteFile, hugeBytes),     "File checksum is too long."},
        {Member, make<SetAttachmentThumbnailRequest>(NoteFile, hugeBytes),        "Thumbnail is too large."},
        {Member, make<SetClientDeviceTokenRequest>(hugeText),                     "Device token is too long."},
        {Member, make<SetVoIPDeviceTokenRequest>(hugeText),                       "Device token is too long."},
        {Member, make<SetPushNotificationEncryptionKeyRequest>(hugeBytes),        "Encryption key is too long."},
        {Member, make<CreatePublicRoomRequest>(hugeText),                         "Room name is too long."},
        {Member, make<ClonePublicRoomRequest>(Lobby, hugeText),                   "Room name is too long."},
        {Moderator, make<RenamePublicRoomRequest>(Lobby, hugeText),               "Room name is too long."},
        {Moderator, make<SetRoomPictureRequest>(Lobby, hugeBytes, RoomPictureProperties()),
                                                                                  "Picture is too large."},
        {Member, make<CreateTextMessageRequest>(Lobby, 0, regular, plain, hugeText, QByteArray()),
                                                                                  "TextMessage is too large."},
        {Member, make<CreateTextMessageRequest>(Lobby, 0, regular, plain, "a", hugeBytes),
                                                                                  "TextMessage is too large."},
        {Member, make<UpdateTextMessageRequest>(Note, regular, plain, hugeText, QByteArray()),
                                                                                  "TextMessage is too large."},
        {Member, make<UpdateTextMessageRequest>(Note, regular, plain, "a", hugeBytes),
                                                                                  "TextMessage is too large."},
        {Member, make<SetUserProfileFieldsRequest>(Member, profile),              "Profile is too large."},
        {Administrator, make<CreateUserRequest>("new", "secret", profile),        "Profile is too large."},
        {Administrator, make<SetSmtpServerOptionsRequest>(smtp),                  "Settings are too large."},
        {Administrator, make<SetDirectoryServerOptionsRequest>(directory, true),  "Settings are too large."},
        {Administrator, make<SetServerPushNotificationOptionsRequest>(push),      "Settings are too large."},
    };
    // clang-format on
    for (const auto& [userId, request, refusal] : cases)
        EXPECT_EQ(answerTo(clientOf(userId), *request), refusal) << request->type().name().toStdString();
    // Searched once after all cases, so an oversized value that any of them left behind is found
    // here, by table and column.
    EXPECT_THAT(largeColumns(), IsEmpty());
}

// The fields that are declared to be judged by their handlers.
TEST_F(SizeLimits, keepTheDatabaseSmallAlsoWhereTheHandlerHasWordsOfItsOwn)
{
    // Open registration without mail verification, or the newcomer's requests would be turned away
    // before the length of their fields mattered.
    engine()->serverPropertyEngine()->setUserSelfRegistrationOptions(
        UserSelfRegistrationOptions::of(true, false));
    // An import takes a list, so the one user is wrapped in it; just the name and the password
    // vary.
    const auto entry = [](const QString& name, const QString& password) {
        return QList{UserToImport::of(name, password, UserStatus::Active, false, UserProperties(),
                                      FlatSet<qint64>(), FlatSet<qint64>())};
    };
    TestClient& admin = clientOf(Administrator);
    // This connection is not logged in, as registration and login are made by strangers.
    TestClient& newcomer = connectClient();
    // The pairs hold references, because three different clients take part and each request must
    // go out on the connection of its own. The answers are awaited but not compared, since these
    // handlers word their refusals themselves; what counts is the database afterwards.
    for (const auto& [client, request] :
         std::initializer_list<std::pair<TestClient&, std::shared_ptr<const Request>>>{
             {admin, make<CreateUserRequest>(hugeText, "secret", UserProperties())},
             {admin, make<CreateUserRequest>("new", hugeText, UserProperties())},
             {admin, make<ImportUsersRequest>(entry(hugeText, ""))},
             {admin, make<ImportUsersRequest>(entry("new", hugeText))},
             {admin, make<SetUserNameRequest>(Member, hugeText)},
             {admin, make<SetUserPasswordRequest>(Member, "", hugeText)},
             {clientOf(Member), make<SetTextMessageUserReactionRequest>(Note, hugeText)},
             {clientOf(Member), make<AppendAttachmentChunkRequest>(NoteFile, 0, hugeBytes)},
             {newcomer, make<UserSelfRegistrationRequest>(hugeText, "secret", "", "")},
             {newcomer, make<UserSelfRegistrationRequest>("new", hugeText, "", "")},
             {newcomer, make<LoginRequest>("member", "member", ClientType::Android, hugeText, false)},
         })
        answerTo(client, *request);
    EXPECT_THAT(largeColumns(), IsEmpty());
}
