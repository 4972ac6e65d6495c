/*
 * Tests the helpers that clean file names, number them until they are free, pair media files with
 * sidecars and measure folders. The fixture gives a test its own temporary folder, which starts
 * empty and goes away with the fixture. Tests fill it through create() and compare the answers
 * with full paths from path(). Order matters within a test, because the files that one step makes
 * or deletes decide what the next one finds.
 */
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <unistd.h>

class FileNames : public testing::Test {
protected:
    QString path(const QString &name) const { return m_folder.filePath(name); }
    // Makes missing parent folders first, so names may contain slashes. WriteOnly truncates, so a
    // file that exists loses its old content. The QFile closes at the end of its pass, which puts
    // the content on disk before a test looks at it.
    void create(const QStringList &names, const QByteArray &content = {}) const
    {
        for (const QString &name : names) {
            QFile file(path(name));
            EXPECT_TRUE(QDir().mkpath(QFileInfo(path(name)).path()) && file.open(QFile::WriteOnly));
            file.write(content);
        }
    }

private:
    QTemporaryDir m_folder;
};

TEST_F(FileNames, AreMadeSafe)
{
    // Replacement goes character by character, so lengths stay the same unless a null character
    // cuts the name. In "..:a/b?" the leading dot becomes a dash, the second dot stays and the
    // colon turns into a semicolon. With "..", null, "x" the cut comes first: the second dot is
    // then the last character and becomes a dash too.
    const struct {
        QString name, safe;
    } cases[] = {
        {"..:a/b?", "-.;a-b-"},
        {"\"*<>\\|", "------"},
        {"end.", "end-"},
        {"end ", "end-"},
        {".", "-"},
        {"tab\tstays", "tab\tstays"},
        {QString("abc") + QChar(0) + "d", "abc"},
        {QString("..") + QChar(0) + "x", "--"},
    };
    for (const auto &c : cases) {
        // The check changes its argument in place, so it needs a copy of the constant case.
        QString name = c.name;
        EXPECT_EQ(feCheckFileNameRef(name), 0);
        EXPECT_EQ(name, c.safe);
    }
    // Both names have nothing in front of a null character, and an empty name is refused instead
    // of being replaced by an invented one.
    for (QString name : {QString(), QString(QChar(0)) + "x"})
        EXPECT_EQ(feCheckFileNameRef(name), Result::Failed);
}

TEST_F(FileNames, GetANumberUntilTheyAreUnused)
{
    EXPECT_EQ(feGetUniqueFileName(path(""), "photo", "xmp"), "photo.xmp");
    create({"photo.xmp"});
    EXPECT_EQ(feGetUniqueFileName(path(""), "photo", "xmp"), "photo 1.xmp");
    // The suffix may come with its dot, which must not be doubled.
    EXPECT_EQ(feGetUniqueFileName(path(""), "photo", ".xmp"), "photo 1.xmp");
    // Takes the numbers 1 to 120, so the search has to go on into three digits and ends at 121.
    for (int n = 1; n <= 120; ++n)
        create({QString("photo %1.xmp").arg(n)});
    EXPECT_EQ(feGetUniqueFileName(path(""), "photo", "xmp"), "photo 121.xmp");
    // The link leads nowhere, so a test for existence that follows links would call "new" free
    // although the name is taken.
    ASSERT_EQ(::symlink("nowhere", path("new").toUtf8()), 0);
    EXPECT_EQ(feGetUniqueFolderName(path(""), "new"), "new 1");
    EXPECT_EQ(feGetUniqueFolderName(path(""), "free"), "free");
}

TEST_F(FileNames, LeadToSidecars)
{
    // The folder name contains a dot, so a search for the suffix must not reach beyond the last
    // slash.
    const QString media = path("v1.0/IMG_1.CR2");
    // Listed by precedence. The loop deletes the winner of each pass, which lets the next name
    // win.
    const QStringList inOrder{"v1.0/IMG_1.xmp", "v1.0/IMG_1.XMP", "v1.0/IMG_1.CR2.xmp", "v1.0/IMG_1.CR2.XMP"};
    create(inOrder + QStringList{"v1.0/IMG_1.phos", "v1.0/plain"});
    for (const QString &sidecar : inOrder) {
        EXPECT_EQ(feCopySidecarPath(media, "xmp", false), path(sidecar));
        EXPECT_EQ(feDeleteFileAtPath(path(sidecar)), 0);
    }
    EXPECT_TRUE(feCopySidecarPath(media, "xmp", false).isNull());
    EXPECT_TRUE(feCopySidecarPath(media, "phos", false).isNull()); // must follow the full name
    create({"v1.0/IMG_1.CR2.phos"});
    EXPECT_EQ(feCopySidecarPath(media, "phos", false), path("v1.0/IMG_1.CR2.phos"));
    EXPECT_EQ(feCreateSidecarFilePath(path("v1.0/plain"), "xmp"), path("v1.0/plain.xmp"));
    // A leading dot belongs to the name and doesn't start a suffix, so nothing is cut off.
    EXPECT_EQ(feCreateSidecarFilePath("/.hidden", "xmp"), "/.hidden.xmp");
}

TEST_F(FileNames, AskWhichFileASidecarBelongsTo)
{
    create({"a.xmp", "a.jpg.xmp"});
    EXPECT_EQ(feCopySidecarPath(path("a.jpg"), "xmp", true), path("a.xmp")); // no Sidecars installed yet
    // Grants sidecars to names ending in "cr2" alone. For a.jpg the search therefore passes over
    // a.xmp and ends at a.jpg.xmp, unless the last argument is false: then a.xmp wins again.
    struct OfRawFiles : Sidecars {
        bool belongsTo(const QString &, const QString &media) override { return media.endsWith("cr2"); }
    };
    // Has to live until the end of the test, as the sidecarsThatFollow() calls below depend on its
    // answers too.
    const Installed<OfRawFiles> sidecars;
    EXPECT_EQ(feCopySidecarPath(path("a.cr2"), "xmp", true), path("a.xmp"));
    EXPECT_EQ(feCopySidecarPath(path("a.jpg"), "xmp", true), path("a.jpg.xmp"));
    EXPECT_EQ(feCopySidecarPath(path("a.jpg"), "xmp", false), path("a.xmp"));

    create({"a.cr2.xmp", "a.cr2.phos"});
    EXPECT_EQ(sidecarsThatFollow(path("a.cr2")),
        QStringList({path("a.cr2.phos"), path("a.xmp"), path("a.cr2.xmp")}));
    EXPECT_EQ(sidecarsThatFollow(path("a.jpg")), QStringList(path("a.jpg.xmp")));
}

TEST_F(FileNames, OfOtherEditorsTellWhosePhotoTheyEdit)
{
    // a_2_01.jpg.xmp counts as a further edit of a_2.jpg because there is no a_2_01.jpg, whereas
    // a_2_02.jpg exists and keeps its own sidecar. A single digit, a letter among the digits or
    // another suffix, as in a_2_03.nef.xmp, rules out the rest.
    create({"a_2.jpg", "a_2.jpg.pp3", "a_2.jpg.out.pp3", "a_2.xmp", "a_2_01.jpg.xmp", "a_2_02.jpg",
        "a_2_02.jpg.xmp", "a_2_1.jpg.xmp", "a_2_03.nef.xmp", "a_2_0x.jpg.xmp"});
    EXPECT_EQ(sidecarsWithValues(path("a_2.jpg")), QStringList(path("a_2.xmp")));
    EXPECT_EQ(sidecarsThatFollow(path("a_2.jpg")),
        QStringList({path("a_2.xmp"), path("a_2_01.jpg.xmp"), path("a_2.jpg.pp3"), path("a_2.jpg.out.pp3")}));
    EXPECT_EQ(sidecarsThatFollow(path("a_2_02.jpg")), QStringList(path("a_2_02.jpg.xmp")));

    // What surrounds the old name is carried over: "_01" moves between the new base name and the
    // new suffix, giving b_1_01.jpeg.xmp. A file without a suffix passes on its full new name, so
    // a.xmp of "a" becomes b.jpg.xmp.
    const struct {
        QString sidecar, file, renamed, expected;
    } cases[] = {
        {"a.jpg.pp3", "a.jpg", "b.jpeg", "b.jpeg.pp3"},
        {"a_01.jpg.xmp", "a.jpg", "b_1.jpeg", "b_1_01.jpeg.xmp"},
        {"a.xmp", "a.jpg", "b.c.jpg", "b.c.xmp"},
        {"a.jpg.xmp", "a.jpg", "b", "b.xmp"},
        {"a.xmp", "a", "b.jpg", "b.jpg.xmp"},
        {"._a.jpg", "a.jpg", "b 1.jpg", "._b 1.jpg"},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(sidecarAfterRenaming("/x.y/" + c.sidecar, "/x.y/" + c.file, "/z/" + c.renamed),
            "/z/" + c.expected);
    }
}

TEST_F(FileNames, AreFoundInFolders)
{
    create({"one.XML", "two.xml", "below/three.txt"}, "12345");
    ASSERT_EQ(::symlink("two.xml", path("link.xml").toUtf8()), 0);
    // Neither one.XML, whose suffix differs in case, nor the link may be returned.
    EXPECT_EQ(feGetFirstFilePathInFolderWithSuffix(path(""), "xml"), path("two.xml"));
    EXPECT_TRUE(feGetFirstFilePathInFolderWithSuffix(path(""), "txt").isNull());
    // Counting starts at 1. The names are sorted because their order in the folder isn't fixed.
    QStringList found{feGetNthFileNameFromFolder(path(""), 1), feGetNthFileNameFromFolder(path(""), 2)};
    found.sort();
    EXPECT_EQ(found, QStringList({"one.XML", "two.xml"}));
    EXPECT_TRUE(feGetNthFileNameFromFolder(path(""), 3).isNull());
    EXPECT_TRUE(feGetNthFileNameFromFolder(path("none"), 1).isNull());
    EXPECT_EQ(feGetFolderSize(path(""), false), 17u); // the size of the link, not of its target
    // The link counts 7 bytes, the length of the text "two.xml". With two files of 5 bytes that
    // makes 17, and the file in the subfolder adds another 5.
    EXPECT_EQ(feGetFolderSize(path(""), true), 22u);
    EXPECT_EQ(feGetFolderSize(path("none"), true), 0u);
}
