#include "metadata/images/printcolors.h"

#include "metadata/images/imagesource.h"
#include "platform/childprocess.h"
#include "support/fuzz.h"
#include "support/pictures.h"

#include <QTemporaryDir>

namespace {
// The left half is 100% cyan and the right one 50% black. The converter adds the color profile of a printing
// press.
QByteArray printedPicture(const QString &device)
{
    const QString page =
        "1 0 0 0 setcmykcolor 0 0 600 800 rectfill 0 0 0 0.5 setcmykcolor 600 0 600 800 rectfill showpage";
    const QTemporaryDir folder;
    QFile file(folder.filePath("page"));
    platform::runChild("gs",
        {"-q", "-dBATCH", "-sDEVICE=" + device, "-g1200x800", "-r72", "-o", file.fileName(), "-c", page},
        60'000);
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    return file.readAll();
}
}

TEST(PrintColors, AreThoseOfTheProfile)
{
    for (const char *device : {"jpegcmyk", "tiff32nc", "tiff64nc"}) {
        SCOPED_TRACE(device);
        const auto source = ImageSource::open(printedPicture(device));
        ASSERT_TRUE(source);
        EXPECT_EQ(source->facts().model, ColorModel::Cmyk);
        const QImage small = source->thumbnail(60, ImageSource::Full);
        ASSERT_EQ(small.size(), QSize(60, 40));
        const QColor cyan = small.pixelColor(10, 20), gray = small.pixelColor(50, 39);
        EXPECT_LT(cyan.red(), 20);
        EXPECT_NEAR(cyan.green(), 174, 15) << "printed cyan is a sky blue";
        EXPECT_NEAR(gray.red(), gray.blue(), 10);
        EXPECT_NEAR(gray.green(), 149, 15);
    }
}

TEST(PrintColors, SurviveDamagedBytes)
{
    const QByteArray jpeg = printedPicture("jpegcmyk"), tiff = printedPicture("tiff32nc");
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const bool isJpeg = fuzzer.upTo(2);
        // Most of the file is color profile and pixels, where damage does no harm.
        const QByteArray &sound = isJpeg ? jpeg : tiff;
        QByteArray bytes = fuzzer.damaged(sound.first(400)).toByteArray() + sound.sliced(400);
        QBuffer file(&bytes);
        file.open(QBuffer::ReadOnly);
        const QImage image = isJpeg ? decodeCmykJpeg(file, 60) : decodeCmykTiff(file, 60);
        EXPECT_LT(image.width(), 8 * 60);
    }
}
