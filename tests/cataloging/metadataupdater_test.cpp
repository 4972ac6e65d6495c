/*
 * Changes files that are already cataloged and checks what reading them again does to their items.
 * A test writes files into the folder of m_bench, catalogs it into m_catalog, edits a file with
 * change() and calls refresh(); item() then fetches the stored state. The order matters, as item()
 * and refresh() look the file up in m_catalog. Many of the checks are about which side wins when
 * file and catalog differ: new values come from the file, while what was entered in the catalog
 * has to stay.
 */
#include "cataloging/update/metadataupdater.h"

#include "catalog/entries/itemedits.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/iptcrecord.h"
#include "cataloging/modelservices.h"
#include "core/desktop/fileinfo.h"
#include "core/preferences/preferences.h"
#include "platform/system/childprocess.h"
#include "support/mediafiles.h"
#include "support/pictures.h"
#include "workbench/workbench.h"

#include <gtest/gtest.h>

namespace {
class MetadataUpdater : public testing::Test {
protected:
    // Edits tags with exiftool, which has to be installed. Without -overwrite_original it would
    // leave a copy of the old file in the folder, where cataloging would find it. A failed
    // assertion leaves just this method, not the test.
    void change(const QString &name, const QStringList &options) const
    {
        const auto written = platform::runChild("exiftool",
            QStringList{"-overwrite_original"} + options + QStringList{m_bench.path(name)}, 60'000);
        ASSERT_EQ(written.exitCode, 0) << written.errors.constData();
    }
    // Looks the item up anew at each call, so a test has to call it again to see the effect of a
    // refresh.
    ItemRef item(const QString &name) const
    {
        return VextalItem::itemWithCatItem(m_catalog->id(), recordAt(m_catalog, name).id);
    }
    // readAgain() gives back a job, and the last pair of parentheses runs it right here. Without
    // withComment, the comment and tags in the catalog stay as they are.
    Result refresh(const QString &name, bool withComment = false) const
    {
        return VXMetadataUpdater::readAgain(
            m_catalog->id(), recordAt(m_catalog, name).id, m_bench.path(name), withComment)();
    }

    // Members are destroyed in reverse order, so the catalog reference and the services end before
    // the workbench.
    Workbench m_bench;
    const ModelServices m_services;
    CatalogRef m_catalog;
};
}

TEST_F(MetadataUpdater, ReadsThePhotosValuesAndKeepsThoseThatOnlyTheCatalogHas)
{
    // The quarters differ in color, so a turn shows in the picture itself and not just in its
    // width and height.
    m_bench.write("a.jpg", savedAs(quarteredPicture(400, 300), "jpeg"));
    change("a.jpg", {"-XMP-dc:Subject=old", "-XMP-dc:Title=old", "-Make=Maker"});
    m_catalog = m_bench.catalog();
    ASSERT_EQ(lsSaveCatalogs(), 0);
    const quint32 id = recordAt(m_catalog, "a.jpg").id;
    // The photo doesn't contain this value, so reading it again couldn't bring it back if it were
    // lost.
    ASSERT_EQ(dbReplaceCatItemDetailsString(m_catalog->id(), id, ItemDetail::DownloadUrl, "from here"), 0);
    // The size of the old thumbnail is the limit for the new one below.
    const qsizetype room = thumbnailAt(m_catalog, "a.jpg").size();
    ASSERT_GT(room, 0);

    const auto print = [&] { return item("a.jpg")->storedField(ItemField::Details).contains("print"); };
    ASSERT_EQ(dbChangeCatItemDetailsData(m_catalog->id(), id, ItemDetail::AnalysisCache, "print"), 0);
    change("a.jpg", {"-XMP-dc:Title=newer"});
    ASSERT_EQ(refresh("a.jpg"), 0);
    // A new title leaves the picture as it was, so the stored analysis still fits.
    EXPECT_TRUE(print());

    // With -n, exiftool takes 6 as the number of the orientation, a turn by 90 degrees. The empty
    // value deletes the keywords.
    change("a.jpg", {"-n", "-Orientation=6", "-XMP-dc:Subject=", "-XMP-dc:Title=new", "-XMP-dc:Rights=mine"});
    ASSERT_EQ(refresh("a.jpg"), 0);
    const ItemRef photo = item("a.jpg");
    // 400 by 300 becomes 300 by 400, as both are told for the turned photo.
    EXPECT_EQ(photo->mediaWidth(), 300u);
    EXPECT_EQ(photo->mediaHeight(), 400u);
    EXPECT_EQ(photo->iptcStringForType(IptcText::ObjectName), "new");
    EXPECT_EQ(photo->iptcKeywords(), QStringList());
    EXPECT_EQ(photo->detailString(ItemDetail::DownloadUrl), "from here");
    EXPECT_EQ(photo->size(), quint64(QFileInfo(m_bench.path("a.jpg")).size()));
    const QByteArray thumbnail = thumbnailAt(m_catalog, "a.jpg");
    EXPECT_LE(thumbnail.size(), room);
    const QImage picture = QImage::fromData(thumbnail);
    EXPECT_GT(picture.height(), picture.width());
    EXPECT_EQ(quarterColors(picture), "brwg");
    // The picture is turned now, so the analysis of the old one has to go.
    EXPECT_FALSE(print());
}

TEST_F(MetadataUpdater, AThumbnailThatCouldNotBeStoredComesWithTheNextUpdate)
{
    m_bench.write("a.jpg", savedAs(quarteredPicture(400, 300), "jpeg"));
    m_catalog = m_bench.catalog();
    ASSERT_EQ(lsSaveCatalogs(), 0);
    change("a.jpg", {"-n", "-Orientation=6"});
    m_bench.isFull = true; // the same as for a share that is away
    EXPECT_NE(refresh("a.jpg"), 0);
    m_bench.isFull = false;
    // The new height is stored although the refresh failed. The next update therefore can't go by
    // the item's values to see that the thumbnail is still the old one.
    EXPECT_EQ(item("a.jpg")->mediaHeight(), 400u);
    m_bench.update(m_catalog);
    EXPECT_EQ(quarterColors(QImage::fromData(thumbnailAt(m_catalog, "a.jpg"))), "brwg");
}

TEST_F(MetadataUpdater, StoresNothingFromAnUnreadableFile)
{
    m_bench.writePhoto("a.jpg");
    change("a.jpg", {"-XMP-dc:Title=kept"});
    m_catalog = m_bench.catalog();
    const qsizetype room = thumbnailAt(m_catalog, "a.jpg").size();
    // The file still exists but can't be read as a photo, so the refresh has to fail before it
    // touches the title or the thumbnail.
    m_bench.write("a.jpg", "no picture");
    EXPECT_NE(refresh("a.jpg"), 0);
    EXPECT_EQ(item("a.jpg")->iptcStringForType(IptcText::ObjectName), "kept");
    EXPECT_EQ(thumbnailAt(m_catalog, "a.jpg").size(), room);
    ASSERT_TRUE(QFile::remove(m_bench.path("a.jpg")));
    EXPECT_EQ(refresh("a.jpg"), Result::FileNotFound);
}

TEST_F(MetadataUpdater, FillsInMissingCommentsAndTags)
{
    m_bench.writePhoto("a.jpg");
    m_bench.writePhoto("b.jpg");
    if (feWriteFinderComment(m_bench.path("a.jpg"), "of the file", false) != 0)
        GTEST_SKIP() << "no attributes here";
    // A return character separates the tags, so these are two.
    ASSERT_EQ(feWriteItemTags(m_bench.path("a.jpg"), "red\rblue"), 0);
    m_catalog = m_bench.catalog();
    // The opposite case: this comment is in the catalog alone and has to get to the file.
    ASSERT_EQ(dbSetCatalogItemComment(m_catalog->id(), recordAt(m_catalog, "b.jpg").id, "of the item"), 0);
    EXPECT_EQ(refresh("a.jpg", true), 0);
    EXPECT_EQ(refresh("b.jpg", true), 0);
    EXPECT_EQ(item("a.jpg")->comment(), "of the file");
    EXPECT_EQ(item("a.jpg")->finderTags(), QStringList({"red", "blue"}));
    EXPECT_EQ(feCopyFinderComment(m_bench.path("b.jpg")), "of the item");
}

TEST_F(MetadataUpdater, CommentsAndTagsWrittenWhileTheDiskWasAwayStay)
{
    m_bench.writePhoto("a.jpg");
    const QString path = m_bench.path("a.jpg");
    if (feWriteFinderComment(path, "before", false) != 0)
        GTEST_SKIP() << "no attributes here";
    ASSERT_EQ(feWriteItemTags(path, "before"), 0);
    m_catalog = m_bench.catalog();
    const quint32 id = recordAt(m_catalog, "a.jpg").id;
    // Both rounds start with the same comment and tag in file and catalog, since the refresh at
    // the end of a round restores them.
    for (const QString text : {"while away", ""}) { // people can also delete them
        ASSERT_EQ(dbSetCatalogItemComment(m_catalog->id(), id, text), 0);
        ASSERT_EQ(dbSetCatItemString(m_catalog->id(), id, ItemString::FinderTags, text), 0);
        EXPECT_EQ(refresh("a.jpg"), 0);
        EXPECT_EQ(item("a.jpg")->comment(), text);
        EXPECT_EQ(item("a.jpg")->finderTags().join('\r'), text);
        // When asked for comments, the refresh takes those of the file, even if the ones in the
        // catalog were deleted.
        EXPECT_EQ(refresh("a.jpg", true), 0);
        EXPECT_EQ(item("a.jpg")->comment(), "before");
        EXPECT_EQ(item("a.jpg")->finderTags(), QStringList("before"));
    }
}

TEST_F(MetadataUpdater, RefusesItemsThatCannotBeChanged)
{
    m_bench.writePhoto("a.jpg");
    // The capitals in d.MP3 show that the case of the extension doesn't matter.
    const struct {
        const char *name;
        bool isReadable;
    } others[] = {{"b.txt", false}, {"c.dss", false}, {"d.MP3", true}, {"e.mov", true}};
    for (const auto &other : others)
        m_bench.write(other.name);
    m_catalog = m_bench.catalog();
    EXPECT_TRUE(VXMetadataUpdater::canUpdateItem(*item("a.jpg")));
    for (const auto &other : others)
        EXPECT_EQ(VXMetadataUpdater::canUpdateItem(*item(other.name)), other.isReadable) << other.name;
    // The preference overrides the kind of file: even the photo that was accepted above is
    // refused.
    m_bench.prefer("NoChangePlease", true);
    EXPECT_FALSE(VXMetadataUpdater::canUpdateItem(*item("a.jpg")));
}

TEST_F(MetadataUpdater, ReadsLabelsOfPhotosThatWereCatalogedBeforePeopleWantedThem)
{
    m_bench.writePhoto("a.jpg");
    change("a.jpg", {"-XMP-digiKam:ColorLabel=2"});
    m_catalog = m_bench.catalog();
    EXPECT_EQ(labelAt(m_catalog, "a.jpg"), 0u);
    m_bench.prefer("ReadColorLabels", true);
    ASSERT_EQ(refresh("a.jpg"), 0);
    EXPECT_EQ(labelAt(m_catalog, "a.jpg"), 2u);
    // The file still says 2, but a label given in the catalog must not fall back to it.
    annotate(m_catalog, "a.jpg", 5);
    ASSERT_EQ(refresh("a.jpg"), 0);
    EXPECT_EQ(labelAt(m_catalog, "a.jpg"), 5u);
}

// Labels can't be written to files on discs, for example.
TEST_F(MetadataUpdater, ALabelThatWasRemovedOnlyInTheCatalogStaysRemoved)
{
    m_bench.prefer("ReadColorLabels", true);
    m_bench.writePhoto("a.jpg");
    change("a.jpg", {"-XMP-digiKam:ColorLabel=2"});
    m_catalog = m_bench.catalog();
    ASSERT_EQ(labelAt(m_catalog, "a.jpg"), 2u);
    ASSERT_EQ(dbSetCatalogItemLabel(m_catalog->id(), recordAt(m_catalog, "a.jpg").id, 0), 0);
    // Each round changes just the rating, to 1 and then to 2, so the file is new while its label
    // remains 2. This old label must not come back, neither by a refresh nor by an update.
    for (int round = 0; round < 2; ++round) {
        ASSERT_EQ(refresh("a.jpg"), 0);
        EXPECT_EQ(labelAt(m_catalog, "a.jpg"), 0u);
        change("a.jpg", {"-XMP-xmp:Rating=" + QString::number(round + 1)});
        ASSERT_EQ(m_bench.update(m_catalog).result, 0);
        EXPECT_EQ(labelAt(m_catalog, "a.jpg"), 0u);
    }
    // 3 differs from the 2 that was read before, so it is news from the file and is taken.
    change("a.jpg", {"-XMP-digiKam:ColorLabel=3"});
    ASSERT_EQ(refresh("a.jpg"), 0);
    EXPECT_EQ(labelAt(m_catalog, "a.jpg"), 3u);

    // 3 is also the label that was read last, so it can count as a change only if the 5 set here
    // is taken into account.
    ASSERT_EQ(item("a.jpg")->setLabelIndex(5), 0);
    change("a.jpg", {"-XMP-xmp:Label=" + prefGetLabelName(3)}); // as if digiKam had changed it back
    ASSERT_EQ(refresh("a.jpg"), 0);
    EXPECT_EQ(labelAt(m_catalog, "a.jpg"), 3u);
}
