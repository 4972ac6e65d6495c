/*
 * Follows the settings for cataloging through the places where they are kept: from the preferences
 * into a settings block, from there back into the preferences or into the bytes stored with a
 * catalog, and out of these again. Numbers out of range are corrected on the way, and a few values
 * come from the preferences even if a catalog has its own settings. The last test checks what the
 * block finds out about the volume of its source.
 */
#include "catalog/storage/cataloglist.h"
#include "cataloging/request/settings.h"
#include "core/preferences/preferences.h"
#include "support/volumetable.h"

#include <gtest/gtest.h>

class CatalogingSettings : public testing::Test {
protected:
    // The manager is one object for the whole process, while the settings are new for each test.
    VXPrefsManager &prefs = VXPrefsManager::singleton();
    catSettingsBlock settings;
};

TEST_F(CatalogingSettings, HaveUsefulDefaults)
{
    setupCatalogingPrefs(settings);
    EXPECT_EQ(settings.description(),
        "catalogPhotoMeta=1, catalogNewThumbPhotoSize=640, catalogVideoMeta=1, catalogNewThumbVideoSize=640, "
        "catalogMusicMetaData=1, audioPreviewDuration7=0, catalogTextPreviews=0, catalogFonts=0, "
        "catalogDepth=0, catalogComments=0, catalogFileCheck=0, catalogOpenMeta=0, catalogDiskImages=0, "
        "catalogZIP=0, catalogSuffIttt=0, catalogRAR=0, catalogTAR=0, catIgnoreInvisibles=1, "
        "catIgnoreAliases=1, catIgnorePackages=1, catIgnoreLabels=0, catDetectFileSequences=0, "
        "videoMiniContactSheet=0, numBytesForTextFiles=256, LogFileCheckPaths=0, JARisZIP=1, "
        "LogMediaPaths=0, catalogALLFolderIcons=0, catalogFolderIcons=0, logStatusData=1, getBundlesSizes=0, "
        "useOnlyFinderLabels=0, tryAppleScriptForComments=0, readOpenMeta=0, catalogFileTypeCreator=0, "
        "photoTransWarpSpeed=1");
    // These two aren't part of the description, so they are checked by themselves.
    EXPECT_FALSE(settings.sniffUnknownSuffixes);
    EXPECT_TRUE(settings.extendedFormat);
}

TEST_F(CatalogingSettings, FollowThePreferences)
{
    // A size of 0 becomes the smallest one seen here, 128, and a preview of 121 seconds is
    // switched off instead of shortened. The third value is stored the other way round: not
    // limited to known suffixes means that unknown ones are examined.
    prefs.prefSetNumber(0, "catalogNewThumbPhotoSize");
    prefs.prefSetNumber(121, "audioPreviewDuration7");
    prefs.prefSetBOOL(false, "catalogOnlyKnownSuffixes");
    setupCatalogingPrefs(settings);
    EXPECT_EQ(settings.photoThumbSize, 128u);
    EXPECT_EQ(settings.audioPreviewSeconds, 0u);
    EXPECT_TRUE(settings.sniffUnknownSuffixes);

    settings.depth = 3;
    settings.zipArchives = true;
    saveCatSettingsToDefaults(settings);
    // A fresh block, so its values can come only from the preferences.
    catSettingsBlock next;
    setupCatalogingPrefs(next);
    EXPECT_EQ(next.depth, 3u);
    EXPECT_TRUE(next.zipArchives);
}

TEST_F(CatalogingSettings, AreStoredInTheirCatalog)
{
    settings.photoMeta = false;
    settings.videoThumbSize = 4096;
    settings.audioPreviewSeconds = 30;
    // This is 65546, of which the lower two bytes are 10.
    settings.depth = 0x1000A;
    settings.detectFileSequences = true;
    settings.videoContactSheet = 1;
    const QByteArray stored = settings.encode();
    // Entries take four bytes, a number and its value with the low byte first, so 92 bytes are 23
    // entries. 0100 0000 says that entry 1, the data of photos, is off; 0200 8000 gives entry 2,
    // the size of photos, as 128.
    EXPECT_EQ(stored.size(), 92);
    EXPECT_EQ(stored.first(8).toHex(), "0100000002008000");
    EXPECT_EQ(stored.last(8).toHex(), "1e0001001f000100");

    dbmemCatBlock block;
    block.mCatID = CatalogList::singleton().takeNextID();
    CatalogList::singleton().add(
        std::make_shared<Catalog>(block, CatalogFields{{CatalogField::Settings, stored}}));
    // Changed after encoding, so the result below shows that this value isn't read from the
    // catalog.
    prefs.prefSetBOOL(false, "catalogOnlyKnownSuffixes");
    catSettingsBlock again;
    getCatSettingsFromCatalog(block.mCatID, again);
    CatalogList::singleton().remove(block.mCatID);
    EXPECT_EQ(again.encode().toHex(), stored.toHex());
    EXPECT_EQ(again.depth, 10u); // only two bytes are stored
    EXPECT_TRUE(again.sniffUnknownSuffixes); // comes from the preferences

    catSettingsBlock preferred;
    setupCatalogingPrefs(preferred);
    // For an unknown ID the preferences are used, and nothing of the previous content may remain
    // in the block.
    getCatSettingsFromCatalog(block.mCatID, again); // the catalog is no longer in the list
    EXPECT_EQ(again.encode(), preferred.encode());
}

TEST_F(CatalogingSettings, ReadThoseOfOtherVersions)
{
    setupCatalogingPrefs(settings);
    // The size of photos twice, the length of previews without their switch, and an incomplete pair.
    settings.decode(QByteArray::fromHex("020000010200000206001e000100"));
    EXPECT_EQ(settings.photoThumbSize, 256u);
    EXPECT_EQ(settings.audioPreviewSeconds, 0u);
    // Both were on after the defaults. Switches that the stored bytes don't mention are read as
    // off, except for a few such as jarIsZip.
    EXPECT_FALSE(settings.photoMeta || settings.ignoreInvisibles);
    EXPECT_TRUE(settings.jarIsZip);
}

TEST_F(CatalogingSettings, KnowTheVolumeOfTheirSource)
{
    const VolumeTable volumes;
    volumes.makeFolder("stick/photos");
    ASSERT_TRUE(volumes.write(R"([{"mountPath": "DIR/stick"}])"));

    // The volume is found by the path above the source, and its root differs from the source here.
    settings.sourcePath = volumes.path("stick/photos");
    setupCatalogingPrefs(settings);
    EXPECT_EQ(settings.volumePath, volumes.path("stick"));
    EXPECT_FALSE(settings.sourceIsVolumeRoot);

    // The slash at the end must not hide that this is the root itself.
    settings.sourcePath = volumes.path("stick/");
    setupCatalogingPrefs(settings);
    EXPECT_TRUE(settings.sourceIsVolumeRoot);

    ASSERT_TRUE(volumes.write("[]"));
    // The same block is filled again, so the volume and the flag of the previous call have to be
    // cleared.
    setupCatalogingPrefs(settings);
    EXPECT_TRUE(settings.volumePath.isNull());
    EXPECT_FALSE(settings.sourceIsVolumeRoot);
}
