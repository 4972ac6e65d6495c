/*
 * Sets one value of an item from the name and QVariant that a script gives. setItemValue() turns
 * the value into text and looks for the name in three places in turn: single values, lists, then
 * the text fields of metadataFields(). The match fills a fresh ItemChange, which writeValue()
 * hands to changeItem() if the item can hold it. A known name with an unusable value gives
 * BadParameter, so an empty result only means that the name wasn't found.
 */
#include "catalog/changes/itemsetters.h"

#include "catalog/changes/itemchange.h"
#include "catalog/items/realitem.h"
#include "catalog/records/geotagtext.h"
#include "catalog/records/metadatafields.h"
#include "core/text/stringutils.h"
#include "core/values/dates.h"

namespace {
// These add a value to the change, and return false if the text isn't valid.
using TakeValue = bool (*)(const QString &text, ItemChange &change);

bool takeRating(const QString &text, ItemChange &change)
{
    constexpr int mostStars = 5;
    bool isNumber = false;
    const int stars = text.toInt(&isNumber);
    change.rating = stars;
    // toInt() gives 0 for text that isn't a whole number, so isNumber must tell "abc" from a real
    // 0. The text "0" is accepted, while "" and "6" are refused.
    return isNumber && stars >= 0 && stars <= mostStars;
}

// Accepts dates as scripts write them, or with a space between date and time.
QDateTime dateOfText(const QString &text)
{
    // replace() works in place, so it gets a copy. "2024-05-01T10:30:00" becomes "2024-05-01
    // 10:30:00".
    return convISODateStringToNSDate(QString(text).replace('T', ' '));
}

bool takeDateCreated(const QString &text, ItemChange &change)
{
    change.dateCreated = dateOfText(text);
    // Empty text passes without a check, but other text must convert to a time that isn't 0.
    return text.isEmpty() || convCFDateRefToTamblorTime(*change.dateCreated) != 0;
}

bool takeCaptureDate(const QString &text, ItemChange &change)
{
    change.captureDate = dateOfText(text);
    return change.captureDate->isValid();
}

template <ExifText::Code slot>
bool takeExifText(const QString &text, ItemChange &change)
{
    // This replaces the whole list, so the change has exactly one EXIF text. Empty text is
    // accepted too, which is why takeImageId() checks for it first.
    change.exifTexts = {{slot, text}};
    return true;
}

bool takeImageId(const QString &text, ItemChange &change)
{
    return !text.isEmpty() && takeExifText<ExifText::ImageId>(text, change); // an image ID can't be removed
}

bool takeGeotag(const QString &text, ItemChange &change)
{
    const std::optional<GeotagText> geotag = GeotagText::read(text);
    if (geotag && geotag->hasPosition())
        change.position = geotag->position;
    // The change comes in empty, so it can only have a position if one was set here. A geotag
    // without a position is refused.
    return change.position.has_value();
}

bool takeCoordinates(const QString &text, ItemChange &change)
{
    if (isGPSGeotagString(text))
        change.position = ExifPosition{.latitude = getGPSLatitude(text), .longitude = getGPSLongitude(text)};
    return change.position.has_value();
}

bool takePreset(const QString &text, ItemChange &change)
{
    // A preset can hold several values, so it replaces the whole change. If nothing comes of it,
    // the text is refused.
    change = changeOfPreset(text);
    return !change.isEmpty();
}

// Values that aren't texts of metadataFields().
constexpr std::pair<const char *, TakeValue> valueSetters[] = {
    {"rating", takeRating},
    {"xmpRating", takeRating},
    {"IPTCDate", takeDateCreated},
    {"XMPDate", takeDateCreated},
    {"EXIFCrDate", takeCaptureDate},
    {"EXIFCaptureDateISO", takeCaptureDate},
    {"EXIFImageDescription", takeExifText<ExifText::ImageDescription>},
    {"EXIFSoftware", takeExifText<ExifText::Software>},
    {"EXIFArtist", takeExifText<ExifText::Artist>},
    {"EXIFCopyright", takeExifText<ExifText::Copyright>},
    {"EXIFComment", takeExifText<ExifText::UserComment>},
    {"EXIFImageID", takeImageId},
    {"geoTagFromXMLString", takeGeotag},
    {"GPSValueString", takeCoordinates},
    {"batchXMPAndMetadata", takePreset},
};

// Pointers to members let one branch of setItemValue() fill whichever list has the name.
constexpr std::pair<const char *, ListChange ItemChange::*> listSetters[] = {
    {"IPTCKeywordsWithComma", &ItemChange::keywords},
    {"IPTCPersons", &ItemChange::people},
    {"finderTagsWithComma", &ItemChange::tags},
};

bool isText(const MetadataField &field)
{
    using Form = MetadataField::Form;
    return field.form == Form::Text || field.form == Form::LocalizedText || field.form == Form::FirstOfList;
}
}

static Result writeValue(VextalItem &item, const ItemChange &change)
{
    // If people rate a selection, other items in it are silently skipped. A script must be told instead.
    const bool isFile = RealItem(item).isItem() || item.isFinderVextalItem();
    // A rating needs canXMP() as well, while other changes only need a file.
    const bool holdsValues = isFile && (!change.rating || item.canXMP());
    return holdsValues ? changeItem(item, change) : Result(Result::Failed);
}

std::optional<QString> textOfValue(const QVariant &value)
{
    // {"a", "b"} becomes "a\nb". An empty list becomes empty text, which isn't the same as no
    // text.
    if (value.typeId() == QMetaType::QStringList)
        return value.toStringList().join('\n');
    return value.canConvert<QString>() ? std::optional(value.toString()) : std::nullopt;
}

std::optional<Result> setItemValue(VextalItem &item, const QString &name, const QVariant &value)
{
    const std::optional<QString> text = textOfValue(value);
    ItemChange change;
    for (const auto &[setter, take] : valueSetters) {
        if (name == setter)
            return text && take(*text, change) ? writeValue(item, change) : Result(Result::BadParameter);
    }
    for (const auto &[setter, list] : listSetters) {
        if (name != setter)
            continue;
        // Entries of a QStringList may contain commas.
        const bool isText = value.typeId() != QMetaType::QStringList;
        // The empty fallback is never written, because the return below checks `text` again.
        const QString entries = text.value_or(QString());
        change.*list = {.replaces = true, .add = isText ? listOfPreset(entries) : componentLines(entries)};
        return text ? writeValue(item, change) : Result(Result::BadParameter);
    }
    for (const MetadataField &field : metadataFields()) {
        // Fields of other forms are passed over even if the name fits.
        if (isText(field) && name == field.getter) {
            change.texts = {{field.code, text.value_or(QString())}};
            return text ? writeValue(item, change) : Result(Result::BadParameter);
        }
    }
    return {};
}
