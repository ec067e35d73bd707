/*
 * Fills a new server in a fixed order: accounts, their pictures, private rooms, then the common
 * room and its messages. Later steps need the ids that earlier ones return, so the order cannot be
 * changed freely. The ids are used at once, while the passwords wait for the commit.
 */
#include "initial_data_filler/impl/FirstStartContent.h"

#include "common/CommitQueue.h"
#include "common/RandomUtil.h"
#include "engine/Engine.h"
#include "engine/rooms/RoomEngine.h"
#include "engine/users/UserPictureEngine.h"
#include "initial_data_filler/impl/Entities.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>

#include <cstdio>

using namespace initial_data;

namespace {

constexpr int PasswordLength = 16;

constexpr const char* WelcomeTexts[] = {
    "Welcome to Tarnel! This room is for everybody; each of you also has a private room with each of the "
    "others.",
    "The administrator can add users and rooms. Please change the password that you were given.",
};

// A head and shoulders, as a PNG. No letters: a server has no fonts.
QByteArray drawPortrait(const QColor& background)
{
    QImage image(256, 256, QImage::Format_RGB32);
    image.fill(background);

    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::white);
    painter.drawEllipse(QPoint(128, 96), 48, 48);
    // The centre lies on the lower edge, so only the upper half shows. It begins at y = 160, 16
    // pixels below the head, which ends at 96 + 48 = 144.
    painter.drawEllipse(QPoint(128, 256), 96, 96);
    painter.end();

    QBuffer png;
    // The buffer need not be opened before: the image writer opens a closed device itself.
    image.save(&png, "PNG");
    return png.data();
}

qint64 addAccount(Engine* engine, const QString& userName, Role role)
{
    const QString password = RandomUtil::randomPassword(PasswordLength);
    const User user = addUser(engine, userName, password, role);
    // Holds copies of both strings, since it may run when this function has long returned.
    const auto tell = [userName, password] {
        std::printf("Created account %s with password %s\n", qPrintable(userName), qPrintable(password));
        // Output to a file or a pipe is buffered, and the password would not show until the buffer
        // is full or the process ends.
        std::fflush(stdout);
    };
    engine->commitQueue()->afterCommit(engine, tell,
                                       [userName] { qCritical() << "Cannot save the account" << userName; });
    return user.m_userId;
}

} // namespace

void createFirstStartContent(Engine* engine)
{
    const qint64 admin = addAccount(engine, "admin", Role::Administrator);
    const qint64 user1 = addAccount(engine, "user1", Role::Member);
    const qint64 user2 = addAccount(engine, "user2", Role::Member);

    engine->userPictureEngine()->createOrUpdateUserPicture(user1, drawPortrait(QColor(0x3b, 0x82, 0xc4)), {});
    engine->userPictureEngine()->createOrUpdateUserPicture(user2, drawPortrait(QColor(0xe0, 0x8a, 0x3c)), {});

    // The first pair is spelled out to give the list its element type, which bare braces alone
    // could not.
    for (const auto& [first, second] : {std::pair(admin, user1), {admin, user2}, {user1, user2}}) {
        if (!engine->roomEngine()->createPrivateRoom(first, second))
            qCritical() << "Cannot create the private room of users" << first << "and" << second;
    }

    // The administrator leads the list because addPublicRoom makes the first member the moderator.
    const Room room = addPublicRoom(engine, "Welcome!", {admin, user1, user2});
    for (const char* text : WelcomeTexts)
        addTextMessage(engine, admin, room.m_roomId, text);
}
