/*
 * Stamps pictures with the watermark engine and finds the watermark again by its color. The
 * fixture makes a red logo of 40 x 20 pixels and a preset with it at place 0, which the tests
 * change, duplicate or delete. The engine is a singleton that outlives a test, so the fixture
 * removes all presets at the end. Positions are compared through the rectangle around all pixels
 * that have exactly the searched color.
 */
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/values/rgbcolor.h"
#include "export/watermark/watermarkengine.h"

#include <QColorSpace>
#include <QColorTransform>
#include <QDir>
#include <QPainter>
#include <QTemporaryDir>
#include <gmock/gmock.h>

namespace {
QStringList imageFiles()
{
    return QDir(tavLogAppSupportFolderPath()).entryList({"*.png"});
}

QStringList presetNames()
{
    QStringList names;
    for (const QVariantMap &preset : TavWatermarkEngine::singleton().presets())
        names << preset.value(WatermarkKey::Name).toString();
    return names;
}

// The area with the watermark's color, which the picture doesn't have anywhere else.
QRect placeOf(const QColor &color, const QImage &image)
{
    // An empty rectangle is neutral when rectangles are united. If no pixel matches, it stays
    // empty, and that means that the watermark is missing.
    QRect place;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            if (image.pixelColor(x, y) == color)
                place |= QRect(x, y, 1, 1);
        }
    }
    return place;
}

class Watermarks : public testing::Test {
protected:
    Watermarks()
    {
        QImage mark(40, 20, QImage::Format_RGB32);
        mark.fill(Qt::red);
        EXPECT_TRUE(mark.save(logo));
        engine.addPreset({}, "Logo");
        EXPECT_EQ(engine.setImage(0, logo), int(Result::Ok));
    }
    ~Watermarks() override
    {
        // Deleting a preset must remove its image too, or the check for PNG files below fails.
        while (!engine.presets().isEmpty())
            engine.deletePreset(0);
        EXPECT_TRUE(imageFiles().isEmpty());
    }

    const QTemporaryDir folder;
    const QString logo = folder.filePath("logo.png");
    TavWatermarkEngine &engine = TavWatermarkEngine::singleton();
};
}

TEST_F(Watermarks, KeepTheirImagesWhenOthersWithThatNameAreDeleted)
{
    EXPECT_EQ(engine.duplicatePreset(0), 1);
    EXPECT_EQ(engine.duplicatePreset(0), 2);
    EXPECT_THAT(presetNames(), testing::ElementsAre("Logo", "Logo copy", "Logo copy 1"));
    EXPECT_EQ(imageFiles().size(), 3);

    // Places follow the names: "Logo copy 1" goes from place 2 to place 1, behind the first
    // "Logo". Two presets now share a name, and a search by name finds the first one, which has no
    // text.
    EXPECT_EQ(engine.renamePreset(2, "Logo"), 1);
    engine.changePreset(1, {{WatermarkKey::Text, "second"}});
    EXPECT_FALSE(engine.copyPresetByName("Logo").contains(WatermarkKey::Text));
    engine.deletePreset(1);
    EXPECT_THAT(presetNames(), testing::ElementsAre("Logo", "Logo copy"));
    EXPECT_EQ(imageFiles().size(), 2);

    EXPECT_NE(int(engine.setImage(0, folder.filePath("missing.png"))), int(Result::Ok));
    EXPECT_FALSE(engine.watermarkImage(QImage(100, 100, QImage::Format_RGB32), "Logo").isNull());
}

TEST_F(Watermarks, AreInTheRightPlaceOnEveryKindOfPicture)
{
    for (const auto format : {QImage::Format_RGB32, QImage::Format_Grayscale8, QImage::Format_Indexed8,
             QImage::Format_RGBX64, QImage::Format_ARGB32}) {
        QImage picture(1000, 500, format);
        // Black is the only color in this table, and gray pictures have no red either, so the
        // result needs another format to show the logo.
        if (format == QImage::Format_Indexed8)
            picture.setColorTable({qRgb(0, 0, 0)});
        picture.fill(0);
        engine.changePreset(0, {{WatermarkKey::ImagePlace, 8}});
        // The logo gets a tenth of the width and keeps its shape of 2 to 1. The margins are 4% of
        // each side: 860 + 100 + 40 = 1000 and 430 + 50 + 20 = 500.
        EXPECT_EQ(placeOf(Qt::red, engine.watermarkImage(picture, "Logo")), QRect(860, 430, 100, 50))
            << format;
        engine.changePreset(0, {{WatermarkKey::ImagePlace, 0}});
        EXPECT_EQ(placeOf(Qt::red, engine.watermarkImage(picture, "Logo")), QRect(40, 20, 100, 50)) << format;
    }
}

TEST_F(Watermarks, KeepTheirColorsOnPhotosWithAColorProfile)
{
    QImage picture(1000, 500, QImage::Format_RGB32);
    picture.fill(Qt::black);
    picture.setColorSpace(QColorSpace::ProPhotoRgb);
    engine.changePreset(0,
        {{WatermarkKey::Text, "HHHH"}, {WatermarkKey::TextSizePercent, 50.0}, {WatermarkKey::TextPlace, 4},
            {WatermarkKey::TextColor, RgbColor::fromQColor(Qt::green).toText()}});
    const QImage marked = engine.watermarkImage(picture, "Logo");
    EXPECT_EQ(marked.colorSpace(), picture.colorSpace());
    const auto colorNumbers = [&](const QColor &color) {
        return QColorSpace(QColorSpace::SRgb).transformationToColorSpace(picture.colorSpace()).map(color);
    };
    // placeOf() wants equal colors, so rgb() rounds the converted color to 8 bits per channel, as
    // the picture stores it.
    EXPECT_FALSE(placeOf(colorNumbers(Qt::red).rgb(), marked).isEmpty());
    EXPECT_FALSE(placeOf(colorNumbers(Qt::green).rgb(), marked).isEmpty());
}

TEST_F(Watermarks, FitTheirTextIntoItsShareOfThePicture)
{
    QImage picture(1000, 500, QImage::Format_RGB32);
    picture.fill(Qt::black);
    const QVariantMap text{{WatermarkKey::Text, "HHHH"}, {WatermarkKey::TextSizePercent, 50.0},
        {WatermarkKey::TextColor, RgbColor::fromQColor(Qt::green).toText()}, {WatermarkKey::TextPlace, 4}};
    const QRect place = placeOf(Qt::green, engine.watermarkImage(picture, text));
    // Margins of 4% leave 920 x 460 pixels, and half of that is 460 x 230. The text may be smaller
    // than this but not larger.
    EXPECT_GT(place.width(), 300);
    EXPECT_LE(place.width(), 460);
    EXPECT_LE(place.height(), 230);
    EXPECT_NEAR(place.center().x(), 500, 20);

    // Null means that there was nothing to draw. A preset that names an image without having its
    // file returns the unchanged picture instead.
    EXPECT_TRUE(engine.watermarkImage(picture, QVariantMap{{WatermarkKey::Name, "empty"}}).isNull());
    EXPECT_TRUE(engine.watermarkImage(picture, "nobody's").isNull());
    EXPECT_EQ(engine.watermarkImage(picture, QVariantMap{{WatermarkKey::ImageName, "lost"}}), picture);
}
