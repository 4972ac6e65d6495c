/*
 * Has the helper process list and unpack archives and disk images, and compares names, sizes,
 * dates, contents and errors. Most samples are made in memory; some are then changed byte by byte,
 * to get rare kinds of discs or exact damage. A Listed object writes the sample into a temporary
 * folder, lets the helper list it and collects the portions that arrive. Its outcome has the error
 * and the volume, from which crashGuardUnpackMembers() can then take files while the object still
 * exists.
 */
#include "catalog/records/itemrecord.h"
#include "cataloging/timezone.h"
#include "core/base/bytes.h"
#include "core/files/checksum.h"
#include "core/files/temporaryfolder.h"
#include "core/formats/zlibdata.h"
#include "helper/archives/archivetool.h"
#include "helper/archives/fixtures/samplearchives.h"
#include "helper/archives/listers.h"
#include "metadata/client/archiveclient.h"
#include "metadata/client/helperclient.h"
#include "metadata/client/helperconnection.h"
#include "platform/system/childprocess.h"
#include "support/filecontent.h"
#include "support/fuzz.h"
#include "support/printers.h"

#include <QDirIterator>
#include <gtest/gtest.h>

namespace {
using Kind = ArchiveKind;

// What the real Glintwick returns for a file.
struct Listed {
    Listed(const CrashGuard &helper, Kind kind, const PackedFiles &files, const QString &name)
    {
        writePacked(source.path(), files);
        // filePath() returns absolute paths unchanged, so a test can also name a file outside the
        // temporary folder. "." stands for the folder itself.
        outcome = crashGuardListArchive(
            *helper, QDir(source.path()).filePath(name), kind, work.path(), [&](const auto &portion) {
                entries.insert(entries.end(), portion.begin(), portion.end());
                ++portions;
                // The return value decides whether the list goes on.
                return true;
            });
    }
    // The name has a leading dash, blanks, wildcards and a letter outside ASCII, so each such test
    // also shows that a file name isn't taken for an option or a pattern.
    Listed(const CrashGuard &helper, Kind kind, const QByteArray &bytes)
        : Listed(helper, kind, {{"-a [*] ä", bytes}}, "-a [*] ä")
    {
    }

    // Returns "folder/", "link@" and "file size", sorted.
    std::string summary() const
    {
        QByteArrayList lines;
        for (const ArchiveEntry &entry : entries) {
            if (entry.type == ArchiveEntry::File)
                lines << entry.path + ' ' + QByteArray::number(entry.size);
            else
                lines << entry.path
                        + (entry.type == ArchiveEntry::Link ? "@"
                                : entry.path.endsWith('/')  ? ""
                                                            : "/");
        }
        // Formats list their entries in different orders. Sorting by bytes makes them comparable
        // and puts capital letters before small ones.
        std::sort(lines.begin(), lines.end());
        return lines.join(", ").toStdString();
    }

    // Both folders are removed together with this object. Tests that unpack from the volume
    // therefore keep it in a variable until they are done.
    const TemporaryFolder source, work{crashGuardTemporaryFolder()};
    std::vector<ArchiveEntry> entries;
    int portions = 0;
    ArchiveOutcome outcome;
};

struct ArchiveListers : testing::Test {
    const CrashGuard helper = crashGuardSimpleInit();
};

// The folder "a/b" has no entry of its own here, only the file in it. Two blanks in a row and
// letters outside ASCII would show names that were split or decoded wrongly.
const PackedFiles someFiles = {
    {"a/"}, {"a/two  blanks.txt", "12345"}, {"a/b/Grüße.txt", "123"}, {"top", "1"}};

TEST_F(ArchiveListers, ReturnNamesSizesAndDates)
{
    // The date of the samples is in July, when New York has daylight saving time. Formats that
    // store UTC and those that store local time must still give the same result.
    const TimeZone zone("America/New_York");
    crashGuardRestartHelperApp(*helper); // so that it has the same time zone
    const char *const files = "a/b/Grüße.txt 3, a/two  blanks.txt 5, top 1";
    // Archives return just the folder that was packed as an entry, whereas a file system on a disk
    // image has an entry for "a/b" too.
    const std::string oneFolder = std::string("a/, ") + files,
                      bothFolders = std::string("a/, a/b/, ") + files;
    // 0x81 and 0xE1 are "ü" and "ß" in the code page of DOS. The literal is divided because the
    // "e" behind it would otherwise be read as another digit of the number.
    PackedFiles dosFiles = someFiles;
    dosFiles[2].path = "a/b/Gr\x81\xE1"
                       "e.txt";
    PackedFiles latinFiles = someFiles;
    latinFiles[2].path = "a/b/Gr\xFC\xDF"
                         "e.txt";
    // The 5000 bytes stand for the program in front of a self-extracting ZIP. The offsets stored
    // in the ZIP don't include them, so the reader has to find out by how much they are off.
    const QByteArray program(5000, 'x'), fat = fatOf(someFiles), iso = isoOf(someFiles);
    // Some samples have entries that the expected list leaves out, such as "__macosx" and the
    // empty name in the first ZIP. The sizes of StuffIt are those of both forks together: "123"
    // and "45" make 5.
    const struct {
        const char *what;
        Kind kind;
        QByteArray bytes;
        std::string expected;
    } cases[] = {
        {"ZIP", Kind::Zip, zipOf(someFiles + PackedFiles{{"__macosx/a/._b", "1"}, {"", "1"}}), oneFolder},
        {"ZIP of DOS", Kind::Zip, zipOf(dosFiles), oneFolder},
        {"ZIP64", Kind::Zip, zipOf(someFiles, {}, true), oneFolder},
        {"self-extracting", Kind::Zip, program + zipOf(someFiles), oneFolder},
        {"self-extracting ZIP64", Kind::Zip, program + zipOf(someFiles, {}, true), oneFolder},
        {"ZIP64 with something behind it", Kind::Zip, zipOf(someFiles, {}, true) + "more", oneFolder},
        {"empty ZIP", Kind::Zip, zipOf({}), ""},
        {"last part of a ZIP", Kind::Zip, // its number and that of the part with the directory
            zipOf(someFiles).replace(
                "PK\5\6" + QByteArray(4, 0), ByteWriter().bytes("PK\5\6").u16(2).u16(2).result()),
            oneFolder},
        {"TAR", Kind::Tar, tarOf(someFiles + PackedFiles{{"./"}, {"a/.b", "1"}, {"x", "->top"}}),
            oneFolder + ", x 0"},
        {"TAR in Latin-1", Kind::Tar, tarOf(latinFiles), oneFolder},
        {"TGZ", Kind::Tar, platform::runChild("gzip", {}, 60'000, 1 << 20, tarOf(someFiles)).output,
            oneFolder},
        {"RAR", Kind::Rar, rar4Of(dosFiles + PackedFiles{{"z/empty"}}), files + std::string(", z/")},
        {"RAR in Unicode", Kind::Rar, rar4Of({{QByteArray("__\0\x04\x50\x14\x30", 7), "1"}}), "Да 1"},
        {"RAR 5", Kind::Rar, rar5Of(someFiles + PackedFiles{{"empty"}}), files},
        {"StuffIt", Kind::StuffIt, stuffItOf({{"both", "123", "45"}, {"fork", "", "1"}, {"plain", "1234"}}),
            "both 5, fork 1, plain 4"},
        {"ISO", Kind::DiskImage, isoOf(someFiles + PackedFiles{{"x", "->/etc"}}), bothFolders + ", x@"},
        {"UDF", Kind::DiskImage, isoOf(someFiles, {"-udf"}), bothFolders},
        {"files only in UDF", Kind::DiskImage, isoOf(someFiles, {"-udf", "-R", "-hide", "*"}), bothFolders},
        {"FAT", Kind::DiskImage, fat, bothFolders},
        {"partitions", Kind::DiskImage, partitionedDiskOf({QByteArray(8192, 'x'), fat, iso}), bothFolders},
        {"sparse image", Kind::DiskImage, sparseImageOf(iso), bothFolders},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(row.what);
        const Listed listed(helper, row.kind, row.bytes);
        EXPECT_EQ(listed.outcome.reason(), "no error");
        EXPECT_EQ(listed.summary(), row.expected);
        // Only the dates of files are compared.
        for (const ArchiveEntry &entry : listed.entries) {
            if (entry.type == ArchiveEntry::File) {
                EXPECT_EQ(convTMTimeToNSDate(entry.modified), civilDateTime(2021, 7, 3, 14, 25));
            }
        }
    }
    // A sparse bundle is a folder with several files, so the helper gets the folder and not one
    // file in it.
    EXPECT_EQ(Listed(helper, Kind::DiskImage, sparseBundleOf(fat), ".").summary(), bothFolders);
}

TEST_F(ArchiveListers, DisksOfClassicMacsAreRead)
{
    const TimeZone zone("UTC"); // genisoimage would apply today's daylight saving time
    const PackedFiles files = {{"a folder/a long name with blanks", "12345"}, {"top", "1"}};
    const QStringList options = {"-hfs", "-input-charset", "iso8859-1"};
    // "CD001" marks the descriptors of ISO 9660. Without it, the disc can only be read as HFS,
    // whereas `shared` offers both file systems.
    const QByteArray shared = isoOf(files, options), disk = QByteArray(shared).replace("CD001", "-----");
    // A header of 84 bytes as in images of floppy disks: the size of the contents at 64 and the
    // mark 0x100 at 82, both with the high byte first.
    const QByteArray floppyHeader =
        ByteWriter(ByteReader::BigEndian).zeros(64).u32(quint32(disk.size())).zeros(14).u16(0x100).result();
    for (const QByteArray &image :
        {disk, shared, isoOf(files, options + QStringList{"-part"}), floppyHeader + disk}) {
        const TemporaryFolder target{crashGuardTemporaryFolder()};
        const Listed listed(helper, Kind::DiskImage, image);
        EXPECT_EQ(listed.outcome.reason(), "no error");
        EXPECT_EQ(listed.summary(), "a folder/, a folder/a long name with blanks 5, top 1");
        EXPECT_EQ(convTMTimeToNSDate(listed.entries.back().modified), civilDateTime(2021, 7, 3, 14, 25));
        crashGuardUnpackMembers(*helper, listed.outcome.volume, {files[0].path}, target.path());
        EXPECT_EQ(contentOf(target.path() + '/' + files[0].path), files[0].content);
    }
}

// A card with the file "a/b" between the two pieces of the file "Größe".
QByteArray exfatCard()
{
    constexpr qsizetype sector = 512;
    constexpr quint16 folder = 16, file = 32;
    // Years count from 1980, so 41 is 2021. The time is 16:25 on July 3, and with the offset of
    // two hours it is 14:25 in UTC, which the test expects.
    constexpr quint32 afternoon = (41u << 25) | (7 << 21) | (3 << 16) | (16 << 11) | (25 << 5);
    // The high bit says that the offset is valid, and the rest counts quarters of an hour: 8 of
    // them are two hours. Flag 1 sends the reader to the allocation table, while 3 says that the
    // clusters follow each other and the table isn't used.
    constexpr quint8 twoHoursFromUtc = 128 + 8, hasChain = 1, isInOnePiece = 3;
    constexpr quint32 end = ~0u;
    const auto member = [&](QStringView name, quint16 attributes, quint8 flags, quint32 cluster,
                            quint64 size) {
        ByteWriter entries;
        // Each member takes three entries of 32 bytes: 0x85 with attributes and dates, 0xC0 with
        // size and first cluster, and 0xC1 with the name. The 2 is the number of entries that
        // follow the first.
        entries.u8(0x85).u8(2).u16(0).u16(attributes).u16(0).u32(afternoon).u32(afternoon).zeros(6);
        entries.u8(twoHoursFromUtc).u8(twoHoursFromUtc).zeros(8);
        entries.u8(0xC0)
            .u8(flags)
            .u8(0)
            .u8(quint8(name.size()))
            .u32(0)
            .u64(size)
            .u32(0)
            .u32(cluster)
            .u64(size);
        entries.u8(0xC1).u8(0);
        // One name entry has room for 15 UTF-16 units, which are 30 bytes. Longer names would need
        // more entries, and the count above would have to change with them.
        return entries.field({reinterpret_cast<const char *>(name.utf16()), 2 * name.size()}, 30).result();
    };
    ByteWriter card;
    // The first sector says where things are: the table is in sector 1 and has one sector, the
    // clusters start in sector 2, there are 5 of them, and the top folder is cluster 2. The 9
    // means 2^9 = 512 bytes per sector, and the 0 one sector per cluster.
    card.field("   EXFAT   ", 80).u32(1).u32(1).u32(2).u32(5).u32(2).zeros(8).u8(9).u8(0).zeros(sector - 110);
    // The table has a number for each cluster, starting with 0. Cluster 4 goes on in cluster 6,
    // and the others end where they are.
    card.field(ByteWriter().u32(end).u32(end).u32(end).u32(end).u32(6).u32(end).u32(end).result(), sector);
    // "Größe" has 600 bytes: 512 in cluster 4 and 88 in cluster 6. Cluster 5 between them belongs
    // to "b", so reading straight on would give wrong contents.
    card.field(member(u"a", folder, hasChain, 3, sector) + member(u"Größe", file, hasChain, 4, 600), sector);
    card.field(member(u"b", file, isInOnePiece, 5, 3), sector);
    return card.field(QByteArray(sector, 'x'), sector)
        .field("123", sector)
        .field(QByteArray(88, 'y'), sector)
        .result();
}

TEST_F(ArchiveListers, LargeMemoryCardsAreRead)
{
    const TimeZone zone("UTC");
    crashGuardRestartHelperApp(*helper); // so that it has the same time zone
    const TemporaryFolder target{crashGuardTemporaryFolder()};
    const Listed listed(helper, Kind::DiskImage, exfatCard());
    EXPECT_EQ(listed.outcome.reason(), "no error");
    // The capital "G" comes before "a" because summary() sorts by bytes.
    EXPECT_EQ(listed.summary(), "Größe 600, a/, a/b 3");
    for (const ArchiveEntry &entry : listed.entries)
        EXPECT_EQ(convTMTimeToNSDate(entry.modified), civilDateTime(2021, 7, 3, 14, 25));
    crashGuardUnpackMembers(*helper, listed.outcome.volume, {"Größe", "a/b"}, target.path());
    EXPECT_EQ(contentOf(target.path() + "/Größe"), QByteArray(512, 'x') + QByteArray(88, 'y'));
    EXPECT_EQ(contentOf(target.path() + "/a/b"), "123");
}

TEST_F(ArchiveListers, NamesInZipArchivesAreReadLikeOnTheSystemThatPackedThem)
{
    // The numbers with which ZIP records name the system that packed a file. They decide here how
    // bytes outside ASCII are decoded and whether a backslash separates folders.
    constexpr quint8 dos = 0, unix = 3, classicMac = 7;
    // The first two bytes are "日" in Shift JIS, which can't be told from the number of the system.
    // Only the extra field gives the right name.
    const QByteArray japanese = "\x93\xFA.txt", unicode = "日.txt";
    // The extra field for names in Unicode has a version, the checksum of the plain name and the
    // name in UTF-8. The checksum shows that the field still belongs to this name. Its length is 5
    // bytes more than the name, for the version and the checksum.
    const QByteArray field = ByteWriter()
                                 .u16(0x7075)
                                 .u16(quint16(5 + unicode.size()))
                                 .u8(1)
                                 .u32(crc32withInitialCrc32(japanese))
                                 .bytes(unicode)
                                 .result();
    const std::tuple<quint8, Packed, const char *> cases[] = {
        {dos, {"\x81.txt"}, "ü.txt 0"},
        {unix, {"\xFC.txt"}, "ü.txt 0"},
        {classicMac, {"\x9F.txt"}, "ü.txt 0"},
        {dos, {japanese, {}, field}, "日.txt 0"},
        {dos, {"a\\b.txt"}, "a/b.txt 0"},
        {unix, {"a\\b.txt"}, "a\\b.txt 0"},
    };
    for (const auto &[system, file, expected] : cases) {
        QByteArray zip = zipOf({file});
        // The system is in the byte at 5 of a record in the directory, behind the signature and
        // the version.
        zip[zip.lastIndexOf("PK\1\2") + 5] = char(system);
        EXPECT_EQ(Listed(helper, Kind::Zip, zip).summary(), expected);
    }
}

// Discs that were written in several sessions can have this.
QByteArray withRootBehindItsFolders(QByteArray iso)
{
    // The volume descriptor is in sector 16. It has the number of sectors at 80 and the record of
    // the top folder at 156.
    constexpr qsizetype sector = 2048, volume = 16 * sector, sizeOfVolume = volume + 80, root = volume + 156;
    const auto setSector = [&](qsizetype at, qsizetype place) { // ISO 9660 stores numbers in both byte orders
        const auto number = quint32(place / sector);
        iso.replace(at, 8, ByteWriter().u32(number).u32(qbswap(number)).result());
    };
    // The sector of a folder is stored at 2 in its record, first with the low byte in front.
    // Reading this copy is enough here, but setSector() has to write both.
    ByteReader place(iso);
    place.seek(root + 2);
    const qsizetype before = place.u32() * sector, now = iso.size();
    // The copy goes behind the last sector, so `now` becomes its place. It must be appended before
    // the loop, which reads the length of its first record to find the second one.
    iso += iso.mid(before, sector);
    for (const qsizetype record : {root, now, now + iso[now]}) // those of the volume, "." and ".."
        setSector(record + 2, now);
    // setSector() divides by the size of a sector, so the size in bytes becomes the number of
    // sectors. It now includes the added one; otherwise the top folder would be outside the
    // volume.
    setSector(sizeOfVolume, iso.size());
    return iso;
}

TEST_F(ArchiveListers, NamesOnIsoDiscsAreComplete)
{
    const QByteArray name = QByteArray(120, 'n') + ".jpg", folder(100, 'f');
    const PackedFiles files = {{folder + '/' + name, "123"}, {"ü", "1"}};
    const std::string whole = (folder + "/, " + folder + '/' + name + " 3, ü 1").toStdString();
    // ISO 9660 allows eight levels of folders, and Rock Ridge moves deeper ones elsewhere and
    // notes where they belong. The name of 240 bytes doesn't fit into a folder record together
    // with the rest, as a record has at most 255 bytes.
    const QByteArray both = isoOf(files, {"-J", "-R"}), deep = "1/2/3/4/5/6/" + QByteArray("ü").repeated(120);
    // "ü" has two bytes in UTF-8 and is replaced by two others, so nothing on the disc moves. As
    // these are no valid UTF-8, the names come from Joliet, which has only 64 characters of the
    // long ones. Files that Joliet lacks make the reader stay with the whole names, and the two
    // bytes are then read as "üü".
    const struct {
        const char *what;
        QByteArray bytes;
        std::string expected;
    } cases[] = {
        {"Rock Ridge", isoOf(files), whole},
        {"with Joliet", both, whole},
        {"folders below the eighth level", isoOf({{deep + "/8/9/a", "1"}}),
            ("1/, 1/2/, 1/2/3/, 1/2/3/4/, 1/2/3/4/5/, 1/2/3/4/5/6/, " + deep + "/, " + deep + "/8/, " + deep
                + "/8/9/, " + deep + "/8/9/a 1")
                .toStdString()},
        {"with its root at the end", withRootBehindItsFolders(isoOf(files)), whole},
        {"names in an unknown encoding", QByteArray(both).replace("ü", "\xFC\xFC"),
            (folder.first(64) + "/, " + folder.first(64) + '/' + name.first(64) + " 3, ü 1").toStdString()},
        {"files that Joliet lacks", isoOf(files, {"-J", "-R", "-hide-joliet", name}).replace("ü", "\xFC\xFC"),
            (folder + "/, " + folder + '/' + name + " 3, üü 1").toStdString()},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(row.what);
        const Listed listed(helper, Kind::DiskImage, row.bytes);
        EXPECT_EQ(listed.outcome.reason(), "no error");
        EXPECT_EQ(listed.summary(), row.expected);
    }
    // The disc lacks its last two sectors, so the file is shorter than its volume says.
    EXPECT_EQ(Listed(helper, Kind::DiskImage, both.chopped(4096)).outcome.error, ArchiveOutcome::Damaged);
}

// People added files to a disc until it was full.
TEST_F(ArchiveListers, ADiscOfSeveralSessionsHasAllTheirFiles)
{
    constexpr qsizetype sector = 2048;
    const TemporaryFolder folder;
    const QString path = folder.path() + "/disc";
    const QByteArray name(120, 'n');
    // `gap` is the number of unused sectors between two sessions. The sample with UDF is a second
    // round, because its files need other checks further below.
    for (const auto &[options, gap] :
        {std::pair<QStringList, qsizetype>{{"-J", "-R"}, 11'400}, {{"-J", "-R", "-udf"}, 1'000}}) {
        SCOPED_TRACE(options.last().toStdString());
        const TemporaryFolder target{crashGuardTemporaryFolder()};
        QByteArray disc = isoOf({{"a/" + name, "1"}, {"first", "one"}}, options);
        qsizetype last = 0;
        for (const PackedFiles &added : {PackedFiles{{"b/" + name, "22"}}, {{"a/third", "333"}}}) {
            // genisoimage reads the disc as it is so far from this file, to take over the folders
            // of the earlier sessions.
            writeFile(path, disc);
            const qsizetype next = disc.size() / sector + gap;
            // "-C" gets the start of the last session and that of the next one. Sectors are
            // counted from the start of the whole disc, so the new session works only at exactly
            // this place.
            const QByteArray session =
                isoOf(added, options + QStringList{"-M", path, "-C", QString("%1,%2").arg(last).arg(next)});
            // Zeros fill the gap up to sector `next`, where genisoimage expects its output to
            // begin.
            disc = disc.leftJustified(next * sector, '\0') + session;
            last = next;
        }
        const Listed listed(helper, Kind::DiskImage, disc);
        EXPECT_EQ(listed.outcome.reason(), "no error");
        EXPECT_EQ(listed.summary(),
            ("a/, a/" + name + " 1, a/third 3, b/, b/" + name + " 2, first 3").toStdString());
        // "first" is from the first session and "a/third" from the last, so both need sectors that
        // are counted from the start of the disc.
        crashGuardUnpackMembers(*helper, listed.outcome.volume, {"first", "a/third"}, target.path());
        EXPECT_EQ(contentOf(target.path() + "/first"), "one");
        EXPECT_EQ(contentOf(target.path() + "/a/third"), "333");

        // In UDF, genisoimage shortens names and doesn't say where the files of earlier sessions are. The
        // last 151 sectors only say again where the descriptors of UDF are, as some discs do and others
        // don't.
        if (options.contains("-udf")) {
            const QByteArray start = name.first(64), udf = disc.replace("CD001", "-----");
            for (const QByteArray &bytes : {udf, udf.chopped(151 * sector)}) {
                EXPECT_EQ(Listed(helper, Kind::DiskImage, bytes).summary(),
                    ("a/, a/" + start + " 0, a/third 3, b/, b/" + start + " 0, first 0").toStdString());
            }
        }
    }
}

constexpr quint32 isoSector = 2048, isoTop = 17; // the sector of the top folder below

// A folder record of 34 bytes with the sector at 2, the size at 10, the flag for folders at 25 and
// the name "x". The copies of the numbers with the high byte first stay zero.
QByteArray isoFolder(quint32 sector, quint32 size)
{
    constexpr quint8 length = 34, folder = 2;
    return ByteWriter()
        .u8(length)
        .u8(0)
        .u32(sector)
        .zeros(4)
        .u32(size)
        .zeros(11)
        .u8(folder)
        .zeros(6)
        .u8(1)
        .u8('x')
        .result();
}

// 16 empty sectors and one with the volume descriptor come first, so the given folder starts in
// sector 17, which is isoTop. In the descriptor, 1 + 5 + 74 bytes lead to the number of sectors at
// 80, and 4 + 72 more to the top folder's record at 156.
QByteArray isoWithTop(const QByteArray &folder)
{
    return ByteWriter()
        .zeros(16 * isoSector)
        .u8(1)
        .bytes("CD001")
        .zeros(74)
        .u32(isoTop + 1)
        .zeros(72)
        .field(isoFolder(isoTop, quint32(folder.size())), isoSector - 156)
        .bytes(folder)
        .result();
}

// Otherwise, a small file could fill the computer's memory.
TEST_F(ArchiveListers, OverlappingFoldersOfADamagedDiscAreNotAllRead)
{
    // A record has 34 bytes, so 60 of them fit into a sector.
    constexpr quint32 sectors = 100, perSector = isoSector / 34;
    QByteArray folders;
    for (quint32 sector = 0; sector < sectors; ++sector) {
        // Each record refers to a folder of 100 sectors that starts in one of these same sectors.
        // Every folder thus has thousands of others in it, and following them all would multiply
        // the entries at each level.
        const QByteArray one = isoFolder(isoTop + sector, sectors * isoSector);
        // 60 records take 2040 bytes. The 8 zeros behind them are needed because records of ISO
        // 9660 don't cross the border of a sector.
        folders += one.repeated(perSector).leftJustified(isoSector, '\0');
    }
    const Listed listed(helper, Kind::DiskImage, isoWithTop(folders));
    EXPECT_EQ(listed.outcome.error, ArchiveOutcome::Damaged);
    // At most 60,000 entries, ten times as many as there are records on the disc.
    EXPECT_LE(listed.entries.size(), 10 * sectors * perSector);
}

// With 2352 bytes per sector, as CDs have them.
QByteArray rawOf(const QByteArray &disc, quint8 mode)
{
    // A raw sector starts with 12 bytes for synchronization, 3 for its address and 1 for its mode.
    // Mode 2 has 8 more before the data. What is left of the 2352 bytes, 288 or 280, follows the
    // data as zeros.
    const qsizetype header = mode == 2 ? 24 : 16;
    QByteArray raw;
    for (qsizetype at = 0; at < disc.size(); at += 2048)
        raw += ByteWriter()
                   .u8(0)
                   .bytes(QByteArray(10, '\xFF'))
                   .zeros(4)
                   .u8(mode)
                   .zeros(header - 16)
                   .bytes(disc.mid(at, 2048))
                   .zeros(2352 - 2048 - header)
                   .result();
    return raw;
}

TEST_F(ArchiveListers, FilesFromDiscsAreWhole)
{
    // The text of 70,000 bytes makes two blocks of 32 KB and one of 4464 bytes. Only the first and
    // the last are packed here.
    const QByteArray text(70'000, 'x'), block = zlibPacked(QByteArray(32 << 10, 'x')),
                                        end = zlibPacked(QByteArray(70'000 - (64 << 10), 'x'));
    // The header has 16 bytes, and the list has four offsets of 4 bytes for three blocks, as the
    // last one marks the end. The first block therefore starts at 32.
    constexpr quint32 list = 16, content = list + 4 * 4;
    const auto blockSize = quint32(block.size());
    // zisofs: three blocks, of which the second one has only zeros
    const QByteArray compressed = ByteWriter()
                                      .bytes("\x37\xE4\x53\x96\xC9\xDB\xD6\x07")
                                      .u32(70'000)
                                      .u8(4)
                                      .u8(15)
                                      .u16(0)
                                      .u32(content)
                                      .u32(content + blockSize)
                                      .u32(content + blockSize)
                                      .u32(quint32(content + blockSize + end.size()))
                                      .bytes(block)
                                      .bytes(end)
                                      .result();
    const QByteArray withZeros = QByteArray(text).replace(32 << 10, 32 << 10, QByteArray(32 << 10, '\0'));
    // With "-z", genisoimage marks files that are already packed like this. The list then has
    // their unpacked size, 70,000 bytes.
    const QByteArray disc = isoOf({{"compressed", compressed}, {"plain", text}}, {"-R", "-z"});
    for (const QByteArray &image : {disc, rawOf(disc, 1), rawOf(disc, 2)}) {
        const TemporaryFolder target{crashGuardTemporaryFolder()};
        const Listed listed(helper, Kind::DiskImage, image);
        EXPECT_EQ(listed.summary(), "compressed 70000, plain 70000");
        crashGuardUnpackMembers(*helper, listed.outcome.volume, {"compressed", "plain"}, target.path());
        EXPECT_EQ(contentOf(target.path() + "/compressed"), withZeros);
        EXPECT_EQ(contentOf(target.path() + "/plain"), text);
    }
}

// A UDF disc that can only be read with what its kind of partition has to find moved blocks, because the
// description of the top folder was moved. `place` and `table` are for the last two sectors of the disc,
// which have the top folder and a file or table.
struct MovedBlocks {
    QByteArray partition, place, table;
};

// Blocks of UDF are counted from the start of the partition: the record of the top folder is block
// 2 there and sector 259 of the disc.
constexpr qsizetype udfSector = 2048, udfStart = 257, udfTop = 2; // where genisoimage puts it

QByteArray udfFile(quint8 kind, quint8 storage, const QByteArray &content, qsizetype size)
{
    // The two bytes together are the tag 261 of a file entry. The fifth byte of the tag is its
    // checksum, the sum of the others, which is just 5 + 1 because the rest is zero.
    constexpr quint8 tag = 5, extended = 1;
    return ByteWriter()
        .u8(tag)
        .u8(extended)
        .u16(0)
        .u8(tag + extended)
        .zeros(22)
        .u8(kind)
        .zeros(6)
        .u8(storage)
        .zeros(21)
        .u64(quint64(size))
        .zeros(108)
        .u32(quint32(content.size()))
        .bytes(content)
        .result();
}

QByteArray udfWithMovedTop(QByteArray disc, const MovedBlocks &moved)
{
    constexpr quint8 partition = 5, volume = 6;
    const auto set = [&](qsizetype at, const QByteArray &bytes) { disc.replace(at, bytes.size(), bytes); };
    // The description of the special partition has 64 bytes and goes behind the 6 bytes of the
    // normal one.
    const QByteArray special = ByteWriter()
                                   .u8(2)
                                   .u8(64)
                                   .zeros(3)
                                   .field(moved.partition, 31)
                                   .u16(1)
                                   .u16(0)
                                   .field(moved.place, 24)
                                   .result();
    // The descriptors of the volume are among these sectors, in two copies. Both are changed, so
    // it doesn't matter which one is read.
    for (qsizetype sector = 32; sector < 64; ++sector) {
        const qsizetype at = sector * udfSector;
        if (disc[at] == partition) {
            set(at + 192, ByteWriter().u32(100'000).result());
        } else if (disc[at] == volume) {
            set(at + 256, ByteWriter().u16(1).result());
            set(at + 264, ByteWriter().u32(70).u32(2).result());
            set(at + 440 + 6, special);
        }
    }
    set(udfStart * udfSector + 408, ByteWriter().u16(1).result());
    // The record of the top folder is copied behind the end, with the table after it, before its
    // old place is filled with zeros. Only a reader that uses the table can find the copy.
    const qsizetype top = (udfStart + udfTop) * udfSector;
    disc += disc.mid(top, udfSector) + moved.table.leftJustified(udfSector, '\0');
    set(top, QByteArray(udfSector, '\0'));
    return disc;
}

TEST_F(ArchiveListers, ReadAllKindsOfUdf)
{
    const QByteArray disc = isoOf(someFiles, {"-udf"}).replace("CD001", "-----");
    // `end` is the sector of the disc where the copy will be. `moved` is the same place counted in
    // blocks of the partition, and `next` is the block of the table behind it.
    const quint32 end = quint32(disc.size() / udfSector), moved = end - udfStart, next = moved + 1;
    // Block 2 is looked up in this table and leads to `moved`, while 0, 1 and 3 stay where they
    // are.
    const QByteArray blocks = ByteWriter().u32(0).u32(1).u32(moved).u32(3).result();
    // Each kind says in its own way that block 2 is elsewhere. The virtual partitions, in an old
    // and a newer form, list all blocks. The sparing table has just the pair of the old block and
    // the new sector. The metadata partition is a file in three pieces: two sectors from block 0,
    // one from `moved` and one from block 3.
    const MovedBlocks kinds[] = {
        {"*UDF Virtual Partition", {},
            udfFile(
                0, 3, blocks + ByteWriter().zeros(1).field("*UDF Virtual Alloc Tbl", 35).result(), 16 + 36)},
        {"*UDF Virtual Partition", {},
            udfFile(248, 3, ByteWriter().u16(152).zeros(150).bytes(blocks).result(), 152 + 16)},
        {"*UDF Sparable Partition", ByteWriter().u16(1).u16(1).u32(udfSector).u32(end + 1).result(),
            ByteWriter()
                .zeros(17)
                .field("*UDF Sparing Table", 31)
                .u16(1)
                .zeros(6)
                .u32(udfTop)
                .u32(end)
                .result()},
        {"*UDF Metadata Partition", ByteWriter().u32(next).result(),
            udfFile(250, 0,
                ByteWriter()
                    .u32(2 * udfSector)
                    .u32(0)
                    .u32(udfSector)
                    .u32(moved)
                    .u32(udfSector)
                    .u32(3)
                    .result(),
                4 * udfSector)},
    };
    const char *const all = "a/, a/b/, a/b/Grüße.txt 3, a/two  blanks.txt 5, top 1";
    for (const MovedBlocks &kind : kinds) {
        const Listed listed(helper, Kind::DiskImage, udfWithMovedTop(disc, kind));
        EXPECT_EQ(listed.outcome.reason(), "no error") << kind.partition.constData();
        EXPECT_EQ(listed.summary(), all) << kind.partition.constData();
    }
    // This cuts off only the table. The copy of the top folder is now the last sector, and all
    // files are still listed, though with an error.
    const Listed withoutTable(helper, Kind::DiskImage, udfWithMovedTop(disc, kinds[0]).chopped(udfSector));
    EXPECT_EQ(withoutTable.outcome.error, ArchiveOutcome::Damaged);
    EXPECT_EQ(withoutTable.summary(), all);
}

// Rescue software leaves zeros where a disc can't be read.
QByteArray withoutSectorOf(const QByteArray &name, QByteArray disc, qsizetype sector = 2048)
{
    // The division rounds down to the start of the sector: a name at 41,000 is in sector 20, which
    // starts at 40,960. The name must be on the disc, as a result of -1 would clear the first
    // sector.
    return disc.replace(disc.lastIndexOf(name) / sector * sector, sector, QByteArray(sector, '\0'));
}

TEST_F(ArchiveListers, ASectorThatCannotBeReadHidesOnlyTheFilesListedInIt)
{
    PackedFiles files;
    // Three digits in every number give all names the same length, and no name is the beginning of
    // another.
    for (int i = 100; i < 300; ++i)
        files.append({"file" + QByteArray::number(i), "1"});
    for (const QByteArray &disc : {isoOf(files, {"-udf"}).replace("CD001", "-----"), isoOf(files)}) {
        const Listed listed(helper, Kind::DiskImage, withoutSectorOf("file200", disc));
        EXPECT_EQ(listed.outcome.error, ArchiveOutcome::Damaged);
        // One sector holds the records of only some files, so more than 140 of the 200 must
        // remain, but not all.
        EXPECT_GT(listed.entries.size(), 140u);
        EXPECT_LT(listed.entries.size(), 200u);
    }
}

TEST_F(ArchiveListers, ANameTooLongForThisComputerDoesNotHideOtherFiles)
{
    const TemporaryFolder folder, target{crashGuardTemporaryFolder()};
    // File systems usually allow 255 bytes for a name, so the disc can have this file but it can't
    // be unpacked.
    const QByteArray name(300, 'n');
    // Each line of "list" has the form "name on the disc=file", so no file with the long name is
    // needed to make the disc.
    writePacked(folder.path(), {{"a", "1"}, {"list", name + '=' + folder.path().toUtf8() + "/a\n"}});
    const Listed disc(helper, Kind::DiskImage,
        isoOf({{"first", "1"}, {"zoo/last", "2"}},
            {"-R", "-graft-points", "-path-list", folder.path() + "/list"}));
    // The other two files are requested before and after the long name, which shows that the
    // failure doesn't end the work.
    const ArchiveOutcome outcome =
        crashGuardUnpackMembers(*helper, disc.outcome.volume, {"first", name, "zoo/last"}, target.path());
    EXPECT_EQ(outcome.error, ArchiveOutcome::Damaged);
    EXPECT_TRUE(QFile::exists(target.path() + "/first"));
    EXPECT_TRUE(QFile::exists(target.path() + "/zoo/last"));
}

TEST_F(ArchiveListers, FilesOnADiscMayShareTheirContents)
{
    const TemporaryFolder folder, target{crashGuardTemporaryFolder()};
    const QByteArray path = folder.path().toUtf8();
    // Both names refer to the same file, so genisoimage can store the contents once and let two
    // records point there.
    writePacked(folder.path(), {{"a", "content"}, {"list", "one=" + path + "/a\ntwo=" + path + "/a\n"}});
    const Listed disc(helper, Kind::DiskImage,
        isoOf({{"other", "1"}}, {"-R", "-graft-points", "-path-list", folder.path() + "/list"}));
    EXPECT_EQ(disc.summary(), "one 7, other 1, two 7");
    // Each name is requested alone, so neither can depend on the other one having been unpacked
    // before.
    for (const char *name : {"one", "two"}) {
        crashGuardUnpackMembers(*helper, disc.outcome.volume, {name}, target.path());
        QFile file(target.path() + '/' + name);
        ASSERT_TRUE(file.open(QFile::ReadOnly)) << name;
        EXPECT_EQ(file.readAll(), "content") << name;
        EXPECT_EQ(file.fileTime(QFile::FileModificationTime).toSecsSinceEpoch(),
            unixTimeFromCivil(civilDateTime(2021, 7, 3, 14, 25)));
    }
}

TEST_F(ArchiveListers, ReturnCommentsAndClassicCodes)
{
    // The record at the end of a ZIP comes before the comment, whose length has two bytes. With
    // 60,000 bytes, the reader has to search far back for it.
    for (const QByteArray &comment : {QByteArray("short"), QByteArray(60'000, 'c')}) {
        for (const bool isZip64 : {false, true}) {
            const Listed listed(helper, Kind::Zip, zipOf(someFiles, comment, isZip64));
            EXPECT_EQ(listed.outcome.comment, comment);
            EXPECT_EQ(listed.entries.size(), 4u);
        }
    }
    // An extra field in which ZipIt stores the codes of classic Macs: its mark "ZPIT", then the
    // type and the creator, together 12 bytes. StuffIt must return the same two codes.
    const QByteArray zipIt = ByteWriter().u16(0x2705).u16(12).bytes("ZPITTEXTttxt").result();
    // The entries are copied into this list, as the Listed objects are gone once it is made.
    for (const ArchiveEntry &entry : {Listed(helper, Kind::Zip, zipOf({{"a", "1", zipIt}})).entries.at(0),
             Listed(helper, Kind::StuffIt, stuffItOf({{"a", "1"}})).entries.at(0)}) {
        EXPECT_EQ(entry.typeCode, fileCode("TEXT"));
        EXPECT_EQ(entry.creatorCode, fileCode("ttxt"));
    }
}

TEST_F(ArchiveListers, SayWhyTheyFailAndReturnWhatTheyCouldRead)
{
    const QByteArray iso = isoOf(someFiles), zip = zipOf(someFiles);
    QByteArray ring = sparseImageOf(iso), brokenZip = zip;
    ring.replace(4096 + (32 << 10) + 12, 8, ring.mid(20, 8)); // the index refers to itself as the next one
    // The last record in the directory loses its signature, so the three before it can still be
    // read.
    brokenZip.replace(zip.lastIndexOf("PK\1\2"), 2, "??");
    const auto withCommentOfFirst = [](quint8 length) {
        QByteArray two = zipOf({{"a"}, {"b"}});
        // The byte at 32 of a directory record is the low one of the length of its comment.
        // Without extra fields, the second record has 46 + 1 bytes. A comment of 64 bytes would
        // reach beyond it, while one of 32 leaves 15 bytes, too few for another record, and only
        // the first file is returned.
        two[two.indexOf("PK\1\2") + 32] = char(length);
        return two;
    };
    // The eight folders above "deepest" are still listed when the sector with its record is lost.
    const QByteArray card = exfatCard(), deep = isoOf({{"1/2/3/4/5/6/7/8/deepest", "1"}});
    // `entries` is what must arrive in spite of the error, and cases without it expect nothing.
    // The cut TAR has 512 bytes for "a/" and 1024 for the first file, so 1700 bytes end within the
    // third header. On the card, the table's number for cluster 2 becomes 0 instead of the end, so
    // all three entries are listed but the top folder may be incomplete.
    const struct {
        const char *what;
        Kind kind;
        QByteArray bytes;
        ArchiveOutcome::Error error;
        size_t entries = 0;
    } cases[] = {
        {"cut ZIP", Kind::Zip, zip.chopped(30), ArchiveOutcome::Damaged, 4},
        {"ZIP cut behind another one in it", Kind::Zip, zipOf({{"a.zip", zip}, {"b", "1"}}).chopped(30),
            ArchiveOutcome::Damaged, 2},
        {"broken ZIP", Kind::Zip, brokenZip, ArchiveOutcome::Damaged, 3},
        {"ZIP with a length beyond its end", Kind::Zip, withCommentOfFirst(64), ArchiveOutcome::Damaged},
        {"ZIP with a length up to its last bytes", Kind::Zip, withCommentOfFirst(32), ArchiveOutcome::Damaged,
            1},
        {"disc with an unreadable folder", Kind::DiskImage, withoutSectorOf("Grüße", iso),
            ArchiveOutcome::Damaged, 4},
        {"disc with an unreadable folder below the eighth level", Kind::DiskImage,
            withoutSectorOf("deepest", deep), ArchiveOutcome::Damaged, 8},
        {"card with an unreadable top folder", Kind::DiskImage, withoutSectorOf("G", card, 512),
            ArchiveOutcome::Damaged},
        {"card whose top folder may go on", Kind::DiskImage,
            QByteArray(card).replace(512 + 2 * 4, 4, QByteArray(4, 0)), ArchiveOutcome::Damaged, 3},
        {"card cut before its table", Kind::DiskImage, card.first(512), ArchiveOutcome::Damaged},
        {"cut TAR", Kind::Tar, tarOf(someFiles).first(1700), ArchiveOutcome::Damaged, 2},
        {"cut RAR", Kind::Rar, rar4Of(someFiles).chopped(20), ArchiveOutcome::Damaged, 2},
        {"no RAR", Kind::Rar, "text", ArchiveOutcome::UnknownFormat},
        {"locked RAR", Kind::Rar, rar4Of(someFiles, true), ArchiveOutcome::Encrypted},
        {"locked image", Kind::DiskImage, "encrcdsa" + iso, ArchiveOutcome::Encrypted},
        {"ring of indexes", Kind::DiskImage, ring, ArchiveOutcome::Damaged},
        {"no ZIP", Kind::Zip, "text", ArchiveOutcome::UnknownFormat},
        {"no TAR", Kind::Tar, "text", ArchiveOutcome::UnknownFormat},
        {"no StuffIt", Kind::StuffIt, "text", ArchiveOutcome::UnknownFormat},
        {"no image", Kind::DiskImage, zip, ArchiveOutcome::UnknownFormat},
    };
    for (const auto &row : cases) {
        const Listed listed(helper, row.kind, row.bytes);
        EXPECT_EQ(listed.outcome.error, row.error) << row.what;
        EXPECT_EQ(listed.entries.size(), row.entries) << row.what;
    }
    EXPECT_EQ(Listed(helper, Kind::Zip, {}, "missing").outcome.error, ArchiveOutcome::Unreadable);
    // A program that can't be started is reported as a failure, although there is no output to
    // look at.
    EXPECT_FALSE((ArchiveTool{"no-such-program"}.run([](QByteArrayView) { return true; })));
}

TEST_F(ArchiveListers, ALongListArrivesInPortionsAndCanBeCanceled)
{
    PackedFiles files;
    for (int i = 0; i < 20'000; ++i)
        files.append({QByteArray::number(i)});
    const Listed whole(helper, Kind::Zip, {{"a", zipOf(files)}}, "a");
    EXPECT_EQ(whole.entries.size(), 20'000u);
    // The files would also fit into one big answer, so the number of portions shows that they were
    // really divided.
    EXPECT_GT(whole.portions, 5);

    int portions = 0;
    // The helper's client asks this function whether to stop. It is true only while exactly two
    // portions have arrived.
    const CrashGuard stopping = crashGuardInit([&] { return portions == 2; });
    const auto list = [&] {
        return crashGuardListArchive(*stopping, whole.source.path() + "/a", Kind::Zip, {},
            [&](const auto &) { return ++portions > 0; });
    };
    EXPECT_EQ(list().error, ArchiveOutcome::Cancelled);
    // The count only rises from here and can't be 2 again, so the same connection now lists
    // everything.
    portions = 3;
    EXPECT_EQ(list().error, ArchiveOutcome::None);
    EXPECT_GE(portions - 3, 5); // starts again, without anything left over from the first
}

TEST_F(ArchiveListers, UnpackOnlyTheRequestedFiles)
{
    const PackedFiles files = {{"a/*", "star"}, {"a/b", "no"}, {" \"c\" ", "odd"}, {"d", "d"}, {"a/d", "no"},
        {"link", "->/etc/passwd"}};
    const Listed image(helper, Kind::DiskImage, sparseImageOf(isoOf(files)));
    const TemporaryFolder target{crashGuardTemporaryFolder()};
    // The last name isn't on the disc and isn't valid UTF-8, and it must not make the request
    // fail.
    const ArchiveOutcome outcome = crashGuardUnpackMembers(
        *helper, image.outcome.volume, {"a/*", " \"c\" ", "d", "not \xFF UTF-8"}, target.path());
    EXPECT_EQ(outcome.reason(), "no error");
    // The link is requested alone. Whatever is made for it, it must not be a link that leads out
    // of the target folder.
    crashGuardUnpackMembers(*helper, image.outcome.volume, {"link"}, target.path());
    QStringList found;
    // Hidden and system files are included so that links without a target and odd names are found
    // as well.
    for (QDirIterator file(
             target.path(), QDir::Files | QDir::Hidden | QDir::System, QDirIterator::Subdirectories);
         file.hasNext();) {
        QFile content(file.next());
        EXPECT_FALSE(file.fileInfo().isSymLink());
        // Unpacked files are read-only for their owner.
        EXPECT_FALSE(content.permissions() & QFile::WriteOwner);
        if (file.fileName() != "link" && content.open(QFile::ReadOnly))
            found << file.fileName() + '=' + content.readAll();
    }
    found.sort();
    EXPECT_EQ(found, (QStringList{" \"c\" =odd", "*=star", "d=d"}));
}

TEST_F(ArchiveListers, SurviveDamage)
{
    const TemporaryFolder folder;
    // One sound sample for each reader that works on damaged bytes below. The HFS disc has its ISO
    // 9660 marks removed, so that its own reader is used.
    const std::pair<Kind, QByteArray> sound[] = {{Kind::Zip, zipOf(someFiles, "comment")},
        {Kind::Zip, zipOf(someFiles, {}, true)}, {Kind::Tar, tarOf(someFiles)},
        {Kind::DiskImage, isoOf(someFiles, {"-J", "-R"})}, {Kind::DiskImage, isoOf(someFiles, {"-udf"})},
        {Kind::DiskImage, exfatCard()},
        {Kind::DiskImage,
            isoOf(someFiles, {"-hfs", "-input-charset", "iso8859-1"}).replace("CD001", "-----")}};
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const auto &[kind, bytes] = sound[fuzzer.upTo(std::size(sound))];
        writePacked(folder.path(), {{"a", fuzzer.damaged(bytes).toByteArray()}});
        // listArchive() runs in this process and not in the helper, so a crash would end the test
        // itself. The portions are damaged as well: an intact one must be decoded, whereas for a
        // damaged one it is enough that decode() returns.
        ArchiveReply reply([&](const ArchivePortion &portion) {
            ASSERT_TRUE(ArchivePortion::decode(portion.encode()));
            ArchivePortion::decode(fuzzer.damaged(portion.encode()));
        });
        reply.finish(listArchive(folder.path() + "/a", {kind, folder.path()}, reply));
    }
}

TEST_F(ArchiveListers, ReadArchivesOfRealPrograms)
{
    const QString folder = qEnvironmentVariable("TAVROLIND_SAMPLES") + "/../archives/";
    // Both conditions are needed, since an unset variable leaves the path "/../archives/", which
    // might exist.
    if (!qEnvironmentVariableIsSet("TAVROLIND_SAMPLES") || !QDir(folder).exists())
        GTEST_SKIP() << "there are no real archives beside TAVROLIND_SAMPLES";
    const char *const pictures = "testfile.jpg 220, testfile.png 87";
    const char *const forks = "Test Image 9134, Test Text 343, testfile.PICT 47243, testfile.jpg 220, "
                              "testfile.png 87, testfile.txt 344";
    // Archives with a password can still be listed if their names aren't encrypted. For StuffIt X,
    // only names are expected, and all sizes are 0.
    const std::tuple<const char *, Kind, const char *> cases[] = {
        {"rar3.rr.rar", Kind::Rar, "testfile.txt 12"},
        {"rar3.solid.cbr", Kind::Rar, pictures},
        {"rar5.cbr", Kind::Rar, pictures},
        {"rar5.solid.cbr", Kind::Rar, pictures},
        {"stuffit45_dlx.mac9.sit", Kind::StuffIt, forks},
        {"stuffit651_dlx.mac9.password.sit", Kind::StuffIt, forks},
        {"stuffit7.win.sit", Kind::StuffIt,
            "sources/, sources/testfile.jpg 220, sources/testfile.png 87, sources/testfile.txt 12"},
        {"stuffit_deluxe_2010.win.sitx", Kind::StuffItX,
            "sources 0, testfile.jpg 0, testfile.png 0, testfile.txt 0"},
        {"hfsplus_zlib.dmg", Kind::DiskImage,
            "a_directory/, a_directory/a_file 53, a_directory/a_resourcefork 0, a_directory/another_file 22, "
            "a_link@, passwords.txt 116"},
    };
    for (const auto &[name, kind, expected] : cases) {
        // No files are written for these samples. The absolute path makes the helper read the real
        // archive where it is.
        const Listed listed(helper, kind, {}, folder + name);
        EXPECT_EQ(listed.outcome.reason(), "no error") << name;
        EXPECT_EQ(listed.summary(), expected) << name;
    }
}
}
