/*
 * Checks the queue of events that waits for one web socket client. The tests add events, take the
 * bytes out in portions and decode the frames back to texts, which takeEvents shortens to lines
 * that are easy to compare. While little is waiting, each event is delivered as it was added; once
 * fallBehind has filled the queue, newer states of a message or room replace those added since
 * then.
 */
#include "http_request_processor/web_socket/Outbox.h"

#include "support/Test.h"
#include "support/Wait.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QtEndian>

namespace {

SharedJsonEvent eventOf(JsonEventType type, const QList<std::pair<qint64, QString>>& textsById)
{
    QList<JsonEvent::ShownMessage> messages;
    for (const auto& [id, text] : textsById) {
        TextMessage message;
        message.m_textMessageId = id;
        message.m_text = text;
        messages.append({message, {}, 0});
    }
    return std::make_shared<JsonEvent>(type, messages);
}

SharedJsonEvent created(qint64 id, const QString& text)
{
    return eventOf(JsonEventType::TextMessagesCreated, {{id, text}});
}

SharedJsonEvent updated(qint64 id, const QString& text)
{
    return eventOf(JsonEventType::TextMessagesUpdated, {{id, text}});
}

SharedJsonEvent deleted(qint64 id)
{
    return std::make_shared<JsonEvent>(JsonEventType::TextMessageDeleted, QJsonObject{{"messageId", id}});
}

SharedJsonEvent roomEvent(JsonEventType type, qint64 id, const QString& name)
{
    return std::make_shared<JsonEvent>(type, QJsonObject{{"room", QJsonObject{{"displayName", name}}}},
                                       JsonEventSubject{JsonEventSubject::Room, id});
}

class WebSocketOutbox : public testing::Test
{
protected:
    // Fills it beyond what one who keeps up may have waiting.
    void fallBehind()
    {
        // The ids from 1000 on keep these messages apart from those of the tests, so neither
        // replaces the other.
        for (int i = 0; i < 3; ++i)
            m_outbox.add(created(1000 + i, QString(120 << 10, 'x')));
    }

    QByteArray takeAll()
    {
        QByteArray bytes;
        // An empty portion need not mean an empty outbox, so the wait goes on until both are
        // empty.
        const bool isEmptied = waitUntil([&] {
            while (true) {
                const QByteArray portion = m_outbox.takePortion();
                if (portion.isEmpty())
                    return m_outbox.isEmpty();
                bytes += portion;
            }
        });
        EXPECT_TRUE(isEmptied);
        return bytes;
    }

    // In short, without those that fallBehind has added.
    QStringList takeEvents()
    {
        QStringList events;
        for (const QByteArray& text : textsIn(takeAll())) {
            const QJsonDocument event = QJsonDocument::fromJson(text);
            QString line = event["type"].toString() + event["data"]["room"]["displayName"].toString();
            for (const QJsonValue message : event["data"]["messages"].toArray())
                line += ' ' + message["text"].toString();
            // The texts of fallBehind have 122,880 characters and drop out here, so a test's own
            // texts must stay short to be seen.
            if (line.size() < 1000)
                events += line;
        }
        return events;
    }

    QByteArrayList textsIn(QByteArrayView bytes)
    {
        QByteArrayList texts;
        QByteArray text;
        m_frameSizes.clear();
        while (!bytes.isEmpty()) {
            const quint8 first = quint8(bytes[0]);
            // Frames from a server carry no mask bit, so the whole byte is the size. With 126 or
            // 127 the real size follows in 2 or 8 big-endian bytes.
            qint64 size = bytes[1];
            qsizetype headerSize = 2;
            if (size == 126) {
                size = qFromBigEndian<quint16>(bytes.data() + headerSize);
                headerSize += 2;
            } else if (size == 127) {
                size = qFromBigEndian<qint64>(bytes.data() + headerSize);
                headerSize += 8;
            }
            // The first frame of a text must have opcode 1 and its continuations 0, with no
            // reserved bit set. A size beyond the remaining bytes also ends the parsing.
            if ((first & 0x7f) != (text.isEmpty() ? 1 : 0) || headerSize + size > bytes.size()) {
                ADD_FAILURE() << "no frame";
                break;
            }
            text += bytes.sliced(headerSize, size);
            m_frameSizes += size;
            bytes = bytes.sliced(headerSize + size);
            if (first & 0x80)
                texts += std::exchange(text, {});
        }
        EXPECT_EQ(text, QByteArray());
        return texts;
    }

    Outbox m_outbox{[] {}};
    QList<qint64> m_frameSizes;
};

using Events = QStringList;

} // namespace

TEST_F(WebSocketOutbox, givesEachEventToWhoeverKeepsUp)
{
    for (const char* text : {"a", "b", "c"})
        m_outbox.add(updated(1, text));
    m_outbox.add(eventOf(JsonEventType::TextMessagesUpdated, {{1, "d"}, {2, "e"}}));
    EXPECT_EQ(takeEvents(), (Events{"TextMessagesUpdated a", "TextMessagesUpdated b", "TextMessagesUpdated c",
                                    "TextMessagesUpdated d e"}));
}

TEST_F(WebSocketOutbox, takesNobodyForBehindBecauseOfOneLongEvent)
{
    // More than fallBehind adds, but a single event: both room updates still come through. The
    // long text itself is dropped by takeEvents.
    m_outbox.add(created(1, QString(5 << 20, 'x')));
    for (const char* name : {"A", "B"})
        m_outbox.add(roomEvent(JsonEventType::RoomUpdated, 1, name));
    EXPECT_EQ(takeEvents(), (Events{"RoomUpdatedA", "RoomUpdatedB"}));
}

TEST_F(WebSocketOutbox, givesOneWhoIsBehindTheNewestStatesInTheOldPlaces)
{
    m_outbox.add(updated(1, "before"));
    fallBehind();
    m_outbox.add(created(1, "a"));
    m_outbox.add(roomEvent(JsonEventType::RoomCreated, 1, "A"));
    m_outbox.add(updated(2, "b"));
    // Takes the place of a and keeps its type, so message 1 arrives as created with the text c.
    // The text added before fallBehind is left alone.
    m_outbox.add(updated(1, "c"));
    m_outbox.add(updated(2, "d"));
    // Does not remove the update of message 2, which is still given before the deletion.
    m_outbox.add(deleted(2));
    m_outbox.add(roomEvent(JsonEventType::RoomUpdated, 1, "B"));
    m_outbox.add(roomEvent(JsonEventType::RoomUpdated, 2, "C"));
    EXPECT_EQ(takeEvents(), (Events{"TextMessagesUpdated before", "TextMessagesCreated c", "RoomCreatedB",
                                    "TextMessagesUpdated d", "TextMessageDeleted", "RoomUpdatedC"}));
    EXPECT_EQ(m_outbox.waitingSize(), 0);
}

TEST_F(WebSocketOutbox, replacesTheMessagesOfOneEventOneByOne)
{
    fallBehind();
    // For a client who is behind, an event with two messages is split into one for each, so c can
    // replace b without touching a.
    m_outbox.add(eventOf(JsonEventType::TextMessagesUpdated, {{1, "a"}, {2, "b"}}));
    m_outbox.add(eventOf(JsonEventType::TextMessagesUpdated, {{2, "c"}, {3, "d"}}));
    EXPECT_EQ(takeEvents(),
              (Events{"TextMessagesUpdated a", "TextMessagesUpdated c", "TextMessagesUpdated d"}));
}

TEST_F(WebSocketOutbox, neverEndsWithAnOlderState)
{
    m_outbox.add(updated(1, "a"));
    m_outbox.add(eventOf(JsonEventType::TextMessagesUpdated, {{1, "b"}, {2, "c"}}));
    fallBehind();
    // Gets a new place at the end, as the earlier states of message 1 were added before
    // fallBehind. Then e replaces d, so the newest state comes last.
    m_outbox.add(updated(1, "d"));
    m_outbox.add(updated(1, "e"));
    EXPECT_EQ(takeEvents(),
              (Events{"TextMessagesUpdated a", "TextMessagesUpdated b c", "TextMessagesUpdated e"}));
}

TEST_F(WebSocketOutbox, finishesWhatItHasBegun)
{
    const QString text(200 << 10, 'y');
    m_outbox.add(updated(1, text));
    // Takes a part of the text, so the rest has to follow before any other event. The five texts
    // are this one, three from fallBehind and b.
    const QByteArray begun = m_outbox.takePortion();
    EXPECT_TRUE(m_outbox.isWithinText());
    fallBehind();
    m_outbox.add(updated(1, "b"));
    const QByteArrayList texts = textsIn(begun + takeAll());
    ASSERT_EQ(texts.size(), 5);
    EXPECT_TRUE(texts.first().contains(text.toUtf8()));
    EXPECT_TRUE(texts.last().contains("\"b\""));
    EXPECT_FALSE(m_outbox.isWithinText());
}

TEST_F(WebSocketOutbox, framesTextsOfAllSizes)
{
    constexpr qint64 FrameSize = 512 << 10;
    m_outbox.add(deleted(1));
    // The size with the single digit 1 as id. A quoted string of n characters in its place adds n
    // + 1: from 60 to 125 bytes it would take 64.
    const qint64 bareSize = textsIn(takeAll()).first().size();
    // Both sides of the bounds where the size field grows, at 126 and 65,536, and where a second
    // frame begins.
    for (const qint64 size : {qint64(125), qint64(126), qint64(65'535), qint64(65'536), FrameSize,
                              FrameSize + 1, 3 * FrameSize}) {
        const QJsonObject data{{"messageId", QString(size - bareSize - 1, 'x')}};
        m_outbox.add(std::make_shared<JsonEvent>(JsonEventType::TextMessageDeleted, data));
        EXPECT_EQ(textsIn(takeAll()).first().size(), size);

        // Full frames first, then the remainder if there is one: FrameSize + 1 gives 524,288 and
        // 1, while three times FrameSize gives no empty frame at the end.
        QList<qint64> expected(size / FrameSize, FrameSize);
        if (size % FrameSize != 0)
            expected += size % FrameSize;
        EXPECT_EQ(m_frameSizes, expected);
    }
}
