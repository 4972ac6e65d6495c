/*
 * Checks how file kinds are derived from a name's suffix, with the same answer for QString and
 * UTF-8 input, and how media kinds are named.
 */
#include "catalog/media/filekinds.h"
#include "catalog/media/kindtext.h"

#include <QMimeDatabase>
#include <gtest/gtest.h>

TEST(FileKinds, FollowTheSuffix)
{
    // The kinds are compared as a whole mask, so an extra bit fails too. A suffix needs a dot
    // inside the last path component: "jpg", ".nef" and the dot in "/jpg.d/file" give none.
    const struct {
        const char *path;
        quint32 kinds;
    } cases[] = {
        {"/a/IMG.JpG", FileKind::Jpeg},
        {"jpg", 0},
        {"/jpg.d/file", 0},
        {"a.nef", FileKind::CameraRaw},
        {".nef", 0},
        {"a.x3f", FileKind::CameraRaw | FileKind::MetadataToolRaw},
        {"clip.Eyetv", FileKind::Movie},
        {"clip.3GP", FileKind::Movie},
        {"a.jfif", FileKind::Jpeg},
        {"song.opus", FileKind::Song},
        {"a.gpr", FileKind::CameraRaw | FileKind::GoPro},
        {"x.AFdesign", FileKind::OtherPhoto},
        {"x.afdesigns", 0},
        {"x.jp\xC3\xA9g", 0},
        {"a.tar.gz", FileKind::Archive},
        {"", 0},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(fileKinds(QString(c.path)), c.kinds) << c.path;
        EXPECT_EQ(fileKinds(QByteArrayView(c.path)), c.kinds) << c.path;
    }

    EXPECT_TRUE(fteIsPhotoSuffix("a.psd"));
    EXPECT_FALSE(fteIsCGImageRefSuffix("a.psd"));
    EXPECT_FALSE(fteIsPhotoSuffix("a.eps"));
    EXPECT_TRUE(miIsPDF(fileCode("PDF "), "report"));
    EXPECT_TRUE(miIsPDF(0, "drawing.ai"));
}

// The desktop also knows other kinds of files with these suffixes.
TEST(FileKinds, MediaAreCalledByTheirOwnName)
{
    for (const auto &[name, type] :
        {std::pair("a.otf", "font/otf"), {"a.ts", "video/mp2t"}, {"a.jpx", "image/jpx"}}) {
        // The expected name is taken from the MIME database, because its wording depends on the
        // language and the installed data.
        const QString kind = QMimeDatabase().mimeTypeForName(type).comment();
        EXPECT_EQ(VXWorkspaceCopyKindString(0, 0, 0, name).toStdString(), kind.toStdString()) << name;
    }
}
