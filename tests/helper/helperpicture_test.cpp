/*
 * Loads pictures from files and from bytes and compares their size, orientation, colors and
 * profile with what was written. The files are made in a temporary folder, and their orientation
 * tag is set afterwards, so the stored pixels stay unturned and the loader has to turn them. The
 * last test skips loading and gives damaged bytes straight to the decoder of the answers.
 */
#include "metadata/client/helperpicture.h"

#include "core/base/bytes.h"
#include "support/pictures.h"

#include <QColorSpace>
#include <QTemporaryDir>
#include <future>

TEST(LoadImageFromURL, ReturnsAnUprightPictureWithItsProfileOnAnyThread)
{
    const QTemporaryDir folder;
    QImage wide = quarteredPicture(400, 300);
    wide.setColorSpace(QColorSpace::AdobeRgb);
    writeFile(folder.filePath("turned.jpg"), savedAs(wide, "jpg"));
    // Orientation 6 asks for a quarter turn clockwise: 400 x 300 becomes 300 x 400, which fits
    // into 200 as 150 x 200. The quarters "rgbw" become "brwg".
    setTags(folder.filePath("turned.jpg"), {"-Orientation=6"});
    QImage glass(30, 20, QImage::Format_ARGB32);
    glass.fill(QColor(10, 20, 30, 40));
    writeFile(folder.filePath("glass.png"), savedAs(glass, "png"));
    writeFile(folder.filePath("drawing.svg"), "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 4 1'/>");
    // Each call runs on a thread of its own. The name is captured by value because the inner
    // function outlives this call, while the folder lives until the futures are done.
    const auto ask = [&](const char *name) {
        return std::async(std::launch::async,
            [&folder, name] { return loadImageFromURL(folder.filePath(name), 200).image; });
    };
    auto turned = ask("turned.jpg"), clear = ask("glass.png"), drawing = ask("drawing.svg"),
         none = ask("missing.jpg");

    const QImage photo = turned.get();
    EXPECT_EQ(photo.size(), QSize(150, 200));
    EXPECT_EQ(quarterColors(photo), "brwg");
    EXPECT_EQ(photo.colorSpace().iccProfile(), wide.colorSpace().iccProfile());
    EXPECT_EQ(clear.get(), glass);
    EXPECT_EQ(drawing.get().size(), QSize(200, 50));
    EXPECT_TRUE(none.get().isNull());

    // A callback that returns false yields a null picture. The next request for the same file must
    // still succeed.
    EXPECT_TRUE(loadImageFromURL(folder.filePath("glass.png"), 200, [] { return false; }).image.isNull());
    EXPECT_EQ(loadImageFromURL(folder.filePath("glass.png"), 200).image, glass);
}

TEST(LoadImageFromURL, FitsThePictureAndReturnsItsOriginalSize)
{
    const QTemporaryDir folder;
    writeFile(folder.filePath("turned.jpg"), savedAs(quarteredPicture(400, 200), "jpg"));
    setTags(folder.filePath("turned.jpg"), {"-Orientation=8"});
    // A raw photo with a small and a large preview.
    writeRawPhoto(folder.filePath("photo.dng"), quarteredPicture(320, 160));
    // An empty limit means full size. Orientation 8 turns 400 x 200 into 200 x 400, and the limits
    // apply to the turned picture: a width of 150 gives a height of 300. Small pictures are not
    // enlarged.
    const struct {
        const char *name;
        QSize within, size, fileSize;
    } cases[] = {
        {"turned.jpg", {}, {200, 400}, {200, 400}},
        {"turned.jpg", {150, 1000}, {150, 300}, {200, 400}},
        {"turned.jpg", {1000, 100}, {50, 100}, {200, 400}},
        {"turned.jpg", {1000, 1000}, {200, 400}, {200, 400}},
        {"photo.dng", {160, 160}, {160, 80}, {320, 160}},
    };
    for (const auto &each : cases) {
        const FilePicture picture = loadImageFromURL(folder.filePath(each.name), each.within);
        EXPECT_EQ(picture.image.size(), each.size) << each.name;
        EXPECT_EQ(picture.fileSize, each.fileSize) << each.name;
        // The std::string makes this compare characters instead of pointers.
        EXPECT_EQ(quarterColors(picture.image), each.name == std::string("turned.jpg") ? "gwrb" : "rgbw");
    }
}

TEST(LoadImageFromURL, ReducesAPanoramaThatIsTooWideForAQImage)
{
    const QTemporaryDir folder;
    QImage wide(HelperPicture::longestSide + 5000, 200, QImage::Format_RGB32);
    wide.fill(Qt::darkGreen);
    writeFile(folder.filePath("wide.png"), savedAs(wide, "png"));
    // The picture is reduced, but fileSize still has to report the real width.
    const FilePicture picture = loadImageFromURL(folder.filePath("wide.png"), 1000);
    EXPECT_EQ(picture.image.width(), 1000);
    EXPECT_EQ(picture.fileSize, wide.size());
}

TEST(LoadImageFromData, RecognizesTheFormatByItsBytes)
{
    const QImage picture = quarteredPicture(40, 20);
    EXPECT_EQ(loadImageFromData(savedAs(picture, "png"), 100).image, picture);
    EXPECT_TRUE(loadImageFromData("no picture", 100).image.isNull());
}

TEST(LoadImageFromURL, RefusesAnswersWhosePartsDoNotMatch)
{
    const QByteArray sound = HelperPicture{{quarteredPicture(4, 2), {8, 4}}}.encode();
    ASSERT_TRUE(HelperPicture::decode(sound));
    const auto head = [](quint32 width, quint32 height, quint32 profile) {
        return ByteWriter().u32(width).u32(height).u32(0).u32(width).u32(height).u32(profile).result();
    };
    // The bytes must fit exactly: one too few or one too many is refused. At four bytes a pixel,
    // sides of 2^31 need 2^64 bytes, which wraps to 0 in 64 bits. The last case announces
    // 0xFFFFFFFF bytes, but four follow.
    for (const QByteArray &bytes : {QByteArray(), sound.chopped(1), sound + 'x', head(0, 0, 0),
             head(1u << 31, 1u << 31, 0), head(1, 1, 0xFFFFFFFF) + "1234"})
        EXPECT_FALSE(HelperPicture::decode(bytes)) << bytes.toHex().toStdString();
}
