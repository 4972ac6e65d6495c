/*
 * Builds the catalog that the inspector tests read: a small tree of files is added first, then
 * metadata is written into single items by path. The photo gets camera, caption and location data,
 * while the other media get the few fields that are particular to their kind. Preferences set
 * through the fixture are remembered by key and removed when the test ends. The tests depend on
 * the sizes, names and texts chosen here, so a change to them has to be carried over to the
 * expectations.
 */
#include "inspectedlibrary.h"

#include "catalog/media/mediainfo.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/itemdetails.h"
#include "core/formats/jpegdata.h"
#include "core/preferences/preferences.h"
#include "core/text/texts.h"

// Details are stored only if they encode to something, so an item without them does not get the
// HasDetails flag either.
static void storeMedia(const ItemRef &item, const tmMediaInfo &media, const ItemDetails &details = {})
{
    storeField(item, ItemField::MediaInfo, media.encode(), ItemFlag::HasMetadata);
    if (!details.encode().isEmpty())
        storeField(item, ItemField::Details, details.encode(), ItemFlag::HasDetails);
}

static void describePhoto(const ItemRef &photo)
{
    ItemDetails details;
    details.setText(ItemDetail::LensName, "50mm F1.4");
    details.setDecimal(ItemDetail::ExposureBias, -0.5F);
    details.setText(ItemDetail::AltText, "A red boat");
    details.setText(ItemDetail::ContactCity, "Bergen");
    details.setText(
        ItemDetail::DigitalSourceType, "http://cv.iptc.org/newscodes/digitalsourcetype/digitalCapture");
    // Both dimensions share one number: 600 in the upper 16 bits and 400 in the lower, which makes
    // 600 * 65536 + 400 = 39,322,000.
    storeMedia(photo, {MediaType::Jpeg, 24, 600U << 16 | 400, 72, 0}, details);

    exifDataRecord exif{.exifVersion = 1, .exifISOSpeedRating = 200, .exifFNumber = makeRational(8, 1)};
    exif.exifGPSVersion = 1;
    // Degrees, minutes and seconds are separate fractions: 60 degrees 30 minutes north is 60.5,
    // and 5 degrees 15 minutes east is 5.25.
    exif.exifGPSLattitude = {makeRational(60, 1), makeRational(30, 1), makeRational(0, 1), 'N'};
    exif.exifGPSLongitude = {makeRational(5, 1), makeRational(15, 1), makeRational(0, 1), 'E'};
    exif.exifStrings[ExifText::ImageDescription] = "      ";
    exif.exifStrings[ExifText::CameraMake] = "Maker";
    exif.exifStrings[ExifText::CameraModel] = "Model <b>1</b>";
    storeField(photo, ItemField::Exif, exif.encode());

    iptcFullData iptc{.rating = 3};
    iptc.texts[IptcText::Caption] = "In the harbour";
    // Keywords are separated by line breaks and deliberately unsorted here; the inspector is
    // expected to give them as "Boat, early morning, sea".
    iptc.texts[IptcText::Keywords] = "sea\nBoat\nearly morning";
    iptc.texts[IptcText::City] = "Oslo";
    iptc.persons = "Zoe\nAda";
    iptc.customFields = "Job=42\nClient=ACME";
    storeField(photo, ItemField::Iptc, iptc.encode(), ItemFlag::HasBlocks);
}

static void describeMedia(const ItemRef &disk)
{
    const mp3CompressedTags tags{.bitRate = 128, .year = 1999, .title = "Tide", .artist = "The Waves"};
    ItemDetails song;
    song.setNumber(ItemDetail::BeatsPerMinute, 120);
    storeMedia(itemAt(disk, "song.mp3"), {MediaType::Mp3, 185}, song);
    storeField(itemAt(disk, "song.mp3"), ItemField::Id3, tags.encode());
    storeMedia(itemAt(disk, "sound.wav"), {MediaType::Wav, 65});

    ItemDetails movie;
    movie.setDecimal(ItemDetail::FramesPerSecond, 25);
    movie.setDecimal(ItemDetail::SecondFrameRate, 29.97F);
    movie.setNumber(ItemDetail::VideoBitRate, 800);
    movie.setText(ItemDetail::SidecarDescription, "Gulls");
    movie.setText(ItemDetail::AutomaticTags, "bird");
    storeMedia(itemAt(disk, "clip.mov"), {MediaType::QuickTime, 90, 640U << 16 | 480, 24, 0}, movie);

    storeMedia(itemAt(disk, "paper.pdf"), {MediaType::Pdf, 12});
    storeField(
        itemAt(disk, "paper.pdf"), ItemField::TextExcerpt, "Once upon a time", ItemFlag::HasTextExcerpt);
    storeMedia(itemAt(disk, "book.epub"), {MediaType::Epub, 12});
}

InspectedLibrary::InspectedLibrary()
{
    pmrStringInitString();
    VXPrefsManager::singleton().setupDefaults();
    const auto addThumbnail = [this](NewCatalog &catalog) {
        QImage picture(600, 400, QImage::Format_RGB32);
        picture.fill(Qt::red);
        catalog.blocks = BLOBWriterRef::dbBlockStoreOpen(library.path(), true);
        catalog.blocks->dbBlockStoreAddBlock(1, BlockType::Thumbnail, jpegData(picture, 0.5));
        catalog.fields[CatalogField::Location] = "Top shelf";
    };
    // The numbers are sizes in bytes that tests add up: big/a.txt and photo.jpg give 20 + 100 =
    // 120. The folder "big" holds three files and one folder at all depths together.
    disk = library.add("Disk",
        {{"photo.jpg", 100}, {"song.mp3"}, {"sound.wav"}, {"clip.mov"}, {"paper.pdf"}, {"book.epub"},
            {"big/a.txt", 20}, {"big/inner/b.txt", 3}, {"big/inner/c.txt"}, {"small/d.txt"}},
        {}, addThumbnail);
    describePhoto(at("photo.jpg"));
    describeMedia(disk);
}

InspectedLibrary::~InspectedLibrary()
{
    // Keys are removed and not set back to an earlier value.
    for (const QString &key : std::as_const(m_preferences))
        UserDefaults::standard().remove(key);
}

void InspectedLibrary::prefer(const QString &key, const QVariant &value)
{
    m_preferences.append(key);
    UserDefaults::standard().set(key, value);
}
