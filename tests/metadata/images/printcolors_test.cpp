/*
 * Checks that pictures made of printing inks are converted to screen colors with their embedded
 * profile, first through ImageSource and then by calling the two decoders with damaged data.
 */
#include "metadata/images/printcolors.h"

#include "metadata/images/imagesource.h"
#include "support/fuzz.h"
#include "support/pictures.h"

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
        // Without the profile, plain cyan would become red 0, green 255 and blue 255.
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
        // The decoders may return more than the requested 60 pixels, but fewer than 480. An empty
        // image has a width of 0 and passes.
        EXPECT_LT(image.width(), 8 * 60);
    }
}
