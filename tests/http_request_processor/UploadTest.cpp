#include "WebApiFixture.h"

#include "attachment_file_storage/AttachmentFileStorage.h"
#include "client_server_protocol/messages/Attachments.h"
#include "common/Sha1.h"
#include "engine/EngineEvents.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"

#include <QFile>
#include <QTimer>

#include <filesystem>

using namespace client_server_protocol;
using namespace organisation;

namespace {

constexpr auto Ready = AttachmentState::ReadyForDownloadFromServerToClient;
constexpr auto BeingVerified = AttachmentState::ChecksumVerificationOnServerSideInProgress;

FormPart jsonPart(const QByteArray& json, const QString& type = "application/json")
{
    return {{{"Content-Type", type}}, json};
}

FormPart withDisposition(const QString& disposition)
{
    return {{{"Content-Disposition", disposition}}, "a"};
}

FormPart withChecksum(FormPart part, const QString& hex)
{
    part.m_headers.append("Content-SHA1", hex);
    return part;
}

QStringList namesOf(const AttachmentSet& attachments)
{
    QStringList names;
    for (const Attachment& attachment : attachments)
        names.append(attachment.m_fileName);
    return names;
}

class Upload : public WebApiFixture
{
protected:
    QString share(const QString& query, const QList<FormPart>& parts)
    {
        return outcomeOf(m_member.postForm(api("share-files?" + query), parts));
    }
    QString attach(qint64 messageId, const QList<FormPart>& parts)
    {
        return outcomeOf(m_member.postForm(api("messages/%1/attachments", messageId), parts));
    }
    AttachmentSet lastFilesIn(qint64 roomId) const
    {
        return attachmentsOf(lastMessageIn(roomId).m_textMessageId);
    }

    // Calls the function, once and from the event loop, when an attachment begins to be verified.
    void onVerification(const std::function<void(qint64 attachmentId)>& function)
    {
        const auto onUpdate = [function, this](const AttachmentUpdatedEngineEvent& event) {
            if (event.attachment().m_attachmentState != BeingVerified)
                return;
            engine()->disconnect(&m_listener);
            QTimer::singleShot(0, &m_listener,
                               [function, id = event.attachment().m_attachmentId] { function(id); });
        };
        QObject::connect(engine(), &Engine::engineEvent, &m_listener,
                         [onUpdate](const EngineEvent& event) { visit(event, onUpdate); });
    }

    HttpTestClient& m_member = as(Member);
    QObject m_listener;
};

TEST_F(Upload, sharesEveryFileInEveryRoomAndBinaryClientsHearOfIt)
{
    TestClient& colleague = logIn(userOf(Colleague));
    const QByteArray bytes = hex("00 0d0a 2d2d ff").repeated(100'000);
    EXPECT_EQ(share("roomId=202&roomId=x&rid=203&roomId=201",
                    {FormPart::file("a.bin", bytes), jsonPart(R"({"content": "Look"})"),
                     FormPart::file("empty", "")}),
              "200");

    QList<qint64> idsInOrder;
    for (const qint64 roomId : {Chat, Lobby}) {
        EXPECT_EQ(lastMessageIn(roomId).m_text, "Look");
        const AttachmentSet files = lastFilesIn(roomId);
        ASSERT_EQ(namesOf(files), (QStringList{"a.bin", "empty"}));
        for (const auto& [file, content] :
             {std::pair{files.first(), bytes}, {files.last(), QByteArray("")}}) {
            EXPECT_EQ(file.m_attachmentState, Ready);
            EXPECT_EQ(file.m_fileSize, content.size());
            EXPECT_EQ(file.m_fileChecksum, Sha1::hash(content));
            EXPECT_TRUE(m_member.get(api("attachments/%1/", file.m_attachmentId) + file.m_fileName).m_body
                        == content);
            idsInOrder.append(file.m_attachmentId);
        }
        const QJsonValue page =
            m_member.get(api("rooms/%1/messages?direction=back&limit=1", roomId)).json().value("messages");
        EXPECT_EQ(numbersOf(page[0]["attachments"], "attachmentId"), idsInOrder.last(2));
    }

    // Each can be changed without the other.
    const auto pathOf = [this](qint64 id) {
        return attachmentFileStorage()->attachmentFilePathName(id).toStdString();
    };
    EXPECT_FALSE(std::filesystem::equivalent(pathOf(idsInOrder[0]), pathOf(idsInOrder[2])));

    QList<qint64> heardAsReady;
    for (const auto& event : colleague.takeAll<AttachmentChangedEvent>()) {
        if (event.attachment().m_attachmentState == Ready)
            heardAsReady.append(event.attachment().m_attachmentId);
    }
    EXPECT_EQ(heardAsReady, idsInOrder);
}

TEST_F(Upload, comparesTheFileWithTheChecksumThatItBrings)
{
    const FormPart file = FormPart::file("a", "abc");
    EXPECT_EQ(attach(Reply, {withChecksum(file, Sha1::hash("abc").toHex(':')), withChecksum(file, "00"),
                             withChecksum(file, QString(10'000, '0'))}),
              "200");
    AttachmentSet files = attachmentsOf(Reply);
    files.remove(ReplyFile);
    ASSERT_EQ(files.size(), 3);
    EXPECT_EQ(files.first().m_attachmentState, Ready);
    const QByteArray wrongChecksums[] = {hex("00"), QByteArray(20, '\0')};
    for (int i = 0; i < 2; ++i) {
        const Attachment& mismatched = files.toList()[i + 1];
        EXPECT_EQ(mismatched.m_attachmentState, AttachmentState::ChecksumVerificationOnServerSideMismatch);
        EXPECT_EQ(mismatched.m_fileChecksum, wrongChecksums[i]);
    }
}

TEST_F(Upload, makesNothingOfAFileWhoseNameIsLongerThanAnyReal)
{
    const qint64 lastMessageId = lastMessageIn(Chat).m_textMessageId;
    EXPECT_EQ(share("rid=202", {FormPart::file("a", "abc"), FormPart::file(QString(1001, 'n'), "abc")}),
              "400 Request Error: File name is too long.");
    EXPECT_EQ(lastMessageIn(Chat).m_textMessageId, lastMessageId);
    EXPECT_EQ(share("rid=202", {FormPart::file(QString(1000, 'n'), "abc")}), "200");
}

TEST_F(Upload, takesAPartForAFileIfItHasAFileName)
{
    EXPECT_EQ(share("rid=202", {withDisposition(R"(form-data; filename="../a b\c;d")"),
                                withDisposition("form-data; FILENAME = bare.bin; x=y"),
                                withDisposition("form-data; filename*=UTF-8''no; filename=\"plain\""),
                                withDisposition("form-data; filename*=UTF-8''no"),
                                withDisposition("form-data; filename=\"\""),
                                FormPart::file("data.json", "{", "application/json")}),
              "200");
    EXPECT_EQ(namesOf(lastFilesIn(Chat)), (QStringList{R"(../a b\c;d)", "bare.bin", "plain", "data.json"}));
}

TEST_F(Upload, takesTheTextFromTheFirstJsonPart)
{
    const std::pair<QList<FormPart>, QString> cases[] = {
        {{jsonPart(R"({"content": "a"})", "APPLICATION/JSON; charset=utf-8"), jsonPart("{")}, "a"},
        {{jsonPart(R"({"content": "b"})", "text/plain")}, ""},
        {{jsonPart(""), jsonPart(R"({"content": "c"})")}, ""},
    };
    for (const auto& [parts, text] : cases) {
        EXPECT_EQ(share("roomId=202", parts), "200");
        EXPECT_EQ(lastMessageIn(Chat).m_text, text);
    }
}

TEST_F(Upload, makesNothingOfARequestThatIsWrong)
{
    const FormPart file = FormPart::file("a", "a");
    const qint64 messageCount = engine()->textMessageEngine()->textMessageCount();
    EXPECT_EQ(share("", {file}), "400 Room ID required");
    EXPECT_EQ(share("roomId=x&rid=202", {file}), "400 Room ID required");
    EXPECT_EQ(share(QString("rid=202&").repeated(1001), {file}), "400 Too many room IDs");
    EXPECT_EQ(share("rid=202", {file, jsonPart("{")}), "400 JSON Parse Error: unterminated object");
    EXPECT_EQ(attach(Unknown, {jsonPart("{}")}), "400 At least one attachment required");
    EXPECT_EQ(outcomeOf(m_member.postJson(api("messages/%1/attachments", Note), {})),
              "400 At least one attachment required");
    EXPECT_EQ(attach(Unknown, {file}), "400 Invalid message ID");
    EXPECT_EQ(engine()->textMessageEngine()->textMessageCount(), messageCount);
}

TEST_F(Upload, stopsAtTheFirstRoomThatRefuses)
{
    EXPECT_EQ(share("rid=202&rid=203&rid=201", {FormPart::file("a", "a")}),
              refused("CreateTextMessageRequest"));
    EXPECT_EQ(namesOf(lastFilesIn(Chat)), QStringList{"a"});
    EXPECT_EQ(lastMessageIn(Lobby).m_textMessageId, Issue);
}

TEST_F(Upload, staysItsRequestersWhileTheSameBrowserAsksAsSomebodyElse)
{
    const QString cookie = "SessionId=" + m_member.get(api("status")).cookie("SessionId");
    HttpTestClient& colleague = as(Colleague);
    colleague.setHeader("Cookie", cookie);
    ASSERT_EQ(outcomeOf(colleague.get(api("status"))), "200");
    onVerification([&](qint64) { colleague.sendRaw(colleague.bytesOf("GET", api("status"))); });

    m_member.setHeader("Cookie", cookie);
    EXPECT_EQ(share(QString("rid=202&").repeated(5), {FormPart::file("a", "a")}), "200");
    EXPECT_EQ(colleague.receive().json()["userId"], Colleague);
    EXPECT_EQ(engine()->textMessageEngine()->userIdsWhoCreatedTextMessagesInRoom(Chat),
              FlatSet<qint64>{Member});
}

TEST_F(Upload, failsIfTheFileCannotBeStored)
{
    QFile inTheWay(config().m_attachmentsDir);
    ASSERT_TRUE(inTheWay.open(QFile::WriteOnly));
    EXPECT_EQ(share("rid=202", {FormPart::file("a", "a"), FormPart::file("b", "b")}),
              "500 Attachment data read error");
    ASSERT_EQ(namesOf(lastFilesIn(Chat)), QStringList{"a"});
    EXPECT_EQ(lastFilesIn(Chat).first().m_attachmentState, AttachmentState::UploadFromClientToServerFailed);
}

TEST_F(Upload, failsIfTheAttachmentIsDeletedMeanwhile)
{
    onVerification([this](qint64 id) { engine()->attachmentEngine()->deleteAttachmentByAttachmentId(id); });
    EXPECT_EQ(share("rid=202", {FormPart::file("a", "a"), FormPart::file("b", "b")}),
              "500 Attachment not found by attachment ID");
    EXPECT_EQ(namesOf(lastFilesIn(Chat)), QStringList());
}

TEST_F(Upload, stopsWhenItsClientHangsUp)
{
    constexpr int FileCount = 50;
    onVerification([this](qint64) { m_member.socket().abort(); });
    EXPECT_EQ(share("rid=202", QList<FormPart>(FileCount, FormPart::file("a", "a"))), "closed");

    EXPECT_TRUE(waitUntil([&] {
        return std::ranges::none_of(lastFilesIn(Chat), [](const Attachment& file) {
            return file.m_attachmentState == AttachmentState::UploadFromClientToServerInProgress
                   || file.m_attachmentState == BeingVerified;
        });
    }));
    EXPECT_EQ(outcomeOf(as(Member).get(api("status"))), "200");
    EXPECT_LT(lastFilesIn(Chat).size(), FileCount);
}

} // namespace
