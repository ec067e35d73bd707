#include "client_server_protocol/messages/Attachments.h"
#include "client_server_protocol/messages/TextMessages.h"
#include "engine/Engine.h"
#include "engine/attachments/AttachmentEngine.h"
#include "engine/messages/TextMessageEngine.h"
#include "engine/rooms/RoomEngine.h"
#include "server/fan_out/ReadMarkJoiner.h"
#include "support/server/ServerFixture.h"
#include "support/storage/FullDisk.h"

using namespace client_server_protocol;
using namespace testing;

namespace {

constexpr int NeverMs = 3'600'000;

class JoinedReadMarks : public ServerFixture
{
protected:
    // One member more than are online in the largest room that is not crowded.
    void fillRoom(int delayMs)
    {
        config().m_delays.joinedReadMarksMs = delayMs;
        restart();
        for (int i = 0; i <= ReadMarkJoiner::MaxUncrowdedMembers; ++i)
            m_members.append(addUser(QString("user%1").arg(i)));
        m_room = addPublicRoom(m_members);
        for (const User& member : m_members.sliced(1))
            m_watcher = &logIn(member);
    }

    void crowdRoom(int delayMs)
    {
        fillRoom(delayMs);
        logIn(m_members.first());
    }

    // It has its author's mark, and each of the readers adds one.
    qint64 addMessageReadBy(int readerCount)
    {
        const qint64 id = addTextMessage(m_members.first(), m_room).m_textMessageId;
        m_watcher->takeEverything();
        for (int i = 1; i <= readerCount; ++i)
            mark(id, i);
        return id;
    }

    void mark(qint64 id, int reader)
    {
        messages()->setTextMessageReadTimestamps(m_members.at(reader).m_userId, {{id, 1}});
    }

    // The events of messages since the last call. A change is told by its number of marks: "2 4 Deleted".
    std::string seen()
    {
        QStringList events;
        for (const auto& event : m_watcher->takeEverything()) {
            if (const auto* change = event->as<TextMessageChangedEvent>())
                events +=
                    QString::number(change->textMessage().m_properties.m_textMessageReadTimestamps.size());
            else if (event->as<TextMessageDeletedEvent>())
                events += "Deleted";
            else if (event->as<AttachmentCreatedEvent>())
                events += "Attached";
        }
        return events.join(' ').toStdString();
    }

    TextMessageEngine* messages() const { return engine()->textMessageEngine(); }

    QList<User> m_members;
    Room m_room;
    TestClient* m_watcher = nullptr;
};

} // namespace

TEST_F(JoinedReadMarks, beginWithMoreThanFiftyMembersOnlineHoweverManyDevicesTheyHave)
{
    fillRoom(/*delayMs=*/10);
    logIn(m_members.last());
    addMessageReadBy(4);
    EXPECT_EQ(seen(), "2 3 4 5");

    logIn(m_members.first());
    addMessageReadBy(4);
    EXPECT_EQ(m_watcher->waitFor<TextMessageChangedEvent>()
                  .textMessage()
                  .m_properties.m_textMessageReadTimestamps.size(),
              2);
    const TextMessage last = m_watcher->waitFor<TextMessageChangedEvent>().textMessage();
    EXPECT_EQ(last, messages()->findTextMessageByTextMessageId(last.m_textMessageId));
    EXPECT_EQ(seen(), "");
}

TEST_F(JoinedReadMarks, comeBeforeAnyOtherEventOfTheirMessage)
{
    crowdRoom(NeverMs);

    TextMessage edited = messages()->findTextMessageByTextMessageId(addMessageReadBy(3));
    edited.m_text = "Goodbye";
    ASSERT_TRUE(messages()->updateTextMessage(edited));
    EXPECT_EQ(seen(), "2 4 4");

    TextMessage unread = messages()->findTextMessageByTextMessageId(addMessageReadBy(3));
    unread.makeUnread(unread.m_userId);
    ASSERT_TRUE(messages()->updateTextMessage(unread));
    EXPECT_EQ(seen(), "2 4 1");

    engine()->attachmentEngine()->createAttachment(addMessageReadBy(3), "a.txt", 3);
    EXPECT_EQ(seen(), "2 4 Attached");

    messages()->deleteTextMessageByTextMessageId(addMessageReadBy(3));
    EXPECT_EQ(seen(), "2 4 Deleted");

    addMessageReadBy(3);
    EXPECT_EQ(seen(), "2");
    engine()->roomEngine()->clearChatHistory(m_room.m_roomId, {0, std::numeric_limits<qint64>::max()});
    EXPECT_EQ(seen(), "4");
}

TEST_F(JoinedReadMarks, tellOfAllThatIsStoredAndOfNothingThatIsLost)
{
    crowdRoom(NeverMs);
    const qint64 id = addMessageReadBy(3);
    EXPECT_EQ(seen(), "2");

    mark(id, 4);
    messages()->deleteTextMessageByTextMessageId(id);
    {
        const FullDisk fullDisk;
        EXPECT_EQ(seen(), "");
    }
    messages()->deleteTextMessageByTextMessageId(id);
    EXPECT_EQ(seen(), "4 Deleted");
}
