/*
 * Checks how a catalog treats folders that stand for one document, and how it finds custom icons.
 * Each test builds such packages on the workbench, catalogs them through the fixture and reads
 * back the stored fields, often again after a change and an update. A path without a final slash
 * means that the package is shown as a file, one with a slash that it is a folder. Pictures are
 * compared by the colors of their quarters, so a mirrored sample tells a new thumbnail from an old
 * one.
 */
#include "catalog/entries/itemedits.h"
#include "catalog/records/iptcrecord.h"
#include "cataloging/workbench/workbench.h"
#include "core/base/bytes.h"
#include "core/formats/imagedata.h"
#include "core/formats/propertylist.h"
#include "support/pictures.h"

namespace {
// The file in which a Mac keeps a custom icon of a file or folder.
QByteArray companionWithIcon(const QByteArray &icon)
{
    // The ID is negative in its signed form. The cast keeps its 16 bits, which makes 49081.
    constexpr quint16 hasIcon = 1 << 10, iconID = quint16(-16455);
    const auto size = quint32(icon.size());
    ByteWriter fork(ByteReader::BigEndian);
    // The four numbers are the offsets of data and map, then their lengths. The data begins at 16
    // and holds a length of 4 bytes and the icon, so the map follows at 20 + size.
    fork.u32(16).u32(20 + size).u32(4 + size).u32(50).u32(size).bytes(icon);
    // The map adds up to the 50 bytes announced above. Its list of types begins at byte 28 and the
    // entry for the icon 10 bytes later. The zeros for the counts mean one, as a resource map
    // stores each count less one.
    fork.zeros(24).u16(28).u16(0).u16(0).bytes("icns").u16(0).u16(10).u16(iconID).zeros(10);
    ByteWriter file(ByteReader::BigEndian);
    file.u32(0x00051607).u32(0x00020000).zeros(16).u16(2);
    // Two entries, each with a kind, an offset and a length. The 26 bytes before them and their
    // own 24 make 50, where the first block starts. It has 32 bytes, so the fork begins at 82. Any
    // change in size has to be carried through these numbers.
    file.u32(9).u32(50).u32(32).u32(2).u32(82).u32(quint32(fork.size()));
    return file.zeros(8).u16(hasIcon).zeros(22).bytes(fork.result()).result();
}

class Packages : public testing::Test {
protected:
    CatalogRef catalogOfAll()
    {
        catSettingsBlock request = bench.request();
        request.textPreviews = true;
        return bench.catalog(request);
    }

    // A failed ASSERT leaves only this method, so the calling test goes on with its own checks.
    void update(const CatalogRef &catalog) { ASSERT_EQ(bench.update(catalog).result, 0); }

    static iptcFullData iptcAt(const CatalogRef &catalog, const QString &path)
    {
        // A missing or unreadable field becomes an empty record, so that a test fails in its
        // comparison and not on an absent value.
        return iptcFullData::decode(fieldAt(catalog, path, ItemField::Iptc)).value_or(iptcFullData());
    }

    static std::string colorsAt(const CatalogRef &catalog, const QString &path)
    {
        return quarterColors(QImage::fromData(thumbnailAt(catalog, path)));
    }

    Workbench bench;
    const QByteArray tiff = savedAs(quarteredPicture(64, 48), "tiff");
};
}

TEST_F(Packages, AreShownAsAFileWithAPictureAndValues)
{
    // Numbers occur both as values and as text. The season "0" and the empty OTHERS must leave no
    // line in the caption.
    const QVariantMap guide{{"ABSTRACT", "Short"}, {"DESCRIPTION", "Long"}, {"EPISODENUM", 3},
        {"EPISODECOUNT", "10"}, {"SEASONID", "0"}, {"YEAR", "1999"}, {"ACTORS", "A, B"}, {"OTHERS", ""}};
    const QByteArray programme = writePropertyList(QVariantMap{{"epg info", guide}}, false);
    const QByteArray film = writePropertyList(
        QVariantMap{{"channel name", "One"}, {"actual duration", 90.7},
            {"actual start time", civilDateTime(2010, 5, 6, 20, 15)}, {"width", 720}, {"height", 576}},
        true);
    bench.write("a.eyetv/1.tiff", tiff);
    // Written without content, which makes a file of one byte. It is counted in the size of the
    // package but must not be taken for the picture.
    bench.write("a.eyetv/._1.tiff");
    bench.write("a.eyetv/1.eyetvp", programme);
    bench.write("a.eyetv/1.eyetvr", film);
    bench.write("a.eyetv/deep/not counted");
    bench.write("bare.eyetv/1.mpg");
    // The second name has its suffix in capitals and must be recognised all the same.
    for (const QString name : {"b.lmnr", "c.MPAUR2"}) {
        bench.write(name + "/Contents/Thumbnail", tiff);
        bench.write(name + "/Contents/History/resources/.hidden");
        // The width of 200 is found only in this file, as the thumbnail is 64 wide. The hidden
        // file beside it has to be passed over.
        bench.writePhoto(name + "/Contents/History/resources/edit", 200);
    }
    bench.write("d.pxd/QuickLook/Thumbnail.tiff", tiff);
    bench.write("e.rtfd/TXT.rtf", "{\\rtf1 words}");
    bench.write("e.rtfd/deep/x");
    const CatalogRef catalog = catalogOfAll();

    EXPECT_EQ(
        pathsOf(catalog), QStringList({"a.eyetv", "b.lmnr", "bare.eyetv", "c.MPAUR2", "d.pxd", "e.rtfd"}));
    EXPECT_EQ(catalog->block().mNumberOfFiles, 6u);
    EXPECT_EQ(catalog->block().mNumberOfFolders, 0u);
    for (const char *name : {"a.eyetv", "b.lmnr", "c.MPAUR2", "d.pxd"})
        EXPECT_EQ(colorsAt(catalog, name), "rgbw") << name;
    const auto media = [&](const char *name) {
        return tmMediaInfo::decode(fieldAt(catalog, name, ItemField::MediaInfo)).value_or(tmMediaInfo());
    };
    // The duration of 90.7 loses its fraction. Width and height share one number, with 720 in the
    // upper 16 bits and 576 in the lower.
    EXPECT_EQ(media("a.eyetv"), (tmMediaInfo{MediaType::EyeTv, 90, 720 << 16 | 576}));
    EXPECT_EQ(media("bare.eyetv"), tmMediaInfo{MediaType::EyeTv});
    EXPECT_EQ(media("b.lmnr").tmmiType, MediaType::Jpeg);
    EXPECT_EQ(miGetWidth(media("c.MPAUR2")), 200u);
    const iptcFullData iptc = iptcAt(catalog, "a.eyetv");
    EXPECT_EQ(iptc.texts[IptcText::Caption], "Long\n\nEpisode 3 of 10\nYear 1999\nActors: A, B");
    EXPECT_EQ(iptc.texts[IptcText::Headline], "Short");
    EXPECT_EQ(iptc.texts[IptcText::Source], "One");
    EXPECT_EQ(iptc.dateCreated, makeTamblorFullDateTime(2010, 5, 6, 20, 15, 0));
    EXPECT_EQ(fieldAt(catalog, "e.rtfd", ItemField::TextExcerpt), "words");
    // The 1 is the file ._1.tiff. The file in the folder deep is left out here.
    EXPECT_EQ(recordAt(catalog, "a.eyetv").size(), quint64(tiff.size() + 1 + programme.size() + film.size()));
    // Here the deeper file does count: 13 bytes of text and 1 for deep/x.
    EXPECT_EQ(recordAt(catalog, "e.rtfd").size(), 14u);
}

TEST_F(Packages, StayUnopenedUntilSomethingChangesDeepInside)
{
    bench.write("a.rtfd/TXT.rtf", "{\\rtf1 one}");
    bench.write("a.rtfd/deep/");
    bench.write("b.eyetv/1.tiff", tiff);
    bench.write("b.eyetv/deep/x");
    bench.write("c.pxd/QuickLook/Thumbnail.tiff", tiff);
    const CatalogRef catalog = catalogOfAll();
    const ItemRecord before = recordAt(catalog, "a.rtfd");

    // The size is the same, so only opening them would show the change.
    bench.write("a.rtfd/TXT.rtf", "{\\rtf1 two}");
    // Bytes that are no picture would cost the package its thumbnail if it were opened again.
    bench.write("b.eyetv/1.tiff", QByteArray(tiff.size(), 'x'));
    bench.write("c.pxd/QuickLook/Thumbnail.tiff", QByteArray(tiff.size(), 'x'));
    update(catalog);
    EXPECT_EQ(pathsOf(catalog), QStringList({"a.rtfd", "b.eyetv", "c.pxd"}));
    EXPECT_EQ(recordAt(catalog, "a.rtfd").size(), before.size());
    EXPECT_EQ(recordAt(catalog, "a.rtfd").flags, before.flags);
    EXPECT_EQ(fieldAt(catalog, "a.rtfd", ItemField::TextExcerpt), "one");
    EXPECT_EQ(colorsAt(catalog, "b.eyetv"), "rgbw");
    EXPECT_EQ(colorsAt(catalog, "c.pxd"), "rgbw");

    // A new file in a deeper folder is enough to have the package read again, which also brings in
    // the text "two" written earlier.
    bench.write("a.rtfd/deep/new");
    bench.write("c.pxd/QuickLook/Thumbnail.tiff", savedAs(quarteredPicture(64, 48).mirrored(), "png"));
    update(catalog);
    EXPECT_EQ(fieldAt(catalog, "a.rtfd", ItemField::TextExcerpt), "two");
    EXPECT_EQ(recordAt(catalog, "a.rtfd").size(), before.size() + 1);
    EXPECT_EQ(colorsAt(catalog, "c.pxd"), "bwrg");
}

TEST_F(Packages, KeepLabelsAndCommentsWhenMovedOrChanged)
{
    bench.write("old/a.rtfd/TXT.rtf", "{\\rtf1 one}");
    const CatalogRef catalog = catalogOfAll();
    const quint32 id = recordAt(catalog, "old/a.rtfd").id;
    ASSERT_EQ(dbSetCatalogItemLabel(catalog->id(), id, 5), 0);
    ASSERT_EQ(dbSetCatalogItemComment(catalog->id(), id, "mine"), 0);
    // Only the name in the catalog changes. On disk the package is still a.rtfd, which is why the
    // moves below use that name and the checks use Letter.
    ASSERT_EQ(dbSetCatalogItemName(catalog->id(), id, "Letter", false), 0);
    // Updates first, so each call checks the state after the changes made just before it.
    const auto expectKept = [&](const QString &path, const char *text) {
        update(catalog);
        EXPECT_EQ(labelAt(catalog, path), 5u) << text;
        EXPECT_EQ(fieldAt(catalog, path, ItemField::Comment), "mine") << text;
        EXPECT_EQ(fieldAt(catalog, path, ItemField::TextExcerpt), text);
    };
    expectKept("old/Letter", "one");
    bench.move("old/a.rtfd", "new/a.rtfd");
    expectKept("new/Letter", "one");
    bench.write("new/a.rtfd/TXT.rtf", "{\\rtf1 changed}");
    expectKept("new/Letter", "changed");
    bench.move("new/a.rtfd", "a.rtfd");
    // Place and content change before a single update, so neither the old path nor the old text
    // can identify the package.
    bench.write("a.rtfd/TXT.rtf", "{\\rtf1 moved and changed}");
    expectKept("Letter", "moved and changed");
}

TEST_F(Packages, AVideoLibraryStaysAFolderAndFollowsItsChanges)
{
    const auto library = [](const QByteArray &keyword) {
        // The quotation mark just before the keyword belongs to the XML, while the parenthesis and
        // the mark after it end the raw string.
        return R"(<!DOCTYPE fcpxml><fcpxml version="1.10"><resources><asset id="r1"><media-rep kind="a"
            src="file:///My%20Films/a.mov"/></asset></resources><library><keyword-collection name="A &amp; B"/>
            <keyword-collection name=")"
            + keyword + R"("/></library></fcpxml>)";
    };
    bench.write("a.fcpxmld/Info.fcpxml", library("one"));
    bench.write("b.FCPXMLD/Info.fcpxml", library("one"));
    const CatalogRef catalog = catalogOfAll();
    // Unlike the package suffix in capitals above, this spelling gives the folder no excerpt.
    EXPECT_EQ(fieldAt(catalog, "b.FCPXMLD/", ItemField::TextExcerpt), "");
    // The first round writes the same content again and must change nothing. The second must
    // replace the old keyword, not add to it.
    for (const QByteArray keyword : {"one", "another"}) {
        bench.write("a.fcpxmld/Info.fcpxml", library(keyword));
        update(catalog);
        EXPECT_TRUE(pathsOf(catalog).contains("a.fcpxmld/Info.fcpxml"));
        EXPECT_EQ(iptcAt(catalog, "a.fcpxmld/").texts[IptcText::Keywords], "A & B\r" + keyword);
        EXPECT_EQ(fieldAt(catalog, "a.fcpxmld/", ItemField::TextExcerpt),
            "Version: 1.10\n\nResource files\n/My Films/a.mov\n");
    }
}

TEST_F(Packages, OneShownAsAFolderFollowsItsPreview)
{
    bench.write("a.key/preview.jpg", savedAs(quarteredPicture(64, 48), "jpg"));
    const CatalogRef catalog = catalogOfAll();
    bench.write("a.key/preview.jpg", savedAs(quarteredPicture(64, 48).mirrored(), "jpg"));
    update(catalog);
    // Mirrored turns the picture upside down, so the lower quarters, blue and white, come first.
    EXPECT_EQ(colorsAt(catalog, "a.key/"), "bwrg");
}

TEST_F(Packages, FoldersAndFilesShowTheirCustomIcons)
{
    const QByteArray icon = icnsDataWithWidth(quarteredPicture(128, 128), 128);
    bench.write("Own/Icon\r", "");
    bench.write("Own/._Icon\r", companionWithIcon(icon));
    bench.write("Damaged/Icon\r", "");
    // The companion file itself is well formed, as its lengths are computed from the 40 bytes.
    // Only the icon in it is incomplete.
    bench.write("Damaged/._Icon\r", companionWithIcon(icon.first(40)));
    bench.write(
        "A.app/Contents/Info.plist", writePropertyList(QVariantMap{{"CFBundleIconFile", "A"}}, false));
    bench.write("A.app/Contents/Resources/A.icns", icon);
    // From B.app/Contents/Resources the three steps up lead out of the package and to the icon of
    // A.app, which must not be used.
    bench.write("B.app/Contents/Info.plist",
        writePropertyList(QVariantMap{{"CFBundleIconFile", "../../../A.app/Contents/Resources/A"}}, false));
    // This folder has to exist, or the path above would fail for that reason alone and the test
    // would prove nothing.
    bench.write("B.app/Contents/Resources/");
    bench.write("file");
    bench.write("._file", companionWithIcon(icon));
    // The first round shows that no icon is read unless it is asked for. Damaged and B.app must
    // stay without a picture in both.
    for (const bool isWanted : {false, true}) {
        catSettingsBlock request = bench.request();
        request.folderIcons = request.allFolderIcons = request.typeCreator = isWanted;
        const CatalogRef catalog = bench.catalog(request);
        for (const char *name : {"Own/", "A.app/", "file"})
            EXPECT_EQ(colorsAt(catalog, name), isWanted ? "rgbw" : "no picture") << name;
        for (const char *name : {"Damaged/", "B.app/"})
            EXPECT_EQ(thumbnailAt(catalog, name), "") << name;
    }
}
