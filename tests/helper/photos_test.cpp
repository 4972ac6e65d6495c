/*
 * Runs photos through the workers of a cataloging run and looks at the catalog that results. The
 * fixture collects items and blocks in one build, whose thumbnails and values the tests read by
 * item number. Numbers follow the order of the names and continue from one call of catalog() to
 * the next, until begin() starts an empty build. Some tests save that build and load it again,
 * others feed it with damaged or misleading files and check that a sound photo after them is still
 * read.
 */
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/items/itemgetters.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/bytes.h"
#include "core/preferences/userdefaults.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/readerworkers.h"
#include "support/fuzz.h"
#include "support/pictures.h"
#include "support/quietscan.h"

#include <QDir>
#include <QElapsedTimer>
#include <QTemporaryDir>
#include <zlib.h>

namespace {
// Reads the files like a cataloging run, with all helpers.
class PhotoFolder : public testing::Test {
protected:
    PhotoFolder() { begin(); }

    // Replaces the items, fields and blocks with empty ones and restarts the numbers at 1. The
    // photos in the folder, the settings and the scan stay as they are. It has to be called again
    // before another run if the blocks were moved out of the build.
    void begin()
    {
        m_build.data = ItemData();
        m_lastID = 0;
        memNewDynArrayOf<ItemRecord>(m_build.data.items);
        memNewFlexDynArray(m_build.data.fields, 1000);
        memNewFlexDynArray(m_build.catalogSets, 100);
        m_build.blocks = BLOBWriterRef::dbBlockStoreOpen(m_spool.path(), true);
    }

    QString path(const QString &name) const { return m_folder.filePath(name); }

    // Reads the named files in the folder and adds them to the build. A file that doesn't exist is
    // passed on too, with a size of 0. With a previous catalog, the names must be in its order and
    // begin() must have been called, because each new number also serves as the number of the
    // previous item.
    void catalog(const QStringList &names, const ItemData *previous = nullptr)
    {
        m_scan.previous = previous;
        // The result is taken by value because the name is added to it before it is committed.
        ReaderWorkers workers(m_scan, [this](const MediaFile &file, ReaderResult found) {
            found.values.insert(ItemField::Name, file.name.toUtf8());
            EXPECT_EQ(commitItem(file.record, found, m_build), 0);
        });
        for (const QString &name : names) {
            MediaFile file{path(name), name};
            file.record.id = ++m_lastID;
            file.record.setSize(quint64(QFileInfo(file.path).size()));
            file.previousItem = previous ? m_lastID : 0;
            workers.add(file, m_settings);
        }
        // The callback uses the build, so it is read only after the workers have finished.
        EXPECT_TRUE(workers.finish());
    }

    // An item without a thumbnail gives a null picture, which doesn't have the expected colors.
    QImage thumbnail(quint32 item) const
    {
        QByteArray bytes;
        m_build.blocks->dbBlockStoreReadBlock(item, BlockType::Thumbnail, &bytes);
        return QImage::fromData(bytes);
    }
    tmMediaInfo mediaInfo(quint32 item) const
    {
        return tmMediaInfo::decode(itemValues(m_build.data.fields, item).value(ItemField::MediaInfo))
            .value_or(tmMediaInfo());
    }

    // Suffixes and contents, all with 64 x 48 pixels. The first one is also in the folder as "sound.jpg".
    using Pictures = QList<std::pair<QByteArray, QByteArray>>;
    // Besides returning the pictures, this leaves files in the folder; the tests rely on
    // "sound.jpg".
    Pictures soundPictures() const
    {
        const QImage image = quarteredPicture(64, 48);
        Pictures sound = {{"jpg", savedAs(image, "jpg")}, {"png", savedAs(image, "png")},
            {"tif", savedAs(image, "tiff")}, {"webp", savedAs(image, "webp")}, {"bmp", savedAs(image, "bmp")},
            {"psd", photoshopDocument(image)}};
        writeHeif(path("a.heic"), image, heif_compression_HEVC);
        convert(image, path("a.gif"));
        writeRawPhoto(path("a.nef"), image);
        writeRawPhoto(path("a.dng"), image);
        // These four are written by functions that need a path, so their bytes are read back from
        // the files. The suffix starts behind "a.".
        for (const char *name : {"a.heic", "a.gif", "a.nef", "a.dng"}) {
            QFile file(path(name));
            EXPECT_TRUE(file.open(QFile::ReadOnly));
            sound.append({QByteArray(name).mid(2), file.readAll()});
        }
        // This needs the JPEG to be the first entry of the list.
        writeFile(path("sound.jpg"), sound[0].second);
        return sound;
    }

    // The spool folder is declared before the build and so is destroyed after it, when the block
    // store no longer needs its files.
    const QTemporaryDir m_folder, m_spool;
    CatalogBuild m_build;
    ReaderSettings m_settings;
    QuietScan m_scan;
    quint32 m_lastID = 0;
};
}

TEST_F(PhotoFolder, EveryPhotoHasItsPictureSizeAndKind)
{
    const QImage image = quarteredPicture(400, 300);
    struct {
        const char *name;
        quint16 type;
    } cases[] = {
        {"a.jpg", MediaType::Jpeg},
        {"b.JPEG", MediaType::Jpeg},
        {"c.tif", MediaType::Tiff},
        {"d.png", MediaType::Png},
        {"e.webp", MediaType::WebP},
        {"f.bmp", MediaType::Bmp},
        {"g.psd", MediaType::Photoshop},
        {"h.dng", MediaType::CameraRaw},
    };
    QStringList names;
    for (const auto &row : cases) {
        const QString file = path(row.name);
        // The suffix selects how the file is written. It is made lower case for "b.JPEG", while
        // the file keeps its name.
        const QByteArray suffix = QFileInfo(file).suffix().toLower().toLatin1();
        if (suffix == "psd")
            writeFile(file, photoshopDocument(image));
        else if (suffix == "dng")
            writeRawPhoto(file, image);
        else
            writeFile(file, savedAs(image, suffix == "tif" ? "tiff" : suffix.constData()));
        names.append(row.name);
    }
    setTags(path("a.jpg"), {"-Make=Canon"});
    catalog(names);
    // Items count from 1, rows from 0.
    for (quint32 item = 1; item <= std::size(cases); ++item) {
        SCOPED_TRACE(cases[item - 1].name);
        EXPECT_EQ(quarterColors(thumbnail(item)), "rgbw");
        EXPECT_EQ(mediaInfo(item).tmmiType, cases[item - 1].type);
        EXPECT_NEAR(miGetWidth(mediaInfo(item)), 400, 8);
        // Other flags may be set too, so they are masked out.
        const quint32 expected = ItemFlag::HasBlocks | ItemFlag::HasMetadata;
        EXPECT_EQ(m_build.data.record(item)->flags & expected, expected);
    }
    const QByteArray exif = itemValues(m_build.data.fields, 1).value(ItemField::Exif);
    EXPECT_EQ(exifStoredText(exif, ExifText::CameraMake), "Canon");
}

TEST_F(PhotoFolder, ItemsHaveAllValuesAfterSavingAndLoading)
{
    const QImage image = quarteredPicture(400, 300);
    const QStringList names = {"a.jpg", "b.tif", "c.png", "d.webp", "e.dng"};
    for (int i = 0; i < names.size(); ++i) {
        const QString file = path(names[i]), number = QString::number(i + 1);
        if (names[i].endsWith("dng"))
            writeRawPhoto(file, image);
        else
            ASSERT_TRUE(image.save(file));
        // The values contain the number of the photo, so that values given to the wrong item would
        // be noticed.
        setTags(file,
            {"-Model=Camera " + number, "-GPSLatitude=" + number, "-GPSLatitudeRef=S", "-GPSLongitude=7.5",
                "-GPSLongitudeRef=E", "-XMP:City=Town " + number, "-XMP:Subject=sea",
                "-XMP:Subject=day " + number, "-XMP:Rating=" + number, "-XMP:Description=Grüße " + number});
    }
    catalog(names);
    SampleLibrary library;
    library.add("Photos", {}, {}, [&](NewCatalog &photos) {
        // The items are copied but the blocks are moved, so the build can't return thumbnails
        // after this.
        photos.data = m_build.data;
        photos.block.mNumberOfFiles = photos.data.count();
        photos.blocks = std::move(m_build.blocks);
    });
    // Closing and reopening the library makes the checks below use what was saved.
    library.quit();
    library.open();

    const ItemList photos = VextalItem::itemWithCatalog(library.id("Photos.tavrolind7"))->subNodes();
    // The loop below pairs photos and names by their index, so a wrong count or order has to stop
    // the test here.
    ASSERT_EQ(namesOf(photos), names);
    for (int i = 0; i < names.size(); ++i) {
        SCOPED_TRACE(qPrintable(names[i]));
        const VextalItem &photo = *photos[i];
        const QString number = QString::number(i + 1);
        EXPECT_EQ(quarterColors(photo.thumbnail()), "rgbw");
        EXPECT_EQ(photo.size(), quint64(QFileInfo(path(names[i])).size()));
        EXPECT_NEAR(photo.mediaWidth(), 400, 8);
        EXPECT_NEAR(photo.mediaHeight(), 300, 8);
        EXPECT_EQ(itemText(photo, u"EXIFCameraModel"), "Camera " + number);
        // South is negative: the first photo is expected as "-1.000000, 7.500000".
        EXPECT_EQ(photo.GPSValueString(), '-' + number + ".000000, 7.500000");
        EXPECT_EQ(itemText(photo, u"IPTCCity"), "Town " + number);
        EXPECT_EQ(photo.keywords(), QStringList({"sea", "day " + number}));
        EXPECT_EQ(photo.rating(), i + 1);
        EXPECT_EQ(itemText(photo, u"IPTCCaption"), "Grüße " + number);
    }
}

// To show that unchanged photos aren't read again, this one is deleted first.
TEST_F(PhotoFolder, AnUpdateKeepsTheValuesInTheCatalog)
{
    writeFile(path("a.jpg"), savedAs(quarteredPicture(400, 300), "jpg"));
    setTags(path("a.jpg"), {"-Make=Canon", "-XMP:Rating=4", "-LensModel=50mm"});
    catalog({"a.jpg"});
    const auto values = itemValues(m_build.data.fields, 1);
    EXPECT_EQ(iptcGetRating(values.value(ItemField::Iptc)), 4);

    const QString file = m_spool.filePath("photos.tavrolind7");
    const auto saved = std::make_shared<Catalog>(dbmemCatBlock(),
        CatalogFields{
            {CatalogField::FileName, "photos.tavrolind7"}, {CatalogField::FullPath, file.toUtf8()}});
    // Saving takes the blocks away from the build. The thumbnails are now in the saved catalog
    // file.
    ASSERT_EQ(CatalogStorage::saveNew(saved, m_build.data, std::move(m_build.blocks)), 0);
    ItemData previous;
    ASSERT_EQ(saved->load(&previous), 0);

    // The number starts at 1 again, which makes the photo match item 1 of the previous catalog.
    begin();
    m_build.previous = &previous;
    m_build.previousFile = file;
    // This must come after begin(), which replaces the block store. The new store needs the old
    // file to supply the thumbnail of the unchanged item.
    ASSERT_EQ(m_build.blocks->holdFile(previous.blocks, file), 0);
    QFile::remove(path("a.jpg"));
    catalog({"a.jpg"}, &previous);
    // The file is gone, so these values and the thumbnail can't have been read from it again.
    EXPECT_EQ(itemValues(m_build.data.fields, 1), values);
    EXPECT_EQ(quarterColors(thumbnail(1)), "rgbw");
}

TEST_F(PhotoFolder, FilesCanBeRecognizedByTheirFirstBytes)
{
    writeFile(path("photo"), savedAs(quarteredPicture(400, 300), "jpg"));
    writeFile(path("picture.xyz"), savedAs(quarteredPicture(400, 300), "png"));
    catalog({"photo", "picture.xyz"});
    // Without the setting, an unknown or missing suffix leaves the media information empty.
    EXPECT_EQ(mediaInfo(1), tmMediaInfo());
    m_settings.sniffUnknownSuffixes = true;
    catalog({"photo", "picture.xyz"});
    // The second run continues the numbers, so the same two files are now items 3 and 4.
    EXPECT_EQ(mediaInfo(3).tmmiType, MediaType::Jpeg);
    EXPECT_EQ(mediaInfo(4).tmmiType, MediaType::Png);
}

// Pictures of a few kinds, cut off and changed at random. Each takes at most one timeout, and the intact
// photo after it is read as usual.
TEST_F(PhotoFolder, DamagedPicturesDoNotAffectOthers)
{
    // Limits how long a picture that hangs can hold up a round of 100.
    UserDefaults::standard().set("crashGuardTimeout", 5);
    const Pictures sound = soundPictures();
    Fuzzer fuzzer;
    int pictures = 0;
    while (fuzzer.goesOn()) {
        QStringList names;
        for (int i = 0; i < 100; ++i) {
            const auto &[suffix, bytes] = sound[fuzzer.upTo(quint32(sound.size()))];
            // The names start at 0 in each round, so files of earlier rounds with the same suffix
            // are overwritten.
            names.append(QString::number(i) + '.' + suffix);
            writeFile(path(names.last()), fuzzer.damaged(bytes).toByteArray());
        }
        // The intact photo comes last, which makes m_lastID its number.
        names.append("sound.jpg");
        pictures += int(names.size());
        catalog(names);
        EXPECT_EQ(quarterColors(thumbnail(m_lastID)), "rgbw");
        // The width is in the upper 16 bits and the height in the lower ones: 64 x 48 is
        // 4,194,352.
        EXPECT_EQ(mediaInfo(m_lastID).tmmiSortValue2, 64u << 16 | 48);
    }
    RecordProperty("pictures", pictures);
}

// Exiv2 would read these files too. With the song, it writes past the end of its memory. With the video, it
// fails at a number of nine bytes.
TEST_F(PhotoFolder, SongsAndVideosNamedLikePhotosAreHarmless)
{
    const QByteArray date = "IDIT" + QByteArray("\xA0\x0F\0\0", 4) + QByteArray(4000, '9');
    // The sizes in the song are correct: 0x0FA0 is 4000 bytes of date, and 0x0FAC is 4012, which
    // adds 4 for "WAVE" and 8 for the head of the chunk. In the video, 8C announces 12 bytes: two
    // for the name 4286, one for the length 89 and nine for the number.
    const std::pair<QString, QByteArray> files[] = {
        {"song.webp", "RIFF" + QByteArray("\xAC\x0F\0\0", 4) + "WAVE" + date},
        {"film.webp", QByteArray::fromHex("1A45DFA3 8C 4286 89") + QByteArray(100, '\0')},
    };
    for (const auto &[name, content] : files) {
        writeFile(path(name), content);
        // A new helper for each file, so that a failure is counted for the file that caused it.
        const CrashGuard helper = crashGuardSimpleInit();
        cgSimpleResult found;
        // Asks for the photo reader directly, whatever the content is. What it finds doesn't
        // matter here, just that the helper doesn't fail.
        crashGuardGetMetadata(*helper, path(name), 64, HelperReader::Photo, 0, &found);
        EXPECT_EQ(crashGuardFailures(*helper), 0) << qPrintable(name);
    }
}

TEST_F(PhotoFolder, AbsurdSizesDoNotAffectOthers)
{
    QStringList names;
    for (const auto &[suffix, sound] : soundPictures()) {
        // Formats differ in their byte order, so both are tried. A variant in the wrong order may
        // change nothing or hit other bytes.
        for (const bool isBigEndian : {true, false}) {
            for (const quint16 absurd : {quint16(20'000), quint16(0xFFF0), quint16(0)}) {
                const auto bytesOf = [&](quint16 side) {
                    return ByteWriter(isBigEndian ? ByteReader::BigEndian : ByteReader::LittleEndian)
                        .u16(side)
                        .result();
                };
                // Replaces the two bytes wherever they occur, not just in the header. The copy
                // keeps the sound picture intact for the next variant.
                QByteArray bytes = QByteArray(sound)
                                       .replace(bytesOf(64), bytesOf(absurd))
                                       .replace(bytesOf(48), bytesOf(absurd));
                // The checksum covers 17 bytes from offset 12, the name of the chunk and its 13
                // bytes of data, and is stored behind them at 29. If it were wrong, the file could
                // be refused before its size matters.
                if (suffix == "png") // its header has a checksum
                    qToBigEndian(
                        quint32(crc32(0, reinterpret_cast<const Bytef *>(bytes.constData() + 12), 17)),
                        bytes.data() + 29);
                names.append(QString::number(names.size()) + '.' + suffix);
                writeFile(path(names.last()), bytes);
            }
        }
    }
    // The first file is the JPEG with sides of 20,000 in big-endian order, the one JPEG uses. It
    // is read before the timeout is set below, which could cut it short.
    catalog({names.first()}); // however long it takes
    EXPECT_EQ(mediaInfo(1).tmmiSortValue2, 20'000u << 16 | 20'000) << "what it claims";

    UserDefaults::standard().set("crashGuardTimeout", 5);
    // The first file is read a second time here, under a new number. Item 1 stays as it was.
    catalog(names << "sound.jpg");
    EXPECT_EQ(quarterColors(thumbnail(m_lastID)), "rgbw");
}
