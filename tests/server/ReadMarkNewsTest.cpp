#include "client_server_protocol/messages/TextMessages.h"
#include "engine/Engine.h"
#include "engine/messages/TextMessageEngine.h"
#include "support/server/ServerFixture.h"

using namespace client_server_protocol;

namespace {

class ReadMarkNewsTest : public ServerFixture
{
protected:
    ReadMarkNewsTest()
    {
        for (int i = 0; i < 5; ++i)
            m_members.append(addUser(QString("user%1").arg(i)));
        m_room = addPublicRoom(m_members);
        m_reader = &logIn(m_members.at(1));
        m_watcher = &logIn(m_members.at(2));
    }

    qint64 addMessage(qsizetype length)
    {
        TextMessage message = addTextMessage(m_members.first(), m_room);
        message.m_text = QString(length, 'x');
        EXPECT_TRUE(messages()->updateTextMessage(message));
        seenBy(m_reader);
        seenBy(m_watcher);
        return message.m_textMessageId;
    }

    void mark(qint64 id, int reader)
    {
        messages()->setTextMessageReadTimestamps(m_members.at(reader).m_userId, {{id, 1}});
    }

    // The events of messages since the last call. A change is told by its number of marks: "2 4 Deleted".
    static std::string seenBy(TestClient* client)
    {
        QStringList events;
        for (const auto& event : client->takeEverything()) {
            if (const auto* change = event->as<TextMessageChangedEvent>())
                events += QString::number(markCount(*change));
            else if (event->as<TextMessageDeletedEvent>())
                events += "Deleted";
        }
        return events.join(' ').toStdString();
    }

    static qsizetype markCount(const TextMessageChangedEvent& event)
    {
        return event.textMessage().m_properties.m_textMessageReadTimestamps.size();
    }

    TextMessageEngine* messages() const { return engine()->textMessageEngine(); }

    // Two clients cannot be told of such a message with each mark.
    static constexpr qsizetype Long = 3 * ReadMarkNews::CheapBytes;

    QList<User> m_members;
    Room m_room;
    TestClient* m_reader = nullptr;
    TestClient* m_watcher = nullptr;
};

} // namespace

TEST_F(ReadMarkNewsTest, comesAtOnceWhereItCostsLittle)
{
    const qint64 id = addMessage(/*length=*/10);
    for (const int reader : {1, 2, 3})
        mark(id, reader);
    EXPECT_EQ(seenBy(m_reader), "2 3 4");
    EXPECT_EQ(seenBy(m_watcher), "2 3 4");
}

TEST_F(ReadMarkNewsTest, ofALongMessageComesLaterToAllButTheReader)
{
    const qint64 id = addMessage(Long);
    for (const int reader : {3, 1, 4})
        mark(id, reader);
    for (TestClient* client : {m_reader, m_watcher}) {
        std::string seen;
        EXPECT_TRUE(waitUntil([&] {
            seen += seenBy(client) + ' ';
            return seen.find('4') != std::string::npos;
        }));
        EXPECT_EQ(QString::fromStdString(seen).simplified(), client == m_reader ? "2 3 4" : "2 4");
    }
}

TEST_F(ReadMarkNewsTest, neverFollowsTheDeletionOfItsMessage)
{
    const qint64 id = addMessage(Long);
    const qint64 nextId = addMessage(Long);
    for (const int reader : {3, 1})
        mark(id, reader);
    mark(nextId, 1);
    EXPECT_TRUE(messages()->deleteTextMessageByTextMessageId(id));
    EXPECT_EQ(seenBy(m_watcher), "2 Deleted");

    const auto next = m_watcher->waitFor<TextMessageChangedEvent>();
    EXPECT_EQ(next.textMessage().m_textMessageId, nextId);
    EXPECT_EQ(seenBy(m_watcher), "");
}
