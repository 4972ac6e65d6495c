/*
 * Exports pictures with imageDataFromFile() and checks what has become of their metadata, colors
 * and pixels. The tests write a photo into a temporary folder, some with an XMP file beside it,
 * export it with several settings, and look at the result with exiftool or as a QImage. The same
 * theme runs through the metadata tests: exported pixels are upright and may be smaller, so values
 * that describe the old pixels have to be turned or dropped.
 */
#include "metadata/pictures/pictureexport.h"

#include "core/formats/jpegdata.h"
#include "metadata/client/helperpicture.h"
#include "metadata/pictures/turnedareas.h"
#include "support/pictures.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <lcms2.h>

namespace {
// The tags that exiftool finds in exported bytes, with a line for each, such as "EXIF:Make: Canon".
std::string toldByTool(const QTemporaryDir &folder, const QByteArray &file)
{
    // The name has no suffix, so exiftool has to recognize the format by its content. Each call
    // replaces the file of the one before.
    const QString path = folder.filePath("exported");
    writeFile(path, file);
    // With -n values are plain numbers, such as 6 for an orientation, and with -a a tag is listed
    // again for each place that has it, so an old value can't hide behind a new one.
    const auto result =
        platform::runChild("exiftool", {"-s", "-n", "-G0:1", "-a", "-u", "-ee", path}, 30'000);
    return result.output.toStdString();
}
}

TEST(ExportedPictures, KeepTheChosenMetadataAndNothingAboutTheOldPixels)
{
    const QTemporaryDir folder;
    const QString photo = folder.filePath("photo.jpg");
    writeFile(photo, savedAs(quarteredPicture(64, 48), "jpg"));
    // The latitude is in four places, EXIF and three XMP namespaces, and the orientation in two,
    // because dropping just one of them would still give the value away.
    setTags(photo,
        {"-IFD0:Make=Maker", "-IFD0:Orientation=6", "-ExifIFD:ISO=200", "-GPS:GPSLatitude=48.5",
            "-GPS:GPSLatitudeRef=N", "-IPTC:City=Köln", "-IPTC:CodedCharacterSet=UTF8", "-XMP-dc:Title=Old",
            "-XMP-exif:GPSLatitude=48.5", "-XMP-drone-dji:GPSLatitude=48.5", "-XMP-tiff:Orientation=6",
            "-XMP-crs:Exposure2012=1", "-XMP-iptcExt:LocationCreatedLocationName=Dom",
            "-XMP-iptcExt:LocationCreatedGPSLatitude=48.5"});
    setTags(photo, {"-ThumbnailImage<=" + photo});
    // The title in this file wins over "Old" in the photo, while the city and the location still
    // come from the photo.
    writeFile(folder.filePath("photo.xmp"),
        R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
<rdf:Description rdf:about="" xmlns:dc="http://purl.org/dc/elements/1.1/"
 xmlns:tiff="http://ns.adobe.com/tiff/1.0/" tiff:Orientation="6"><dc:title><rdf:Alt>
<rdf:li xml:lang="x-default">New</rdf:li></rdf:Alt></dc:title></rdf:Description></rdf:RDF></x:xmpmeta>)");

    using testing::AnyOf, testing::ContainsRegex, testing::HasSubstr, testing::Not;
    for (const auto format :
        {PictureFormat::Jpeg, PictureFormat::Tiff, PictureFormat::Png, PictureFormat::Heic}) {
        for (const bool exif : {false, true}) {
            for (const bool iptc : {false, true}) {
                SCOPED_TRACE(testing::Message() << int(format) << exif << iptc);
                PictureExport wanted{
                    .longestSide = 32, .format = format, .keepsExif = exif, .keepsIptc = iptc};
                const QByteArray file = imageDataFromFile(photo, wanted);
                const std::string told = toldByTool(folder, file);
                const auto has = [&](const char *text) { return told.find(text) != std::string::npos; };
                // exiftool pads names with spaces, so two spaces after a name match its end and
                // not a longer name that starts with it.
                EXPECT_EQ(has("Make  "), exif) << told;
                EXPECT_EQ(has("ISO  "), exif);
                EXPECT_EQ(has("GPSLatitude  "), exif);
                EXPECT_EQ(has("Köln"), iptc);
                EXPECT_EQ(has(": New"), iptc);
                EXPECT_EQ(has(": Dom"), iptc);
                // The location "Dom" belongs to the texts and may stay without EXIF, but the
                // latitude stored with it must go.
                EXPECT_TRUE(exif || !has("48.5"));
                // An orientation of 6 would make viewers turn the upright pixels again, and the
                // old thumbnail would show the picture as it was before.
                EXPECT_THAT(told,
                    Not(AnyOf(ContainsRegex("Orientation +: 6"), HasSubstr("ThumbnailImage"),
                        HasSubstr(": Old"), HasSubstr("XMP-crs"))));
                if (format != PictureFormat::Heic) {
                    const QImage image = QImage::fromData(file);
                    // Upright, 64 by 48 becomes 48 by 64, and a longest side of 32 makes that 24
                    // by 32. A turn to the right brings the lower left quarter to the upper left,
                    // so "rgbw" becomes "brwg".
                    EXPECT_EQ(image.size(), QSize(24, 32));
                    EXPECT_EQ(quarterColors(image), "brwg");
                }
            }
        }
    }
}

// Exported pictures are upright, so the lower left corner of the original can be another one here.
TEST(ExportedPictures, HaveTheNamesOfPeopleAtTheirFaces)
{
    const QTemporaryDir folder;
    const QString photo = folder.filePath("photo.jpg");
    writeFile(photo, savedAs(quarteredPicture(64, 48), "jpg"));
    // Both notations describe the same area. The first has its center at 0.1, 0.8; the second has
    // its upper left corner, 0.1 - 0.1 / 2 = 0.05 and 0.8 - 0.2 / 2 = 0.7. The bars keep exiftool
    // from taking the commas of the rectangle as separators between fields.
    setTags(photo,
        {"-IFD0:Orientation=6",
            "-XMP-mwg-rs:RegionInfo={AppliedToDimensions={W=64,H=48,Unit=pixel},"
            "RegionList=[{Area={X=0.1,Y=0.8,W=0.1,H=0.2,Unit=normalized},Name=Anna,Type=Face}]}",
            "-XMP-MP:RegionInfoMP={Regions=[{PersonDisplayName=Anna,Rectangle=0.05|, 0.7|, 0.1|, 0.2}]}"});
    const QByteArray file = imageDataFromFile(photo, {.longestSide = 32, .keepsIptc = true});
    const std::string told = toldByTool(folder, file);
    // The turn makes x = 1 - 0.8 = 0.2 and y = 0.1 and swaps width and height. The corner is then
    // at 0.2 - 0.2 / 2 = 0.1 and 0.1 - 0.1 / 2 = 0.05. The dimensions are those of the exported
    // picture, not of the photo.
    for (const char *value :
        {"RegionRectangle +: 0.100000, 0.050000, 0.200000, 0.100000", "AreaX +: 0.200000",
            "AreaY +: 0.100000", "AreaW +: 0.200000", "AreaH +: 0.100000", "DimensionsW +: 24"})
        EXPECT_THAT(told, testing::ContainsRegex(value));
}

TEST(AreasInXmp, TurnWithThePixels)
{
    // Where the area around 0.1, 0.8 is when the picture is upright.
    constexpr std::pair<double, double> places[] = {
        {0.1, 0.8}, {0.9, 0.8}, {0.9, 0.2}, {0.1, 0.2}, {0.8, 0.1}, {0.2, 0.1}, {0.2, 0.9}, {0.8, 0.9}};
    for (int orientation = 1; orientation <= 8; ++orientation) {
        SCOPED_TRACE(orientation);
        const std::string area = "Xmp.mwg-rs.Regions/mwg-rs:RegionList[1]/mwg-rs:Area/stArea:";
        Exiv2::XmpData xmp;
        xmp[area + "x"] = "0.1";
        xmp[area + "y"] = "0.8";
        turnAreas(xmp, orientation, {});
        // Orientations count from 1, the table from 0. Orientation 3 is half a turn, so 0.1, 0.8
        // becomes 0.9, 0.2. In a double 1 - 0.8 isn't exactly 0.2, hence a comparison that allows
        // for the last digits.
        EXPECT_DOUBLE_EQ(std::stod(xmp[area + "x"].toString()), places[orientation - 1].first);
        EXPECT_DOUBLE_EQ(std::stod(xmp[area + "y"].toString()), places[orientation - 1].second);
    }
}

TEST(ExportedPictures, HaveNoTextsOfAPngThatPeopleDoNotKeep)
{
    const QTemporaryDir folder;
    const QString photo = folder.filePath("photo.png");
    QImage picture = quarteredPicture(64, 48);
    picture.setText("exif:GPSLatitude", "48/1, 30/1, 0/1"); // as ImageMagick writes it
    writeFile(photo, savedAs(picture, "png"));
    // The latitude is now in a PNG text and in XMP, two places that have to be emptied separately.
    setTags(photo, {"-PNG:Title=At home", "-XMP-exif:GPSLatitude=48.5"});
    for (const auto format : {PictureFormat::Jpeg, PictureFormat::Png}) {
        for (const bool iptc : {false, true}) {
            const PictureExport wanted{.format = format, .keepsIptc = iptc};
            const std::string told = toldByTool(folder, imageDataFromFile(photo, wanted));
            // The title follows keepsIptc, but the latitude must be gone in all four cases, as
            // none of them asks for EXIF.
            EXPECT_EQ(told.find("At home") != std::string::npos, iptc) << told;
            EXPECT_EQ(told.find("GPSLatitude"), std::string::npos) << told;
        }
    }
}

// JPEG files have little room for texts.
TEST(ExportedPictures, LoseOnlyATextThatIsTooLong)
{
    const QTemporaryDir folder;
    const QString photo = folder.filePath("photo.jpg");
    writeFile(photo, savedAs(quarteredPicture(64, 48), "jpg"));
    // A JPEG segment holds less than 65,536 bytes, so 70,000 letters don't fit into one. The short
    // city next to them shows whether the other texts survive.
    writeFile(folder.filePath("photo.xmp"),
        R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
<rdf:Description rdf:about="" xmlns:photoshop="http://ns.adobe.com/photoshop/1.0/" photoshop:City="Bremen"
 photoshop:History=")"
            + QByteArray(70'000, 'x') + "\"/></rdf:RDF></x:xmpmeta>");
    for (const auto format : {PictureFormat::Jpeg, PictureFormat::Png}) {
        const QByteArray file = imageDataFromFile(photo, {.format = format, .keepsIptc = true});
        const std::string told = toldByTool(folder, file);
        EXPECT_THAT(told, testing::HasSubstr("Bremen"));
        EXPECT_EQ(told.find("xxxx") != std::string::npos, format == PictureFormat::Png);
    }
}

// For gray pictures; their values aren't adjusted to the eye, as they are in most other profiles.
static QByteArray profileForAmountsOfLight()
{
    // A gamma of 1 makes stored values proportional to light.
    cmsToneCurve *const curve = cmsBuildGamma(nullptr, 1);
    const cmsHPROFILE profile = cmsCreateGrayProfile(cmsD50_xyY(), curve);
    cmsUInt32Number size = 0;
    // Without a buffer this call only finds the size, which the second call needs.
    EXPECT_TRUE(cmsSaveProfileToMem(profile, nullptr, &size));
    QByteArray bytes(size, '\0');
    EXPECT_TRUE(cmsSaveProfileToMem(profile, bytes.data(), &size));
    cmsCloseProfile(profile);
    cmsFreeToneCurve(curve);
    return bytes;
}

TEST(ExportedPictures, HaveTheChosenColorsAndWatermarks)
{
    const QTemporaryDir folder;
    const QString photo = folder.filePath("deep.png");
    // 16 bits per channel and a color space other than sRGB show whether an export reduces the
    // depth or loses the profile.
    QImage deep(40, 20, QImage::Format_RGBX64);
    deep.fill(QColor::fromRgba64(0x8000, 0x4000, 0x2000));
    deep.setColorSpace(QColorSpace::AdobeRgb);
    writeFile(photo, savedAs(deep, "png"));

    const auto exported = [&](const PictureExport &wanted) {
        return QImage::fromData(imageDataFromFile(photo, wanted));
    };
    // Without a chosen color space, the picture keeps its own one and its depth.
    const QImage own = exported({.format = PictureFormat::Tiff});
    EXPECT_EQ(own.size(), QSize(40, 20));
    EXPECT_EQ(own.depth(), 64);
    EXPECT_EQ(own.colorSpace(), QColorSpace(QColorSpace::AdobeRgb));

    const QImage converted = exported({.format = PictureFormat::Png, .colorSpace = QColorSpace::DisplayP3});
    EXPECT_EQ(converted.colorSpace(), QColorSpace(QColorSpace::DisplayP3));
    EXPECT_EQ(
        converted.pixelColor(5, 5), deep.convertedToColorSpace(QColorSpace::DisplayP3).pixelColor(5, 5));

    // The watermark function returns a new picture, and the result must still have the color space
    // of the photo.
    const QImage marked = exported({.format = PictureFormat::Png, .watermark = [](const QImage &image) {
                                        QImage result = image;
                                        result.setPixelColor(0, 0, Qt::white);
                                        return result;
                                    }});
    EXPECT_EQ(marked.pixelColor(0, 0), QColor(Qt::white));
    EXPECT_NE(marked.pixelColor(1, 1), QColor(Qt::white));
    EXPECT_EQ(marked.colorSpace(), QColorSpace(QColorSpace::AdobeRgb));

    // Color 0 is transparent and color 1 is blue. Just the first pixel gets color 0, so its
    // neighbor shows that the rest stays opaque. The file takes the place of the deep one, which
    // exported() reads anew at each call.
    QImage icon(40, 20, QImage::Format_Indexed8);
    icon.setColorTable({qRgba(255, 0, 0, 0), qRgb(0, 0, 255)});
    icon.fill(1);
    icon.setPixel(0, 0, 0);
    writeFile(photo, savedAs(icon, "png"));
    const QImage transparent = exported({.format = PictureFormat::Tiff});
    EXPECT_EQ(transparent.pixelColor(0, 0).alpha(), 0);
    EXPECT_EQ(transparent.pixelColor(1, 0), QColor(Qt::blue));

    // A color picture must not have a profile for gray ones, but look the same.
    constexpr int stored = 64, shown = 137;
    // 64 / 255 is 0.251 of the full light. The sRGB curve makes 1.055 * 0.251^(1 / 2.4) - 0.055 =
    // 0.538 of that, and 0.538 * 255 is 137. A reader that ignores the profile would show 64.
    QImage gray(40, 20, QImage::Format_Grayscale8);
    gray.fill(stored);
    const QByteArray profile = profileForAmountsOfLight();
    gray.setColorSpace(QColorSpace::fromIccProfile(profile));
    writeFile(folder.filePath("gray.png"), savedAs(gray, "png"));
    writeHeif(folder.filePath("gray.heic"), gray, heif_compression_HEVC, heif_orientation_normal, profile);
    for (const char *name : {"gray.png", "gray.heic"}) {
        const QImage loaded = loadImageFromURL(folder.filePath(name), 40).image;
        EXPECT_NEAR(inSRgb(loaded).pixelColor(5, 5).red(), shown, 2) << name;
    }
    for (const PictureFormat format : {PictureFormat::Jpeg, PictureFormat::Png}) {
        const QImage picture =
            QImage::fromData(imageDataFromFile(folder.filePath("gray.png"), {.format = format}));
        // An ICC profile for gray pictures names its color space "GRAY". The pixels below are
        // compared without conversion, so the export itself has to adjust them.
        EXPECT_FALSE(picture.colorSpace().iccProfile().contains("GRAY"));
        EXPECT_NEAR(picture.pixelColor(5, 5).red(), shown, 1);
    }

    // A file that can't be read gives null bytes, not an empty picture.
    writeFile(folder.filePath("damaged.jpg"), "no picture");
    EXPECT_TRUE(imageDataFromFile(folder.filePath("damaged.jpg"), {}).isNull());
}
