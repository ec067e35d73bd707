// The routes that answer with bytes.
#include "WebApiFixture.h"

#include "engine/attachments/AttachmentEngine.h"
#include "engine/users/UserPictureEngine.h"

#include <QBuffer>
#include <QImage>
#include <QUrl>

using namespace organisation;

namespace {

// Serves one file of ten bytes, uploaded anew for each test, under whatever name and state a test
// gives to its record.
class Download : public WebApiFixture
{
protected:
    // A binary client can give a file any name.
    HttpAnswer getAs(const QString& fileName, const QString& nameInPath = {}, const HttpHeaders& headers = {})
    {
        // Changes the record alone; the bytes stay as they were uploaded. What a test has changed
        // in m_file is written along with the name.
        m_file.m_fileName = fileName;
        engine()->attachmentEngine()->updateAttachment(m_file);
        const QString name = nameInPath.isEmpty() ? QString(QUrl::toPercentEncoding(fileName)) : nameInPath;
        return m_colleague.get(api("attachments/%1/", m_file.m_attachmentId) + name, headers);
    }

    void givePictureTo(qint64 userId)
    {
        QImage image(100, 100, QImage::Format_RGB32);
        // Shifts the id into the red channel, so that users with different ids up to 255 get
        // different colours: 103 gives 0x670000.
        image.fill(QRgb(userId << 16));
        QBuffer png;
        ASSERT_TRUE(image.save(&png, "PNG"));
        engine()->userPictureEngine()->createOrUpdateUserPicture(userId, png.data(), {});
    }

    Attachment m_file = upload(FormPart::file("a", "0123456789"));
    HttpTestClient& m_colleague = as(Colleague);
};

TEST_F(Download, givesTheRecordWithoutAFileNameAndTheFileWithIt)
{
    EXPECT_EQ(m_colleague.get(api("attachments/%1", m_file.m_attachmentId)).json()["fileSize"], 10);

    const HttpAnswer answer = getAs("report.pdf");
    EXPECT_EQ(answer.m_body, "0123456789");
    EXPECT_EQ(answer.header("Content-Type"), "application/pdf");
    EXPECT_EQ(answer.header("Content-Disposition"), R"(inline; filename="report.pdf")");
    EXPECT_EQ(answer.header("Cache-Control"), "private, max-age=86400");
    EXPECT_FALSE(answer.m_headers.contains("ETag"));
}

TEST_F(Download, resumesAtAByte)
{
    const QString tag = getAs("no-known-ending").header("ETag");
    // The tag still matches, so the range is granted: bytes 7 to 9 of ten, with status 206. A tag
    // that does not match would bring the whole file.
    const HttpAnswer rest = getAs("no-known-ending", {}, {{"Range", "bytes=7-"}, {"If-Range", tag}});
    EXPECT_EQ(rest.m_status, 206);
    EXPECT_EQ(rest.m_body, "789");
}

TEST_F(Download, wantsTheExactName)
{
    // The name in the path is compared after percent-decoding, where a plus stays a plus and a
    // percent sign without two hex digits stands for itself. A name with ../ is a mere name, not a
    // path to follow.
    for (const auto& [name, inPath] : {std::pair{"a b+c", "a%20b+c"},
                                       {"a/ü", "a%2F%c3%BC"},
                                       {"100%.txt", "100%.txt"},
                                       {"../../key.pem", "..%2f..%2fkey.pem"}})
        EXPECT_EQ(getAs(name, inPath).m_body, "0123456789") << name;
    EXPECT_EQ(getAs("report.pdf", "report.PDF").m_body, "{\n    \"httpStatusCode\": 404\n}\n");
    EXPECT_EQ(outcomeOf(getAs("a b", "a+b")), "404");
}

TEST_F(Download, letsNoFileNameWriteHeaders)
{
    // The quote and the backslash are escaped, and each CR and LF becomes a space, so the planted
    // line stays within the file name, with two spaces before it and four after.
    const HttpAnswer answer = getAs("a\"\\\r\nX-Planted: 1\r\n\r\n<script>");
    EXPECT_EQ(answer.header("Content-Disposition"), R"(inline; filename="a\"\\  X-Planted: 1    <script>")");
    EXPECT_EQ(answer.m_body, "0123456789");
}

TEST_F(Download, sandboxesWhatABrowserWouldRun)
{
    for (const char* name : {"a.html", "a.HTM", "a.xhtml", "a.svg", "a.xml", "a.xsl"})
        EXPECT_EQ(getAs(name).header("Content-Security-Policy"), "sandbox") << name;
    EXPECT_FALSE(getAs("a.pdf").m_headers.contains("Content-Security-Policy"));
}

TEST_F(Download, letsNoBrowserKeepAnUnfinishedFile)
{
    // getAs stores this state with the record. A finished file may be kept for a day, one still
    // being uploaded not at all.
    m_file.m_attachmentState = AttachmentState::UploadFromClientToServerInProgress;
    EXPECT_EQ(getAs("a").header("Cache-Control"), "no-store");
}

TEST_F(Download, failsInJsonWithoutTheFile)
{
    // This attachment has a record, but its file cannot be opened.
    m_file = attachmentsOf(Note).first();
    EXPECT_EQ(outcomeOf(getAs("a.pdf")), "500 Cannot open attachment File for reading");
}

TEST_F(Download, endsWithTheDeletionOfTheAttachment)
{
    const QString path = api("attachments/%1", m_file.m_attachmentId);
    EXPECT_EQ(outcomeOf(as(Member).ask("DELETE", path)), "200");
    EXPECT_EQ(outcomeOf(m_colleague.get(path + "/a")), refused("AttachmentsRequest"));
}

TEST_F(Download, givesAPrivateRoomThePictureOfItsOtherMember)
{
    const auto avatarOf = [this](const char* kind, qint64 id) {
        return m_colleague.get(api(QString(kind) + "/%1/avatar.jpg", id));
    };
    givePictureTo(Colleague);
    // For Colleague the room shows Member, who has no picture yet. The room then answers 404, the
    // user an empty JPEG body with 200.
    EXPECT_EQ(outcomeOf(avatarOf("rooms", Chat)), "404");
    const HttpAnswer none = avatarOf("users", Member);
    EXPECT_EQ(std::tuple(none.m_status, none.header("Content-Type"), none.m_body),
              std::tuple(200, "image/jpeg", ""));

    givePictureTo(Member);
    const HttpAnswer ofRoom = avatarOf("rooms", Chat);
    EXPECT_EQ(QImage::fromData(ofRoom.m_body, "JPEG").size(), QSize(64, 64));
    EXPECT_EQ(ofRoom.header("Content-Disposition"), R"(inline; filename="avatar.jpg")");
    EXPECT_EQ(ofRoom.m_body, avatarOf("users", Member).m_body);
    // The colours differ, so this proves whose picture the room has shown.
    EXPECT_NE(ofRoom.m_body, avatarOf("users", Colleague).m_body);
    EXPECT_EQ(outcomeOf(avatarOf("rooms", Lobby)), "404");
}

} // namespace
