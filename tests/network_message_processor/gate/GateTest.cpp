// The gate's rules of its own, and what it logs.
#include "GateFixture.h"
#include "client_server_protocol/messages/Attachments.h"
#include "client_server_protocol/messages/Invitations.h"
#include "client_server_protocol/messages/Rooms.h"
#include "client_server_protocol/messages/ServerOptions.h"
#include "client_server_protocol/messages/Sessions.h"
#include "client_server_protocol/messages/Users.h"
#include "engine/messages/TextMessageEngine.h"
#include "network_message_processor/gate/SpecialRules.h"

namespace organisation {
namespace {

using Gate = GateFixture;
using testing::ElementsAre;

TEST_F(Gate, aFileForOwnNewOrEmptyMessageTakesOnlyTheRightToSendFiles)
{
    m_organisation.denyOnly({&RoomPermissions::m_canAttachOrDeleteFilesInOwnTextMessagesInMainThread});
    const qint64 created =
        engine()->textMessageEngine()->findTextMessageByTextMessageId(Note).m_createdUtcMillis;
    const auto isGrantedAtAge = [&](qint64 ageMs) {
        return gate::mayAttach(Asker(Member, engine()), Lobby, Note, created + ageMs).isGranted();
    };
    EXPECT_FALSE(isGrantedAtAge(-1));
    EXPECT_TRUE(isGrantedAtAge(0));
    EXPECT_TRUE(isGrantedAtAge(14'999));
    EXPECT_FALSE(isGrantedAtAge(15'000));

    m_organisation.changeMessage(Note, [](TextMessage& note) { note.m_text.clear(); });
    EXPECT_TRUE(isGrantedAtAge(15'000));
    m_organisation.denyOnly({&RoomPermissions::m_canSendFilesIntoRoomInMainThread});
    EXPECT_FALSE(isGrantedAtAge(15'000));
}

TEST_F(Gate, nobodySlipsAFileIntoAnotherMembersNewMessage)
{
    const TextMessage fresh = engine()->textMessageEngine()->createTextMessage(
        Colleague, Lobby, 0, TextMessageType::Regular, TextMarkupType::TextPlain, QString(), {});
    settle();

    const CreateAttachmentRequest request(1, Lobby, fresh.m_textMessageId, "file.txt", 9);
    EXPECT_EQ(refusalOf(Member, request, ServerError), no("Requester is not the owner of this text message"));
    EXPECT_EQ(verdict(Colleague, request), Yes);
    EXPECT_EQ(verdict(Moderator, request), Yes);
}

TEST_F(Gate, aFileWithoutAMessageIdGoesToTheSendersLatestMessageIfThatIsNew)
{
    const CreateAttachmentRequest request(1, Lobby, -1, "file.txt", 9);
    const QString notFound = no("TextMessage not found by textMessageId=-1");
    EXPECT_EQ(refusalOf(Moderator, request, ServerError), notFound) << "he has written nothing";
    EXPECT_EQ(refusalOf(Member, request, ServerError), notFound) << "his latest is old";

    m_organisation.changeMessage(Reply, [](TextMessage& reply) { reply.m_text.clear(); });
    EXPECT_EQ(verdict(Member, request), Yes);
    m_organisation.denyOnly({&RoomPermissions::m_canSendFilesIntoRoomInDiscussion});
    EXPECT_EQ(verdict(Member, request), No);
}

TEST_F(Gate, invitationsPassAndAreNotHandled)
{
    EXPECT_EQ(refusalOf(Stranger, SendInviteRequest(1, Lobby, Member), ServerError), "Unhandled case: 248");
    EXPECT_EQ(refusalOf(Stranger, AcceptInviteRequest(2, Lobby, Member), ServerError), "Unhandled case: 251");
    EXPECT_EQ(refusalOf(Stranger, DeclineInviteRequest(3, Lobby, Member), ServerError),
              "Unhandled case: 254");
}

TEST_F(Gate, aRightThatIsTakenAwayIsGoneWithTheNextMessage)
{
    const RenamePublicRoomRequest request(1, Lobby, "Hall");
    EXPECT_EQ(verdict(Administrator, request), Yes);
    m_organisation.changeUser(Administrator, [](User& user) { user.m_isAdmin = false; });
    settle();
    EXPECT_EQ(refusalOf(Administrator, request, ItsResponse), no("Moderator or admin rights required"));
}

TEST_F(Gate, logsWhoWasRefusedWhatAndWhy)
{
    m_log.take();
    refusalOf(Member, UserSessionInfosRequest(1, Colleague), ServerError);
    refusalOf(Stranger, DeleteRoomRequest(2, Unknown), ItsResponse);
    EXPECT_THAT(m_log.take(QtWarningMsg).filter("Permission denied"),
                ElementsAre("Permission denied, operation 'UserSessionInfosRequest', user 'member', "
                            "denial reason: 'Not specified'",
                            "Permission denied, operation 'DeleteRoomRequest', user 'stranger', "
                            "denial reason: 'Room not found by roomId=999.'"));

    const HandshakeRequest handshake(3, 21, HostPort("chat.example", 1), {});
    const QString complaint = "Unexpected NetworkMessage: " + handshake.toString();
    EXPECT_EQ(verdict(Member, handshake), no("PermissionManager: " + complaint));
    EXPECT_THAT(m_log.take(QtWarningMsg),
                ElementsAre(complaint, "Permission denied, operation 'HandshakeRequest', user 'member', "
                                       "denial reason: 'PermissionManager: "
                                           + complaint + "'"));
}

TEST_F(Gate, neitherLogsNorEchoesASecret)
{
    const QString secret = "open sesame";
    const QByteArray secretBytes = secret.toUtf8();
    SmtpServerOptions smtp = SmtpServerOptions::defaultValue();
    smtp.m_password = secret;
    DirectoryServerOptions directory = DirectoryServerOptions::defaultValue();
    directory.m_adminPassword = secret;
    User user = engine()->userEngine()->findUserByUserId(Member);
    user.m_passwordHash = secret;

    m_log.take();
    QStringList texts = {
        refusalOf(Member, SetUserPasswordRequest(1, Colleague, secret, secret), ServerError),
        refusalOf(Member, SetSmtpServerOptionsRequest(2, smtp), ServerError),
        refusalOf(Member, SmtpServerOptionsResponse(3, smtp), ServerError),
        refusalOf(Member, DirectoryServerOptionsResponse(4, directory), ServerError),
        refusalOf(Member, CreateUserResponse(5, user), ServerError),
        refusalOf(Member, RenewWebApiAccessTokenResponse(6, secretBytes), ServerError),
        refusalOf(Member, UdpCryptKeyChangedEvent(secretBytes), ServerError),
        verdict(Member, InitConnectionRequest(7, secretBytes)),
        verdict(Member, LoginRequest(8, "member", secret, ClientType::LinuxDesktop, QString(), true)),
    };
    EXPECT_EQ(texts.filter("Permission denied"), texts);

    texts += m_log.take();
    EXPECT_THAT(texts.filter(secret) + texts.filter(secretBytes.toHex()), testing::IsEmpty());
}

TEST_F(Gate, quotesOnlyTheBeginningOfAHugeMessage)
{
    User user = engine()->userEngine()->findUserByUserId(Member);
    user.m_properties.m_phoneNumbers = QStringList(50, QString(60'000, '7'));

    m_log.take();
    const QString answer = refusalOf(Member, CreateUserResponse(1, user), ServerError);
    EXPECT_TRUE(answer.contains("777...")) << answer.left(200).toStdString();
    EXPECT_LT(answer.size(), 101'000);

    const QStringList lines = m_log.take();
    EXPECT_EQ(lines.filter("Unexpected NetworkMessage: CreateUserResponse").size(), 2);
    for (const QString& line : lines)
        EXPECT_LT(line.size(), 1200);
}

} // namespace
} // namespace organisation
