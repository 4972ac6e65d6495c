/*
 * Checks which sidecar supplies the metadata of a media file, and how sidecars are read, assigned
 * to a file, adjusted and rewritten. The tests put a different city into each packet, so the city
 * that cityOf returns tells which file was used. Files stay in the temporary folder until a test
 * removes or replaces them, so the order of steps within a test matters. The ownership rules are
 * tested with XmpSidecars installed, and the last test needs no files at all.
 */
#include "core/base/results.h"
#include "core/formats/propertylist.h"
#include "core/preferences/preferences.h"
#include "metadata/xmp/xmpreading.h"
#include "metadata/xmp/xmpsidecar.h"
#include "xmpsamples.h"

#include <unistd.h>

namespace {
QByteArray city(const QByteArray &name, const QByteArray &more = {})
{
    return xmpPacket("<photoshop:City>" + name + "</photoshop:City>" + more);
}

class XmpSidecarTest : public XmpFilesTest {
protected:
    // Reads into a fresh iptcFullData, so nothing remains from an earlier call. Embedded metadata
    // is to be ignored, which normally leaves the sidecars as the source. The label of the latest
    // call is kept in m_label for tests that need a second value.
    QString cityOf(const QString &name, int expected = 0)
    {
        iptcFullData iptc;
        const int result =
            catalogAddXMPDataFromPath(m_folder.filePath(name), {.iptc = &iptc}, EmbeddedXmp::Ignore);
        EXPECT_EQ(result, expected) << qPrintable(name);
        m_label = iptc.label;
        return iptc.texts[IptcText::City];
    }
    QString m_label;
};
}

// Each step adds a name that ranks higher, while the earlier files stay: photo.XMP, photo.xmp,
// photo.jpg.xmp, then photo.jpg.phos. A file that is empty or unreadable must not hide the next
// best one.
TEST_F(XmpSidecarTest, ClosestNameWins)
{
    picture("photo.jpg", "jpg");
    cityOf("photo.jpg", Result::Missing);
    file("photo.XMP", city("upper"));
    EXPECT_EQ(cityOf("photo.jpg"), "upper");
    file("photo.xmp", city("replaced"));
    EXPECT_EQ(cityOf("photo.jpg"), "replaced");
    file("photo.jpg.xmp", "");
    EXPECT_EQ(cityOf("photo.jpg"), "replaced") << "an empty value doesn't count";
    file("photo.jpg.xmp", city("appended"));
    EXPECT_EQ(cityOf("photo.jpg"), "appended");
    file("photo.jpg.phos", "no property list");
    EXPECT_EQ(cityOf("photo.jpg"), "appended");
    // The Approval value takes precedence over the label in the packet: 1 gives Yellow although
    // xmp:Label says Blue.
    file("photo.jpg.phos",
        writePropertyList(
            QVariantMap{{"XMPData", city("phos", "<xmp:Label>Blue</xmp:Label>")}, {"Approval", 1}}, true));
    EXPECT_EQ(cityOf("photo.jpg"), "phos");
    EXPECT_EQ(m_label, "Yellow");

    // README has no extension to replace. A file named just ".xmp" must not be taken for its
    // sidecar, but README.xmp, with the extension appended, is.
    file(".xmp", city("of nobody"));
    file("README", "");
    cityOf("README", Result::Missing);
    file("README.xmp", city("readme"));
    EXPECT_EQ(cityOf("README"), "readme");
}

// On exFAT and other disks that ignore case. Here, a second name of the same file stands for that.
TEST_F(XmpSidecarTest, TheSameFileIsFoundOnlyOnce)
{
    // A hard link gives one file two names, so both lookups succeed but lead to the same file. The
    // lowercase path is the one reported.
    const QString sidecar = file("photo.xmp", city("Rome")), upper = m_folder.filePath("photo.XMP");
    ASSERT_EQ(::link(sidecar.toUtf8(), upper.toUtf8()), 0);
    const QList<FoundSidecar> found = findSidecars(m_folder.filePath("photo.jpg"));
    ASSERT_EQ(found.size(), 1);
    EXPECT_EQ(found.first().path, sidecar);
    // This is a separate file with its own name, so now there are two.
    file("photo.jpg.xmp", city("Milan"));
    EXPECT_EQ(findSidecars(m_folder.filePath("photo.jpg")).size(), 2);
}

// A sidecar may be a symbolic link. Without a cataloged folder, its target must be in the folder
// of the media file; with one, the target may be anywhere inside the cataloged folder.
TEST_F(XmpSidecarTest, ALinkIsUsedOnlyWithinTheCatalogedFolder)
{
    struct Cataloged : Sidecars {
        explicit Cataloged(QString folder)
            : folder(std::move(folder))
        {
        }
        QString catalogedFolderOf(const QString &) override { return folder; }
        const QString folder;
    };
    ASSERT_TRUE(QDir(m_folder.path()).mkpath("disk/DCIM"));
    picture("disk/DCIM/a.jpg", "jpg");
    const QString disk = m_folder.filePath("disk"), sidecar = disk + "/DCIM/a.xmp";
    // "disk 2.xmp" lies outside the folder "disk" although its path begins with the same
    // characters. Comparing paths as plain text, without the separator, would wrongly accept it.
    const struct {
        QString target;
        bool countsAlone, countsInCatalog;
    } table[] = {
        {file("disk/DCIM/beside.xmp", city("beside")), true, true},
        {file("disk/above.xmp", city("above")), false, true},
        {file("private.xmp", city("private")), false, false},
        {file("disk 2.xmp", city("private")), false, false},
    };
    for (const auto &row : table) {
        // Removes the link of the previous row, not its target. QFile::link fails if the name is
        // already in use.
        QFile::remove(sidecar);
        ASSERT_TRUE(QFile::link(row.target, sidecar));
        EXPECT_EQ(
            !cityOf("disk/DCIM/a.jpg", row.countsAlone ? 0 : int(Result::Missing)).isEmpty(), row.countsAlone)
            << qPrintable(row.target);
        EXPECT_EQ(hasSidecarElsewhere(disk + "/DCIM/a.jpg"), !row.countsAlone);
        // Must come after the checks above, which expect the result without a cataloged folder. It
        // lasts until the end of this row.
        const Installed<Cataloged> cataloged(disk);
        EXPECT_EQ(!cityOf("disk/DCIM/a.jpg", row.countsInCatalog ? 0 : int(Result::Missing)).isEmpty(),
            row.countsInCatalog)
            << qPrintable(row.target);
    }
}

TEST_F(XmpSidecarTest, BelongsToTheFileItNames)
{
    // The owner is recognized by its extension, regardless of case: IMG_1.CR2 matches photo.cr2,
    // but PHOTO.CR2 doesn't match photo.jpg. A missing or empty owner excludes nobody.
    const struct {
        const char *media;
        QByteArray owner;
        bool belongs;
    } table[] = {
        {"photo.cr2", "", true},
        {"photo.cr2", "<crs:RawFileName>PHOTO.CR2</crs:RawFileName>", true},
        {"photo.cr2", "<crs:RawFileName>IMG_1.CR2</crs:RawFileName>", true}, // another program renamed both
        {"photo.jpg", "<crs:RawFileName>PHOTO.CR2</crs:RawFileName>", false},
        {"photo.cr2", "<photoshop:SidecarForExtension>CR2</photoshop:SidecarForExtension>", true},
        {"photo.jpg", "<photoshop:SidecarForExtension>CR2</photoshop:SidecarForExtension>", false},
        {"photo.jpg", "<crs:RawFileName></crs:RawFileName>", true},
    };
    const Installed<XmpSidecars> sidecars;
    VXPrefsManager &preferences = VXPrefsManager::singleton();
    for (const auto &row : table) {
        const QString sidecar = file("photo.xmp", city("sidecar", row.owner));
        const QString media = m_folder.filePath(row.media);
        EXPECT_EQ(xmpSidecarBelongsToMediaFile(media, sidecar), row.belongs) << row.media << row.owner.data();
        // Copying follows the same rule, so a sidecar of another file gives no path.
        EXPECT_EQ(feCopySidecarPath(media, "xmp", true), row.belongs ? sidecar : QString());
        // With this preference off, the owner is not considered and the sidecar belongs to each of
        // the media files. It is turned on again because the next row depends on it.
        preferences.prefSetNumber(0, "supportXMPOriginalNames");
        EXPECT_TRUE(xmpSidecarBelongsToMediaFile(media, sidecar));
        preferences.prefSetNumber(1, "supportXMPOriginalNames");
    }

    // The packet has the letter as one character, the media name as u with a combining mark. Both
    // spell the same name.
    const QString accented = file("u.xmp", city("Mac", "<crs:RawFileName>\u00FC.CR2</crs:RawFileName>"));
    EXPECT_TRUE(xmpSidecarBelongsToMediaFile(m_folder.filePath("u\u0308.cr2"), accented));

    // In this case, the metadata in the picture is used, even if it wasn't requested.
    const QString picture = this->picture("photo.jpg", "jpg");
    file("photo.xmp", city("raw", "<crs:RawFileName>PHOTO.CR2</crs:RawFileName>"));
    // The sidecar names a CR2 file and the new picture has no packet yet, so nothing is found
    // until writeInto adds one.
    cityOf("photo.jpg", Result::Missing);
    writeInto(picture, city("embedded"));
    EXPECT_EQ(cityOf("photo.jpg"), "embedded");
}

// exiftool, for example, writes no owner into a sidecar.
TEST_F(XmpSidecarTest, WithoutAnOwnerItBelongsToTheFileThatNeedsItMost)
{
    // A raw file goes before a video, and a video before a picture. A camera's own raw format also
    // goes before DNG. Files of equal rank share the sidecar, as CR2 and NEF do. A file with its
    // own appended sidecar, like a.nef with a.nef.xmp, drops out of the contest.
    const struct {
        QStringList files, owners;
    } table[] = {
        {{"a.jpg"}, {"a.jpg"}},
        {{"a.jpg", "a.nef"}, {"a.nef"}},
        {{"a.heic", "a.mp4"}, {"a.mp4"}},
        {{"a.jpg", "a.mp4", "a.nef"}, {"a.nef"}},
        {{"a.cr2", "a.dng"}, {"a.cr2"}},
        {{"a.cr2", "a.nef"}, {"a.cr2", "a.nef"}},
        {{"a.cr2", "a.nef", "a.nef.xmp"}, {"a.cr2"}},
        {{"a.heic", "a.mov"}, {"a.heic", "a.mov"}}, // a Live Photo
        {{"a.jpg", "a.nef.jpg", "a.txt", "ab.nef"}, {"a.jpg"}},
    };
    const Installed<XmpSidecars> sidecars;
    for (const auto &row : table) {
        const QString sidecar = file("a.xmp", city("Rome"));
        for (const QString &name : row.files)
            file(name, "");
        // These names are in the folder only to influence the result for the others, or to show
        // that they don't. For them, the check below accepts either answer.
        const QStringList others = {"a.nef.xmp", "a.nef.jpg", "a.txt", "ab.nef"}; // never ask for a.xmp
        for (const QString &name : row.files) {
            const bool belongs = xmpSidecarBelongsToMediaFile(m_folder.filePath(name), sidecar);
            EXPECT_TRUE(others.contains(name) || belongs == row.owners.contains(name))
                << qPrintable(row.files.join(' ') + ": " + name);
        }
        // Leftover files would compete for the sidecar in the next row. The sidecar itself is
        // simply replaced.
        for (const QString &name : row.files)
            QFile::remove(m_folder.filePath(name));
    }
}

// Only the owner in the packet changes here, from NEF to the extension of the new media path; the
// sidecar keeps its own path. Neither media file has to exist. The titles in both languages must
// survive the rewriting.
TEST_F(XmpSidecarTest, IsRenamedWithItsFileAndKeepsTheRest)
{
    const QString sidecar = file("a.xmp",
        city("Rome",
            "<photoshop:SidecarForExtension>NEF</photoshop:SidecarForExtension>"
            "<dc:title><rdf:Alt><rdf:li xml:lang='x-default'>Bridge</rdf:li>"
            "<rdf:li xml:lang='de-DE'>Brücke</rdf:li></rdf:Alt></dc:title>"));
    xmpAdjustBelongsMetadata(sidecar, m_folder.filePath("a.dng"));
    const QByteArray written = readSidecar(sidecar);
    EXPECT_TRUE(written.contains("Brücke") && written.contains("Bridge"));
    EXPECT_TRUE(xmpSidecarBelongsToMediaFile(m_folder.filePath("a.dng"), sidecar));
    EXPECT_FALSE(xmpSidecarBelongsToMediaFile(m_folder.filePath("a.nef"), sidecar));
}

TEST_F(XmpSidecarTest, TextsInOldEncodingsAreRead)
{
    // A single FC byte followed by r is not valid UTF-8, so the reader has to fall back to the old
    // encoding. The picture doesn't exist in this test; its name is enough to find the sidecar.
    file("a.xmp", city("Z\xFCrich")); // Windows-1252
    EXPECT_EQ(cityOf("a.jpg"), "Zürich");
    file("a.xmp", city("Zürich"));
    EXPECT_EQ(cityOf("a.jpg"), "Zürich");
    const auto wide = QString::fromUtf8(city("Zürich"));
    // This is UTF-16 in the byte order of the machine, with no byte order mark at the start of the
    // file. size() counts 16-bit units, hence the factor 2.
    file("a.xmp", QByteArray(reinterpret_cast<const char *>(wide.utf16()), wide.size() * 2));
    EXPECT_EQ(cityOf("a.jpg"), "Zürich");
}

TEST_F(XmpSidecarTest, PhocusFilesKeepTheirFormatAndOtherValues)
{
    // A missing file counts as success, since there is nothing to update. A file that exists but
    // isn't a property list is an error.
    EXPECT_EQ(writeXMPToPhocusFile("x", m_folder.filePath("missing.phos")), 0);
    EXPECT_NE(writeXMPToPhocusFile("x", file("no.phos", "no property list")), 0);
    // The file must stay binary or XML as it was. The characters in the new value need escaping in
    // XML and must come back unchanged. Approval and Crop are not part of the update, so they must
    // keep their values; 2 is read as Red.
    for (const bool binary : {true, false}) {
        const QString path = file("a.phos",
            writePropertyList(QVariantMap{{"XMPData", "old"}, {"Approval", 2}, {"Crop", 7}}, binary));
        EXPECT_EQ(writeXMPToPhocusFile("new <&>", path), 0);
        const QByteArray written = readSidecar(path);
        EXPECT_EQ(written.startsWith("bplist"), binary);
        QString approval;
        EXPECT_EQ(extractPhocusXMP(written, &approval), "new <&>");
        EXPECT_EQ(approval, "Red");
        EXPECT_EQ(readPropertyList(written).toMap()["Crop"].toInt(), 7);
    }
}

TEST(XmpSidecarPaths, ReplaceOrAppendTheExtension)
{
    EXPECT_EQ(sidecarFilePath("/a/photo.NEF"), "/a/photo.xmp");
    EXPECT_EQ(sidecarFilePathUPPER("/a/photo.NEF"), "/a/photo.XMP");
    EXPECT_EQ(sidecarFilePathAppend("/a/photo.NEF"), "/a/photo.NEF.xmp");
    // The dot in My.Folder belongs to the folder, and the leading dot of .hidden doesn't start an
    // extension. With no extension to replace, the result is null.
    EXPECT_TRUE(sidecarFilePath("/a/My.Folder/README").isNull());
    EXPECT_TRUE(sidecarFilePathUPPER("/a/.hidden").isNull());
}
