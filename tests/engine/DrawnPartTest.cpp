/*
 * Tests drawnPart on PNG, JPEG, ICO and ICNS pictures built in memory. Extra pieces are put into
 * an encoded picture at a known offset, and the result is compared byte for byte with what should
 * remain. The last test cuts pictures short instead and only bounds the size of the result.
 */
#include "engine/users/DrawnPart.h"

#include "support/Test.h"

#include <QBuffer>
#include <QImage>
#include <QtEndian>

namespace {

QByteArray encoded(const char* format)
{
    QImage image(8, 8, QImage::Format_RGB32);
    image.fill(Qt::red);
    QBuffer bytes;
    EXPECT_TRUE(image.save(&bytes, format)) << format;
    return bytes.data();
}

QByteArray bigEndian(quint32 number)
{
    char bytes[sizeof(number)];
    qToBigEndian(number, bytes);
    return {bytes, sizeof(bytes)};
}

QByteArray icnsBlock(const QByteArray& type, const QByteArray& data)
{
    // The size field counts its own four bytes and the four of the type, so a block without data
    // has size 8.
    return type + bigEndian(8 + data.size()) + data;
}

QByteArray withInserted(QByteArray picture, qsizetype position, const QByteArray& bytes)
{
    return picture.insert(position, bytes);
}

} // namespace

TEST(DrawnPart, ofAPngHasNoCommentsAndEachColourChunkOnce)
{
    // A PNG's 8-byte signature and 25-byte header chunk end at 33; its empty closing chunk takes
    // the last 12 bytes.
    constexpr qsizetype HeadEnd = 33, TailSize = 12;
    const QByteArray png = encoded("png");
    const QByteArray packedComment = hex("00000003 7a545874 6b0000 00000000");
    const QByteArray gamma = hex("00000004 67414d41 0000b18f 0bfc6105");

    EXPECT_EQ(drawnPart(png), png);
    EXPECT_EQ(drawnPart(withInserted(png, HeadEnd, packedComment.repeated(9))), png);
    EXPECT_EQ(drawnPart(withInserted(png, png.size() - TailSize, packedComment)), png);
    EXPECT_EQ(drawnPart(withInserted(png, HeadEnd, gamma.repeated(9))), withInserted(png, HeadEnd, gamma));
}

TEST(DrawnPart, ofAJpegHasNoCommentsAndNoMoreOfAProfileThanThereCanBe)
{
    const QByteArray jpeg = encoded("jpeg");
    const QByteArray comment = hex("fffe 0003 61"), exif = hex("ffe1 0002"), profile = hex("ffe2 0002");

    EXPECT_EQ(drawnPart(jpeg), jpeg);
    EXPECT_EQ(drawnPart(withInserted(jpeg, 2, comment.repeated(9) + exif.repeated(9))), jpeg);
    EXPECT_EQ(drawnPart(withInserted(jpeg, jpeg.size() - 2, comment)), jpeg);
    // A JPEG numbers the segments of a colour profile in one byte, from 1, so at most 255 of the
    // 999 stay.
    EXPECT_EQ(drawnPart(withInserted(jpeg, 2, profile.repeated(999))),
              withInserted(jpeg, 2, profile.repeated(255)));
}

TEST(DrawnPart, ofAnIconFileHasThePicturesInsideWithoutTheirComments)
{
    const QByteArray png = encoded("png");
    const QByteArray commented = withInserted(png, 33, hex("00000003 7a545874 6b0000 00000000"));
    // A 6-byte head with a count of two and two 16-byte entries put the first picture at 38, hex
    // 26. ICO sizes are little-endian, hence the swap before bigEndian; the second entry is
    // filler.
    const QByteArray directory = hex("0000 0100 0200  00000000 0100 2000")
                                 + bigEndian(qbswap(quint32(commented.size()))) + hex("26000000")
                                 + QByteArray(16, 'x');
    EXPECT_EQ(drawnPart(directory + commented + "the second icon"), png);

    const QByteArray icon = icnsBlock("ic07", png), commentedIcon = icnsBlock("ic07", commented);
    const QByteArray contents = icnsBlock("TOC ", "ic07" + bigEndian(commentedIcon.size()));
    const QByteArray emptyIcons = icnsBlock("ic10", "").repeated(999);
    // The table of contents and the empty blocks go, and the outer size shrinks with them.
    EXPECT_EQ(drawnPart(icnsBlock("icns", contents + emptyIcons + commentedIcon + icon)),
              icnsBlock("icns", icon + icon));
    EXPECT_EQ(drawnPart(icnsBlock("icns", icnsBlock("open", commentedIcon))), icnsBlock("icns", icon));
    EXPECT_EQ(drawnPart(icnsBlock("icns", icon.repeated(999))), icnsBlock("icns", icon.repeated(100)));
}

TEST(DrawnPart, ofAPictureThatEndsEarlyIsWhatIsThere)
{
    const QByteArray png = encoded("png");
    for (const QByteArray& picture : {png, encoded("jpeg"), icnsBlock("icns", icnsBlock("ic07", png))}) {
        // A cut at any length, 0 included, may give at most 8 bytes more than went in, as many as
        // a block header has.
        for (qsizetype size = 0; size < picture.size(); ++size)
            EXPECT_LE(drawnPart(picture.first(size)).size(), size + 8) << size;
    }
}
