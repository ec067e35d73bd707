/*
 * Builds the payloads of push notifications and compares them with the exact JSON or body
 * expected. A small engine with the user ann supplies names for senders and tags. bodyOf() turns a
 * text with its markup into what the phone shows: markup is removed, entities are decoded, tags
 * become names, and the result is limited to 256 UTF-16 units.
 */
#include "push_notification_sender/PushPayload.h"
#include "support/Test.h"
#include "support/engine/TestEngine.h"

#include <QJsonDocument>

namespace {

class Payload : public testing::Test
{
protected:
    QString bodyOf(const QString& text, TextMarkupType markup = TextMarkupType::TextPlain) const
    {
        TextMessage message;
        message.m_text = text;
        message.m_textMarkupType = markup;
        return PushPayload::textMessage(engine.get(), message).body();
    }

    static QByteArray textOf(const PushPayload& payload)
    {
        // QJsonObject keeps its keys sorted, so the compact text is the same each time and can be
        // compared as a whole.
        return QJsonDocument(payload.toJson(hex("0aff"), 7)).toJson(QJsonDocument::Compact);
    }

    TestEngine engine;
    const User ann = engine.addUser("ann");
};

TEST_F(Payload, hasTheMembersOfItsKind)
{
    TextMessage message = engine.addMessage(ann, engine.addRoom({ann}), "Hi");
    EXPECT_EQ(textOf(PushPayload::textMessage(engine.get(), message)),
              R"({"body":"Hi","recipientUserId":7,"roomId":1,"senderUserId":1,"serverId":"0aff",)"
              R"("textMessageId":1,"title":"ann","type":2})");
    EXPECT_EQ(textOf(PushPayload::test()),
              R"({"body":"Test Push Notification","recipientUserId":7,"serverId":"0aff","title":"Test",)"
              R"("type":1})");
    EXPECT_EQ(textOf(PushPayload::nudge(engine.get(), ann.m_userId, 5)),
              R"({"body":"ann is nudging you","recipientUserId":7,"roomId":5,"senderUserId":1,)"
              R"("serverId":"0aff","title":"ann","type":3})");
    EXPECT_EQ(
        textOf(PushPayload::voIp(engine.get(), ann.m_userId, 5)),
        R"({"recipientUserId":7,"roomId":5,"senderUserId":1,"serverId":"0aff","title":"ann","type":4})");

    // No user has the id 99. Text messages and nudges then speak of an unknown user, while a call
    // has an empty title.
    message.m_userId = 99;
    EXPECT_EQ(PushPayload::textMessage(engine.get(), message).title(), "Unknown User");
    EXPECT_EQ(PushPayload::nudge(engine.get(), 99, 5).body(), "Unknown User is nudging you");
    EXPECT_EQ(PushPayload::voIp(engine.get(), 99, 5).title(), "");
}

TEST_F(Payload, showsTheTextWithoutMarkupAndWithNames)
{
    EXPECT_EQ(bodyOf("a<br>@user#1", TextMarkupType::TextHtml), "a @ann");
    EXPECT_EQ(bodyOf("**a** b", TextMarkupType::TextMarkdown).trimmed(), "a b");
    EXPECT_EQ(bodyOf("<b>a</b>", TextMarkupType::TextCode), "<b>a</b>");
    EXPECT_EQ(bodyOf(R"(**Q&A** at "5")", TextMarkupType::TextMarkdown).trimmed(), R"(Q&A at "5")");
    // Decoded once only: "&amp;lt;" becomes "&lt;" and not "<". The unknown "&c;" stays as it is.
    EXPECT_EQ(bodyOf("caf&eacute;&nbsp;&#39;R&amp;B&#x27; &amp;lt; &c;", TextMarkupType::TextHtml),
              "café 'R&B' &lt; &c;");
    EXPECT_EQ(bodyOf("&amp;"), "&amp;") << "as typed";
    // The source has 1200 characters, but the limit counts the 300 that are left after decoding.
    EXPECT_EQ(bodyOf(QString("&gt;").repeated(300), TextMarkupType::TextHtml), QString(256, u'>'));
    EXPECT_EQ(bodyOf(QString(20'000, u'x'), TextMarkupType::TextMarkdown), QString(256, u'x'));
}

TEST_F(Payload, cutsALongTextButNoTagAndNoCharacter)
{
    const auto letters = [](int count) { return QString(count, u'x'); };
    EXPECT_EQ(bodyOf(letters(300)), letters(256));
    // 249 + 7 = 256, so the tag just fits. The name is put in after the cut.
    EXPECT_EQ(bodyOf(letters(249) + "@user#1 and"), letters(249) + "@ann");
    // A plain cut at 256 would leave "@user#1", so the whole tag goes.
    EXPECT_EQ(bodyOf(letters(249) + "@user#1234"), letters(249)) << "would name user 1";
    EXPECT_EQ(bodyOf(letters(253) + "@user#1"), letters(253));
    // "@@" stands for a plain "@", so what follows is ordinary text and may be cut: 248 + 8 = 256
    // units, shown as 255.
    EXPECT_EQ(bodyOf(letters(248) + "@@user#1234"), letters(248) + "@user#1") << "no tag";
    // The emoji takes two units, 255 + 2 = 257. Half of it would be no character, so it is left
    // out.
    EXPECT_EQ(bodyOf(letters(255) + "😀"), letters(255));
}

} // namespace
