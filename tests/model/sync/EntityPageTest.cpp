/*
 * Checks how a map of ids and times is cut into pages with a checksum each, and how those add up
 * to one checksum for the whole map. Expected values come from Qt's own SHA-1 or from a full
 * calculation. The last two tests compare SummaryChecksum, which is told of each change by
 * noteChange, with paginating the map from scratch.
 */
#include "model/sync/EntityIdToLastModifiedMap.h"
#include "model/sync/SummaryChecksum.h"
#include "support/LogCapture.h"
#include "support/Test.h"

#include <QCryptographicHash>
#include <QRandomGenerator>

using testing::ElementsAre;

namespace {

// Not the implementation that the server uses.
QByteArray sha1(const QByteArray& bytes)
{
    return QCryptographicHash::hash(bytes, QCryptographicHash::Sha1);
}

} // namespace

TEST(EntityPage, checksumCoversIdsAndTimesAndNothingElse)
{
    // A page hashes its pairs as 8-byte little-endian numbers, so the time 1000 (0x03e8) appears
    // as e803. With two entries to a page, id 9 is left alone on the second.
    const QByteArray first = sha1(hex("0300000000000000 e803000000000000 0700000000000000 ed03000000000000"));
    const QByteArray second = sha1(hex("0900000000000000 f203000000000000"));

    const EntityPageList pages = EntityIdToLastModifiedMap{{3, 1000}, {7, 1005}, {9, 1010}}.paginate(2);
    EXPECT_THAT(pages.m_pages, ElementsAre(EntityPage::of(3, 7, first), EntityPage::of(9, 9, second)));
    EXPECT_EQ(pages.calculateChecksum(), sha1(first + second));
    EXPECT_EQ(EntityPageList(EntityIdToLastModifiedMap().paginate(2)).calculateChecksum(), sha1({}));
}

TEST(EntityPage, holdsAtLeastOneEntryWhateverTheSize)
{
    const EntityIdToLastModifiedMap map = {{1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}};
    // Five entries at two to a page give 2 + 2 + 1, so three pages. Sizes below 1 count as 1, and
    // the largest size must not overflow when the number of pages is rounded up.
    const std::pair<qint64, int> cases[] = {{2, 3}, {5, 1}, {LLONG_MAX, 1}, {1, 5}, {0, 5}, {-3, 5}};
    for (const auto& [pageSize, pageCount] : cases)
        EXPECT_EQ(map.paginate(pageSize).size(), pageCount) << pageSize;
}

TEST(EntityPageList, isSentAndPrintedPageByPage)
{
    const EntityPageList pages({EntityPage::of(3, 7, hex("aabbcc"))});
    EXPECT_EQ(pages.toString(), "EntityPageList[{3-7:aabbcc}]");
    EXPECT_EQ(pages.m_pages[0].toString(),
              "QString EntityPage[m_minEntityId=3, m_maxEntityId=7, m_checksum=aabbcc]");

    ArgList args;
    WireItem<EntityPageList>::write(args, pages);
    // The lengths are nested: the page has 9 + 9 + 5 + 3 = 26 bytes (0x1a), and the list adds the
    // page's header of 5 to make 31 (0x1f).
    EXPECT_EQ(args.data(),
              hex("18 1f000000  18 1a000000  08 0300000000000000 08 0700000000000000 18 03000000 aabbcc"));
    ArgReader reader(args);
    EXPECT_EQ(WireItem<EntityPageList>::read(reader), pages);
}

TEST(EntityPage, keepsAChecksumOfAnyLength)
{
    // A SHA-1 has 20 bytes, so the sizes lie on both sides of that as well as at zero.
    for (const int size : {0, 19, 20, 21}) {
        const QByteArray checksum = sha1("a").repeated(2).first(size);
        ArgList args;
        WireItem<EntityPage>::write(args, EntityPage::of(3, 7, checksum));
        ArgReader reader(args);
        EXPECT_EQ(WireItem<EntityPage>::read(reader).m_checksum.toByteArray(), checksum);
    }
}

TEST(EntityPageList, anEmptyPageIsRefusedByThePageAndByTheList)
{
    LogCapture log;
    ArgReader reader(hex("18 05000000  18 00000000"));
    WireItem<EntityPageList>::read(reader);
    EXPECT_TRUE(reader.hasError());

    const QStringList lines = log.take();
    ASSERT_EQ(lines.size(), 2);
    EXPECT_TRUE(lines[0].startsWith("Wrong args:") && lines[1].startsWith("Wrong args:"));
}

TEST(SummaryChecksum, followsAnyChangesOfItsMap)
{
    for (const qint64 pageSize : {-1, 1, 3, 10, INT_MAX}) {
        // The fixed seed repeats the same changes for each page size and in each run.
        QRandomGenerator random(7);
        EntityIdToLastModifiedMap map;
        SummaryChecksum summary(pageSize);
        for (int step = 0; step < 1000; ++step) {
            const qint64 id = random.bounded(40);
            if (random.bounded(3) == 0)
                map.remove(id);
            else
                map.insert(id, step);
            // Also called when the removed id was not in the map, so a note without a real change
            // must do no harm. As only about a third of the steps calculate, several notes often
            // pile up first.
            summary.noteChange(id);
            if (random.bounded(3) == 0) {
                ASSERT_EQ(summary.calculate(map), EntityPageList(map.paginate(pageSize)).calculateChecksum())
                    << "page size " << pageSize << ", step " << step;
            }
        }
    }
}

TEST(SummaryChecksum, doesNotHashThePagesBeforeAChangeAgain)
{
    EntityIdToLastModifiedMap map = {{1, 1}, {2, 2}, {3, 3}};
    SummaryChecksum summary(2);
    summary.calculate(map);

    map.insert(4, 4);
    summary.noteChange(4);
    const QByteArray expected = EntityPageList(map.paginate(2)).calculateChecksum();
    // With two entries to a page, the noted change of id 4 touches only the second page. This
    // change of id 1 is not noted, so the result must still match the checksum taken before it.
    map.insert(1, 99); // only another look at the first page could find this
    EXPECT_EQ(summary.calculate(map), expected);
}
