/*
 * Tests how commitItem() turns the findings of readers into a stored record, its fields, its
 * catalog sets and its blocks. The fixture holds an empty build in memory with a block store in a
 * temporary folder. Tests fill a ReaderResult, pass it to stored(), and compare the returned
 * record and the build with what they put in. The build is shared by the commits of one test, so
 * an error in one can affect the next.
 */
#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "core/preferences/preferences.h"
#include "core/stores/stringfields.h"
#include "core/text/strings.h"
#include "metadata/readers/readerresult.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {
class Commit : public testing::Test {
protected:
    Commit()
    {
        memNewDynArrayOf<ItemRecord>(m_build.data.items);
        memNewFlexDynArray(m_build.data.fields, 1000);
        memNewFlexDynArray(m_build.catalogSets, 100);
        m_build.blocks = BLOBWriterRef::dbBlockStoreOpen(m_folder.path(), true);
    }
    // Commits the findings under the next unused ID and looks the record up again, so that tests
    // see what the build holds and not the local copy. The record starts as a folder, which is why
    // that flag remains unless the findings say otherwise.
    const ItemRecord &stored(const ReaderResult &found)
    {
        ItemRecord record;
        record.id = ++m_lastID;
        record.flags = ItemFlag::Folder;
        EXPECT_EQ(commitItem(record, found, m_build), 0);
        return *m_build.data.record(record.id);
    }

    // Declared before the build, so it is destroyed after it and the folder outlasts the open
    // block store.
    QTemporaryDir m_folder;
    CatalogBuild m_build;
    quint32 m_lastID = 0;
};

exifDataRecord exifOf(const QString &make)
{
    exifDataRecord exif;
    exif.exifVersion = 1;
    exif.exifStrings[ExifText::CameraMake] = make;
    return exif;
}
}

TEST_F(Commit, ValuesFromSeveralReadersAreStoredOnce)
{
    ReaderResult found;
    found.add(exifOf("first"));
    found.add(exifOf("second"));
    found.addText("one");
    found.addText("two");
    found.mediaInfo = tmMediaInfo{MediaType::Jpeg};
    found.mediaInfo = tmMediaInfo{MediaType::Tiff};

    const quint32 item = stored(found).id;
    // One field each for Exif, the text and the media info, despite two values given for each.
    EXPECT_EQ(memGetFlexFields(m_build.data.fields, item).size(), 3u);
    const ItemValues values = itemValues(m_build.data.fields, item);
    // The first reader wins for Exif and text, while media info is simply assigned, so the last
    // one stays.
    EXPECT_EQ(exifStoredText(values[ItemField::Exif], ExifText::CameraMake), "first");
    EXPECT_EQ(values[ItemField::TextExcerpt], "one");
    EXPECT_EQ(tmMediaInfo::decode(values[ItemField::MediaInfo])->tmmiType, MediaType::Tiff);
}

TEST_F(Commit, FlagsMatchTheValuesOfTheItem)
{
    ReaderResult found;
    EXPECT_EQ(stored(found).flags, ItemFlag::Folder);

    found.thumbnail = "picture";
    found.addText("text");
    found.mediaInfo = tmMediaInfo{MediaType::Jpeg};
    found.details.setText(ItemDetail::LensName, "50 mm");
    // A document is no folder, so the Folder flag set by stored() must be gone from the flags
    // expected below.
    found.isDocument = true;
    // 5 * 2^32 bytes don't fit in 32 bits, so the record must keep the upper half of the size too.
    found.documentSize = quint64(5) << 32;
    found.label = 3;
    const ItemRecord &record = stored(found);
    EXPECT_EQ(record.flags,
        ItemFlag::HasBlocks | ItemFlag::HasTextExcerpt | ItemFlag::HasMetadata | ItemFlag::HasDetails
            | 3u << ItemFlag::LabelShift);
    EXPECT_EQ(record.size(), found.documentSize);
}

TEST_F(Commit, LabelsAndCatalogSetsFollowThePreferences)
{
    prefSetLabelName(4, "Blue");
    iptcFullData iptc;
    iptc.label = "BLUE";
    iptc.catalogSets = "Trips|Rome";
    ReaderResult found;
    found.add(iptc);
    // Labels are read only if the preference is on. Once it is, "BLUE" matches the name "Blue" of
    // label 4 whatever the case.
    EXPECT_EQ(found.label, 0);
    UserDefaults::standard().set("ReadColorLabels", true);
    found.add(iptc);
    EXPECT_EQ(found.label, 4);
    const quint32 item = stored(found).id;
    // The same sets were added twice, once per call of add(), but are stored once.
    EXPECT_EQ(UTF8FlexDynItem(m_build.catalogSets, item, 0), "Trips|Rome");

    UserDefaults::standard().set("IgnoreCatalogSets", true);
    ReaderResult other;
    other.add(iptc);
    EXPECT_TRUE(other.catalogSets.isEmpty());
}

// If a thumbnail can't be stored, its item must still be added, and no more thumbnails are tried.
TEST_F(Commit, AFullDiskLosesOnlyThumbnails)
{
    ReaderResult found;
    // This block has to be copied from the previous file, which doesn't exist, so storing it fails
    // as it would on a full disk.
    found.keptBlocks.push_back({1, BlockType::Thumbnail, 10, 0});
    const ItemData previous;
    m_build.previous = &previous;
    m_build.previousFile = m_folder.filePath("missing");
    found.addText("text");
    EXPECT_EQ(stored(found).flags & ItemFlag::HasBlocks, 0u);
    EXPECT_NE(m_build.blockError, 0);

    ReaderResult next;
    next.thumbnail = "picture";
    // This thumbnail is new and needs no previous file. It is left out only because the build
    // remembers the earlier error.
    EXPECT_EQ(stored(next).flags & ItemFlag::HasBlocks, 0u);
    EXPECT_EQ(m_build.blocks->count(), 0u);
}
