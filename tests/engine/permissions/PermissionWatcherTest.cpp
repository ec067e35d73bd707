/*
 * Checks when a permission watcher signals a change and how long its clones live. Each test lets
 * follow() record the answers at the moment of the signal, changes the organisation, and compares
 * the record.
 */
#include "PermissionsFixture.h"
#include "support/storage/Entities.h"

#include <QPointer>

namespace organisation {
namespace {

using testing::ElementsAre;

class Watchers : public PermissionsFixture
{
protected:
    void follow(const PermissionWatcher* watcher)
    {
        // The connection has no context object and lasts as long as the watcher, so the watcher
        // must be gone before the fixture that the lambda writes to.
        QObject::connect(watcher, &PermissionWatcher::changed,
                         [this, watcher] { signalled.append(watcher->permission()); });
    }

    void setModerator(qint64 userId, qint64 roomId, bool isModerator)
    {
        organisation.changeMembership(userId, roomId,
                                      [&](auto& membership) { membership.m_isModerator = isModerator; });
    }

    QList<Permission> signalled;
};

TEST_F(Watchers, signalEveryNewAnswerOrReasonAndNothingElse)
{
    const DeleteRoomPermissionWatcher watcher(Lobby, Member, engine.get());
    follow(&watcher);

    setModerator(Colleague, Lobby, true);
    setModerator(Member, Lobby, true);
    setModerator(Member, Lobby, false);
    organisation.changeUser(Member, [](User& user) { user.m_status = UserStatus::Suspended; });
    // Suspension changed only the reason of a denial, which is signalled too. Admin rights do not
    // help while he is suspended, so this last change stays silent.
    organisation.changeUser(Member, [](User& user) { user.m_isAdmin = true; });

    EXPECT_THAT(signalled,
                ElementsAre(Yes, no("Moderator or admin rights required"), no("UserStatus must be active.")));
}

TEST_F(Watchers, aCloneOutlivesItsOriginalAndGoesWithItsParent)
{
    auto parent = std::make_unique<QObject>();
    // The original is a temporary that dies at the end of this statement; the clone belongs to the
    // parent.
    const QPointer<PermissionWatcher> clone =
        DownloadAttachmentPermissionWatcher({NoteFile, BoardFile}, Colleague, engine.get())
            .clone(parent.get());
    follow(clone);

    ASSERT_TRUE(engine.rooms()->deleteRoomByRoomId(Board));
    // Falls back to Yes if nothing was signalled, so the check fails without reading past the
    // list.
    EXPECT_EQ(signalled.value(signalled.size() - 1, Yes), no("Attachment not found by attachmentId=403."));

    parent.reset();
    EXPECT_TRUE(clone.isNull());
}

TEST_F(Watchers, thatOfPinningHeedsOnlyUpdatedMembershipsOfItsRoom)
{
    QObject parent;
    follow(SetRoomPinnedOrArchivedOrMutedPermissionWatcher(Lobby, Stranger, engine.get()).clone(&parent));

    // Joining already turns the answer to Yes, but a created membership is not heeded. Only the
    // update of another member's row in Lobby brings the signal.
    ASSERT_TRUE(engine.memberships()->createUserToRoomRelation(makeMembership(Stranger, Lobby)));
    setModerator(Colleague, Board, false);
    EXPECT_THAT(signalled, ElementsAre());

    setModerator(Colleague, Lobby, true);
    EXPECT_THAT(signalled, ElementsAre(Yes));
}

} // namespace
} // namespace organisation
