/*
 * Runs small tape catalogs in four formats through their readers and compares the names, dates,
 * sizes and folder trees that result. A ForeignFile holds the sample, and its read() returns the
 * outcome and replaces the content of catalogs. The trees give each path with its size, and
 * folders end in a slash. The samples are shared: later tests pair them with the readers by index
 * and cut, extend or damage them, so changing one affects more than the test next to it.
 */
#include "cataloging/timezone.h"
#include "importers/foreignfile.h"
#include "importers/tapes/tapes.h"
#include "support/fuzz.h"

#include <zlib.h>

static const QString tapeUuid = "5d217f76-53e5-4d6f-91d1-c4213d94a742";

// The outermost directory stands for the tape. Names in extents and attributes must not replace
// the file's own, the future element has to be passed over with its file, and a length may come
// before the name. In the encoded name, %C3%A4 is ä and %3A a colon, which the tree shows as a
// slash: Day ä/1.
static const QByteArray ltfs = R"(<?xml version="1.0" encoding="UTF-8"?>
<ltfsindex version="2.2.0">
    <creator>IBM LTFS 2.2 &amp; Linux</creator>
    <volumeuuid>5d217f76-53e5-4d6f-91d1-c4213d94a742</volumeuuid>
    <generationnumber>3</generationnumber>
    <location><partition>a</partition><startblock>6</startblock></location>
    <directory>
        <name>Reels</name>
        <creationtime>2011-02-16T19:41:32.531867000Z</creationtime>
        <contents>
            <directory>
                <name percentencoded="true">Day%20%C3%A4%3A1</name>
                <creationtime>2005-07-03T12:05:59.999999999Z</creationtime>
                <changetime>2005-07-04T12:05:00Z</changetime>
                <contents>
                    <file>
                        <name>R&amp;D.mov</name>
                        <length>5000000000</length>
                        <creationtime>2005-01-03T12:05:33.5Z</creationtime>
                        <changetime>2005-01-03 12:05:33</changetime>
                        <extendedattributes><xattr><key>name</key><value>x</value></xattr></extendedattributes>
                        <extentinfo><extent><name>no name</name><length>1</length></extent></extentinfo>
                    </file>
                    <directory><name>Empty</name><contents/></directory>
                    <future><file><name>unknown</name></file></future>
                </contents>
            </directory>
            <file>
                <length>7</length>
                <name>notes.txt</name>
                <changetime>2011-02-16T19:41:32Z</changetime>
                <modifytime>2005-01-03T12:05:33Z</modifytime>
                <accesstime>2011-02-16T19:41:32Z</accesstime>
            </file>
        </contents>
    </directory>
</ltfsindex>
)";

// Seconds are 0 because the dates of items are compared by the minute: 12:05:59.999999999Z in the
// sample has to equal 14:05 here. The hours are local time.
static TMTime tapeTime(int year, int month, int day, int hour, int minute)
{
    return makeTamblorFullDateTime(year, month, day, hour, minute, 0);
}

TEST(Tapes, LtfsIndexHasNestedFolders)
{
    // Local time is one hour ahead of UTC, and two from the last Sunday of March to the last of
    // October. So 12:05Z is expected as 14:05 in July and as 13:05 in January.
    const TimeZone berlin("CET-1CEST,M3.5.0,M10.5.0/3");
    ForeignFile file("Archive 12.schema", ltfs);
    EXPECT_EQ(file.read(readLtfs).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 1u);
    const ForeignCatalog &tape = file.catalogs[0];
    // 5000000000 does not fit into 32 bits, and the folder has to show the sum of its contents.
    EXPECT_EQ(tape.tree(),
        QStringList(
            {"Day ä/1/ 5000000000", "Day ä/1/R&D.mov 5000000000", "Day ä/1/Empty/ 0", "notes.txt 7"}));
    EXPECT_EQ(tape.record("Day ä/1/").created, tapeTime(2005, 7, 3, 14, 5));
    EXPECT_EQ(tape.record("Day ä/1/").modified, tapeTime(2005, 7, 4, 14, 5));
    EXPECT_EQ(tape.record("Day ä/1/R&D.mov").created, tapeTime(2005, 1, 3, 13, 5));
    // The sample writes this time with a space instead of T and without Z, so it is not taken as a
    // date and 0 remains.
    EXPECT_EQ(tape.record("Day ä/1/R&D.mov").modified, 0u);
    EXPECT_EQ(tape.record("notes.txt").modified, tapeTime(2005, 1, 3, 13, 5)); // not when it was archived
    EXPECT_EQ(tape.text(CatalogField::Name), "Archive 12");
    EXPECT_EQ(tape.text(CatalogField::VolumeName), tapeUuid);
    EXPECT_EQ(tape.text(CatalogField::Uuid), tapeUuid);
    EXPECT_EQ(tape.text(CatalogField::Comment), "IBM LTFS 2.2 & Linux\nGeneration Number: 3");
    EXPECT_EQ(tape.catalog.block.mVolumeType, 22u);
    EXPECT_EQ(tape.catalog.block.mFSType, 15u);
}

// The name of the file comes first, as with Archive 12 above. If it is merely the volume UUID, the
// outermost directory names the catalog, and if that has no name either, the UUID is used after
// all.
TEST(Tapes, LtfsRootIsTheTapeAndNotAFolder)
{
    ForeignFile named(tapeUuid + ".schema", ltfs);
    named.read(readLtfs);
    EXPECT_EQ(named.catalogs.at(0).text(CatalogField::Name), "Reels");

    // A tape without a name.
    named.write(QByteArray(ltfs).replace("<name>Reels</name>", "<name/>"));
    named.read(readLtfs);
    EXPECT_EQ(named.catalogs.at(0).text(CatalogField::Name), tapeUuid);
    EXPECT_EQ(named.catalogs.at(0).tree().size(), 4);

    // Nothing lies below the outermost directory, so the file counts as imported but yields no
    // catalog. Imported alone does not promise that there is one.
    named.write(
        "<?xml version=\"1.0\"?><ltfsindex><directory><name>a</name><contents/></directory></ltfsindex>");
    EXPECT_EQ(named.read(readLtfs).kind, ImportOutcome::Imported);
    EXPECT_TRUE(named.catalogs.empty());
}

// Calling a function within itself for every level could exhaust the stack here, so open folders
// must not cost call depth. The outermost one is the tape, which leaves 99,999 items.
TEST(Tapes, LtfsIndexMayNestToAnyDepth)
{
    constexpr int depth = 100'000;
    const QByteArray opened = "<directory><name>d</name><contents>", closed = "</contents></directory>";
    ForeignFile file("deep.xml",
        "<?xml version=\"1.0\"?><ltfsindex>" + opened.repeated(depth) + closed.repeated(depth)
            + "</ltfsindex>");
    EXPECT_EQ(file.read(readLtfs).kind, ImportOutcome::Imported);
    EXPECT_EQ(file.catalogs.at(0).catalog.data.count(), quint64(depth - 1));
}

// Files form a flat list and name their folders. In the first, directoryname contradicts fullpath
// and wins, and its doubled backslash counts as one separator. In the second it is empty, so
// fullpath gives the folder. The third has no name and is dropped.
static const QByteArray proMax = R"(<ltfsindex version="1.0">
<creator>ProMax</creator>
<generationnumber>9</generationnumber>
<file>
<name>R&amp;D.mov</name>
<size>30</size>
<fullpath>Other\R&amp;D.mov</fullpath>
<directoryname>Reels\\A &amp; B</directoryname>
<creationtime>2005-07-03T12:05:33.531867000Z</creationtime>
<changetime>2005-07-04T12:05:33.531867000Z</changetime>
</file>
<file>
<name percentencoded="true">a%20b</name>
<size>4</size>
<directoryname></directoryname>
<fullpath>Reels\a b</fullpath>
</file>
<file>
<name></name>
</file>
<file>
<name>top</name>
<fullpath>top</fullpath>
</file>
</ltfsindex>
)";

TEST(Tapes, ProMaxFilesListTheirFolders)
{
    const TimeZone berlin("CET-1CEST,M3.5.0,M10.5.0/3");
    for (const char *declaration : {"", "<?xml version=\"1.0\"?>\r\n"}) {
        ForeignFile file("LTO 5.xml", declaration + proMax);
        // Both formats have ltfsindex as their root element, so that name alone cannot tell them
        // apart.
        EXPECT_EQ(file.read(readLtfs).kind, ImportOutcome::OtherFormat);
        EXPECT_EQ(file.read(readProMax).kind, ImportOutcome::Imported);
        ASSERT_EQ(file.catalogs.size(), 1u);
        const ForeignCatalog &tape = file.catalogs[0];
        // Reels has 30 bytes in A & B and 4 directly, 34 in all. The last file states no size and
        // gets 0.
        EXPECT_EQ(tape.tree(),
            QStringList({"Reels/ 34", "Reels/A & B/ 30", "Reels/A & B/R&D.mov 30", "Reels/a b 4", "top 0"}));
        EXPECT_EQ(tape.record("Reels/A & B/R&D.mov").created, tapeTime(2005, 7, 3, 14, 5));
        EXPECT_EQ(tape.record("Reels/A & B/R&D.mov").modified, tapeTime(2005, 7, 4, 14, 5));
        EXPECT_EQ(tape.text(CatalogField::Name), "LTO 5");
        EXPECT_EQ(tape.text(CatalogField::Comment), "ProMax\nGeneration Number: 9");
        EXPECT_EQ(tape.catalog.block.mVolumeType, 22u);
        EXPECT_EQ(tape.catalog.block.mFSType, 15u);
    }
}

// This is not well-formed XML: values end with </>, </I> or </i>, the case of tags varies and the
// ampersand is bare, so a strict XML parser would reject it. Days may have a single digit.
static const QByteArray cacheA = R"(<Catalog>
<TOC>
<vol_name>Reel 5</>
<serial>AB-12</>
<media_pool>Shelf</>
<date_time_last_written>2005-07-3 14:05:33</>
</TOC>
<File>
<filename>Day 1</>
<dirname>/Reels</>
<type>5</I>
</File>
<file>
<filename>a & b.mov</>
<dirname>/Reels/Day 1</>
<mtime>2005-07-4 14:05:33</>
<atime>2005-07-3 14:05:33</>
<size>5000000000</i>
<type>0</I>
</FILE>
<File>
<filename>.hidden</>
<dirname>/Reels/Day 1</>
<size>7</size>
</File>
</Catalog>
)";

TEST(Tapes, CacheACatalog)
{
    ForeignFile file("catalog.xml", cacheA);
    EXPECT_EQ(file.read(readCacheA).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 1u);
    const ForeignCatalog &tape = file.catalogs[0];
    // Reels has no entry of its own and comes from the dirname of the others. The hidden file is
    // expected with 0 bytes, so its 7 do not reach the folders either.
    EXPECT_EQ(tape.tree(),
        QStringList({"Reels/ 5000000000", "Reels/Day 1/ 5000000000", "Reels/Day 1/a & b.mov 5000000000",
            "Reels/Day 1/.hidden 0"}));
    EXPECT_EQ(tape.record("Reels/Day 1/a & b.mov").modified, tapeTime(2005, 7, 4, 14, 5));
    // The sample has no creation time, and the date expected here is the one in atime.
    EXPECT_EQ(tape.record("Reels/Day 1/a & b.mov").created, tapeTime(2005, 7, 3, 14, 5));
    EXPECT_EQ(tape.text(CatalogField::Name), "Reel 5");
    EXPECT_EQ(tape.text(CatalogField::OwnSerialNumber), "AB-12");
    EXPECT_EQ(tape.text(CatalogField::Location), "Shelf");
    EXPECT_EQ(tape.text(CatalogField::Comment), "Import from Cache-A XML Catalog");
    // Unlike the dates of items, this one keeps its 33 seconds.
    EXPECT_EQ(
        tape.catalog.block.mVolumeCreated, convCFDateRefToMacTime(civilDateTime(2005, 7, 3, 14, 5, 33)));
}

// Only lines that begin with VL: are entries, which excludes MVL:. One path contains "label = " to
// show that this must not rename the tape. The entry for c lacks a size, and the folder Tape
// Source comes twice but may be listed only once.
static const QByteArray bru = "Started:  Sun Jul 3 14:05:33 2005\n"
                              "label = Tape 7\narchive ID = 4f2a\n"
                              "VL: f|x|0|      /Volumes/Tape Source/\n"
                              "VL: f|x|2048|   /Volumes/Tape Source/label = a.mov\n"
                              "VL: f|x|0|      /Volumes/Tape Source/.cache/\n"
                              "VL: f|x|9|      /Volumes/Tape Source/.cache/b\n"
                              "VL: f|5         /Volumes/Tape Source/c\n"
                              "VL: f|x|0|      /Volumes/Tape Source/\n"
                              "VL: f|x|6789 | /etc/d\n"
                              "MVL: /no/entry\n";

TEST(Tapes, BruListingWithItsLog)
{
    ForeignFile file("listing.txt", bru);
    EXPECT_EQ(file.read(readBru).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 1u);
    const ForeignCatalog &tape = file.catalogs[0];
    // 2057 is 2048 + 9. The leading /Volumes/ is dropped, while etc, which lies outside it,
    // becomes a folder at the top.
    EXPECT_EQ(tape.tree(),
        QStringList({"Tape Source/ 2057", "Tape Source/label = a.mov 2048", "Tape Source/.cache/ 9",
            "Tape Source/.cache/b 9", "Tape Source/c 0", "etc/ 6789", "etc/d 6789"}));
    EXPECT_EQ(tape.text(CatalogField::Name), "BRU Tape 7 (Archive ID 4f2a)");
    EXPECT_EQ(tape.text(CatalogField::Comment), "Import from TOLIS Group BRU or ArGest Backup");
    EXPECT_EQ(tape.catalog.block.mVolumeType, 22u);
    EXPECT_EQ(
        tape.catalog.block.mVolumeCreated, convCFDateRefToMacTime(civilDateTime(2005, 7, 3, 14, 5, 33)));

    // The log is found beside the listing by the archive ID. Its lines end with bare carriage
    // returns, and the one after the request to label the tape replaces the standard comment.
    QFile log(file.folder() + "/4f2a_Run.log");
    ASSERT_TRUE(log.open(QFile::WriteOnly));
    log.write("start\rPlease label the tape or set from the run:\rM\xC3\xBCll 7\rend");
    log.close();
    file.read(readBru);
    EXPECT_EQ(file.catalogs.at(0).text(CatalogField::Comment), "Müll 7");

    // An archive ID must not be used as a path.
    ForeignFile hostile("listing.txt", QByteArray(bru).replace("4f2a", file.folder().toUtf8() + "/4f2a"));
    hostile.read(readBru);
    EXPECT_NE(hostile.catalogs.at(0).text(CatalogField::Comment), "Müll 7");
}

// A leading dot makes an item invisible. Without .cache and its file b, Tape Source drops from
// 2057 to 2048 bytes.
TEST(Tapes, InvisibleItemsAreSkippedWithTheirContents)
{
    const struct {
        ReadForeignFile read;
        QByteArray content;
        QStringList tree;
    } cases[] = {
        {readBru, bru,
            {"Tape Source/ 2048", "Tape Source/label = a.mov 2048", "Tape Source/c 0", "etc/ 6789",
                "etc/d 6789"}},
        {readCacheA, cacheA,
            {"Reels/ 5000000000", "Reels/Day 1/ 5000000000", "Reels/Day 1/a & b.mov 5000000000"}},
    };
    for (const auto &c : cases) {
        const ForeignFile file("list.txt", c.content);
        ListedVolumes volumes(0);
        UnseenProgress progress;
        c.read({.path = file.path(), .ignoresInvisible = true}, volumes, progress);
        EXPECT_EQ(ForeignCatalog{volumes.all()[0]->take()}.tree(), c.tree);
    }
}

// A thousand lines or folders precede the first .mov file. If one appears in the tree, the reader
// ran on despite the request to stop. Having no catalog at all is accepted too.
TEST(Tapes, CanBeStoppedBetweenFiles)
{
    constexpr int lines = 1000;
    const struct {
        ReadForeignFile read;
        QByteArray content;
    } cases[] = {
        {readBru, QByteArray("of something else\n").repeated(lines) + bru},
        {readCacheA, QByteArray("<p>of something else</p>\n").repeated(lines) + cacheA},
        {readLtfs,
            "<?xml version=\"1.0\"?><ltfsindex><directory><contents>"
                + QByteArray("<directory><name>a</name></directory>").repeated(lines)
                + "<file><name>b.mov</name></file></contents></directory></ltfsindex>"},
    };
    for (const auto &[read, content] : cases) {
        ForeignFile file("tape.xml", content);
        EarlyStop progress;
        file.read(read, progress);
        EXPECT_TRUE(file.catalogs.empty() || file.catalogs[0].tree().filter(".mov").isEmpty());
    }
}

// Both arrays must keep the same order, as tests use one index for both. soundTapes copies the
// samples and has to stay below them, because objects in one source file are initialized from top
// to bottom.
static constexpr ReadForeignFile allTapes[] = {readLtfs, readProMax, readCacheA, readBru};
static const QByteArray soundTapes[] = {ltfs, proMax, cacheA, bru};

// All files are called tape.xml, so the content has to decide. Of the 16 pairs, the 4 with equal
// indexes are accepted, and a refused file must leave no catalog.
TEST(Tapes, OnlyItsOwnReaderAcceptsEach)
{
    for (size_t i = 0; i < std::size(soundTapes); ++i) {
        ForeignFile file("tape.xml", soundTapes[i]);
        for (size_t reader = 0; reader < std::size(allTapes); ++reader) {
            EXPECT_EQ(file.read(allTapes[reader]).kind,
                i == reader ? ImportOutcome::Imported : ImportOutcome::OtherFormat)
                << i << reader;
            EXPECT_EQ(file.catalogs.empty(), i != reader) << i << reader;
        }
    }
}

// The last sample is left out: it is a plain listing without closing tags, so bru has to stay at
// the end of the array. What was read before the cut must be kept as one catalog.
TEST(Tapes, TruncatedFilesAreReported)
{
    for (size_t i = 0; i < std::size(soundTapes) - 1; ++i) {
        ForeignFile file("tape.xml", soundTapes[i].first(soundTapes[i].lastIndexOf("</") - 20));
        EXPECT_EQ(file.read(allTapes[i]).kind, ImportOutcome::Trouble) << i;
        EXPECT_EQ(file.catalogs.size(), 1u) << i;
    }
    ForeignFile between("tape.xml", proMax.first(proMax.indexOf("</file>") + 10));
    EXPECT_EQ(between.read(readProMax).kind, ImportOutcome::Trouble);
}

// The damage is not known in advance, so this asks only that reading ends and that no catalog
// lists more items than the undamaged sample has bytes.
TEST(Tapes, DamagedOnesHaveAnEnd)
{
    ForeignFile file("tape.xml");
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const size_t tape = fuzzer.upTo(std::size(allTapes));
        file.write(fuzzer.damaged(soundTapes[tape]).toByteArray());
        file.read(allTapes[tape]);
        for (const ForeignCatalog &catalog : file.catalogs)
            ASSERT_LE(catalog.tree().size(), soundTapes[tape].size());
    }
}
