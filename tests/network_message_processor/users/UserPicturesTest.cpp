/*
 * Sets user pictures and asks for the thumbnails the server makes of them. Most tests give ann a
 * picture through her own client and let eve or bob ask for the thumbnail, while larger numbers of
 * pictures are put straight into the engine. The later tests are about timing: short lists beside
 * long ones, pictures that change while a thumbnail is being made, and a server that stops in
 * between. The last one calls the message processor directly to see how an oversized answer is
 * cut.
 */
#include "../AccountFixture.h"
#include "engine/users/UserPictureEngine.h"
#include "network/TcpConnection.h"
#include "network_message_processor/NetworkMessageProcessor.h"
#include "serialization/DataFrame.h"
#include "server/TarnelServer.h"

#include <QBuffer>
#include <QImage>
#include <QTimer>

#include <numeric>

using namespace testing;

namespace {

// The same colour gives the same bytes on each call, which lets a test compare a received picture
// with a fresh one. The sides differ, so a square thumbnail shows that the server has reshaped it.
QByteArray pngOf(Qt::GlobalColor color)
{
    QImage image(300, 200, QImage::Format_RGB32);
    image.fill(color);
    QBuffer bytes;
    image.save(&bytes, "PNG");
    return bytes.data();
}

class UserPictures : public AccountFixture
{
protected:
    QString setAnnsPicture(const QByteArray& bytes)
    {
        return outcome(anns, make<SetUserPictureRequest>(ann.m_userId, bytes, UserPictureProperties()));
    }

    // An empty entry cannot be decoded and gives a null image, so isNull() stands for "no
    // thumbnail".
    QImage annsThumbnail()
    {
        const auto response = eves.ask<UserThumbnailsRequest>(FlatSet{ann.m_userId});
        return QImage::fromData(response.userThumbnails().value(ann.m_userId), "JPEG");
    }

    FlatSet<qint64> addUsersWithPicture(int count, const QByteArray& bytes)
    {
        FlatSet<qint64> userIds;
        while (userIds.size() < count) {
            // The size of the set numbers the names from user0 on. The line below needs the new id
            // to be the last in the set.
            userIds.insert(addUser("user" + QString::number(userIds.size())).m_userId);
            pictures()->createOrUpdateUserPicture(userIds.last(), bytes, {});
        }
        return userIds;
    }

    UserPictureEngine* pictures() const { return engine()->userPictureEngine(); }
};

TEST_F(UserPictures, reachTheUsersObserversAndTheThumbnailFollows)
{
    EXPECT_TRUE(annsThumbnail().isNull());

    EXPECT_EQ(setAnnsPicture(pngOf(Qt::red)), "");
    EXPECT_EQ(roots.waitFor<UserPictureChangedEvent>().userPicture().m_imageData, pngOf(Qt::red));
    EXPECT_EQ(whoHeard<UserPictureChangedEvent>(), theMembers);
    EXPECT_EQ(annsThumbnail().size(), QSize(64, 64));
    // JPEG does not keep colours exactly, so the bounds are loose: red has a red part of about
    // 255, blue one of about 0.
    EXPECT_GT(annsThumbnail().pixelColor(9, 9).red(), 200);

    EXPECT_EQ(setAnnsPicture(pngOf(Qt::blue)), "");
    // A thumbnail kept from the red picture would fail here.
    EXPECT_LT(annsThumbnail().pixelColor(9, 9).red(), 50);

    EXPECT_EQ(setAnnsPicture(""), "");
    EXPECT_TRUE(annsThumbnail().isNull());
    EXPECT_TRUE(pictures()->findUserPictureByUserId(ann.m_userId).isNull());
}

TEST_F(UserPictures, thatCouldNotBeSentOnAreRefused)
{
    // The bytes alone would fit into a frame, but the message that carries them holds more than
    // the picture.
    EXPECT_EQ(setAnnsPicture(QByteArray(DataFrame::MaxPayloadSize - 100, 'x')), "Picture is too large.");
    EXPECT_EQ(pictures()->userPictureCount(), 0);
}

TEST_F(UserPictures, everyIdHasItsThumbnailEntry)
{
    // Taken as a picture although it is no image. Below, an unreadable picture, a missing one and
    // an unknown user all give an empty entry, so the asker gets an answer for each id.
    EXPECT_EQ(setAnnsPicture("no image"), "");

    const auto response = eves.ask<UserThumbnailsRequest>(FlatSet{ann.m_userId, bob.m_userId, NoSuchId});

    EXPECT_EQ(response.userThumbnails(),
              (UserThumbnails{{ann.m_userId, ""}, {bob.m_userId, ""}, {NoSuchId, ""}}));
}

TEST_F(UserPictures, aShortListOfThumbnailsOvertakesALongOne)
{
    const FlatSet<qint64> userIds = addUsersWithPicture(200, pngOf(Qt::green));
    EXPECT_EQ(setAnnsPicture(pngOf(Qt::red)), "");
    bobs.send(make<UserThumbnailsRequest>(userIds));
    bobs.send(make<UserThumbnailsRequest>(FlatSet{ann.m_userId}));
    eves.send(make<UserThumbnailsRequest>(userIds));

    // Bob asked for the 200 first, yet the answer with the single thumbnail must be the first to
    // arrive.
    EXPECT_THAT(bobs.waitFor<UserThumbnailsResponse>().userThumbnails(), SizeIs(1));
    for (TestClient* client : {&bobs, &eves})
        EXPECT_THAT(client->waitFor<UserThumbnailsResponse>().userThumbnails().values(),
                    AllOf(SizeIs(200), Each(SizeIs(Gt(0)))));
}

TEST_F(UserPictures, aThumbnailIsOfThePictureThatIsStored)
{
    EXPECT_EQ(setAnnsPicture(pngOf(Qt::red)), "");
    // Right after the server has begun to make it.
    const auto change = [&](const NetworkMessage&, TcpConnection*) {
        pictures()->createOrUpdateUserPicture(ann.m_userId, pngOf(Qt::blue), {});
    };
    // Qt calls slots in the order of connection, so the change comes after the handlers that were
    // there before. It happens once only, at the first message from now on, which is the request
    // that annsThumbnail() sends.
    QObject::connect(server(), &TarnelServer::networkMessage, server(), change, Qt::SingleShotConnection);
    EXPECT_LT(annsThumbnail().pixelColor(9, 9).red(), 50);
}

TEST_F(UserPictures, thumbnailsComeHoweverOftenSomebodyChangesHisPicture)
{
    QTimer eachPass;
    eachPass.callOnTimeout([&] { pictures()->createOrUpdateUserPicture(ann.m_userId, pngOf(Qt::blue), {}); });
    // With an interval of 0 the picture is replaced on each pass of the event loop. A server that
    // began anew after each change would never answer.
    eachPass.start(0);
    EXPECT_EQ(annsThumbnail().size(), QSize(64, 64));
}

TEST_F(UserPictures, thumbnailsUnderWayDoNotKeepTheServerFromStopping)
{
    const FlatSet<qint64> userIds = addUsersWithPicture(200, pngOf(Qt::green));
    bobs.send(make<UserThumbnailsRequest>(userIds));
    // Makes sure that the work has begun, while most of the 200 thumbnails may still be ahead.
    ASSERT_TRUE(waitUntil([&] { return pictures()->isThumbnailKept(userIds.first()); }));
    stop();
    EXPECT_TRUE(bobs.waitUntilClosed());
}

TEST_F(UserPictures, aListOfThumbnailsIsCutToFitAFrame)
{
    QList<qint64> ids(700'000);
    std::iota(ids.begin(), ids.end(), 1);

    // Not over a connection: our own reader would not spend that much memory on one message.
    RequestResult result(QString{});
    ASSERT_TRUE(
        networkMessageProcessor()->tryHandleForUser(make<UserThumbnailsRequest>(FlatSet(ids)), eve.m_userId,
                                                    {}, [&](const RequestResult& given) { result = given; }));
    // The callback writes to the local result, so the test must not go on before it has been
    // called.
    ASSERT_TRUE(waitUntil([&] { return result.m_response != nullptr; }));

    EXPECT_THAT(result.m_response->toByteArray(Compression::Forbidden).size(),
                AllOf(Gt(7'000'000), Lt(DataFrame::MaxPayloadSize)));
    const UserThumbnails& thumbnails = result.m_response->as<UserThumbnailsResponse>()->userThumbnails();
    // The ids asked for are 1, 2, 3 and so on. If the last key equals the number of entries, none
    // is missing in between: 500,000 entries must be the ids 1 to 500,000, and only the end was
    // cut off.
    EXPECT_EQ(thumbnails.lastKey(), thumbnails.size());
}

} // namespace
