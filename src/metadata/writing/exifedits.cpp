/*
 * Translates a MetadataChange into the tags that a ToolEdit should set or remove. editExif()
 * handles the media file and passes it on to editXmpCopies() as the holder of its own XMP; for a
 * sidecar, that function can be called with another holder. New values are derived from what the
 * ToolFile says, such as the former date or orientation, so it must describe the file before the
 * change. Movies and pictures use different tags throughout. editExif() stops at the first value
 * that the file can't hold, when earlier edits are already in the ToolEdit, so callers must check
 * the result.
 */
#include "metadata/writing/exifedits.h"

#include "catalog/media/filekinds.h"
#include "metadata/client/writingprefs.h"
#include "metadata/writing/tooledit.h"
#include "metadata/writing/toolfile.h"

#include <QFileInfo>
#include <QRegularExpression>

namespace {
// An empty list asks for the removal of a tag, so a cleared text must not become a list with an
// empty string.
QStringList valueOrNone(const QString &value)
{
    return value.isEmpty() ? QStringList() : QStringList{value};
}

// Returns null if there is no tag for the text. Rows without a third entry have none for movies,
// so the artist of a movie makes editExif() return CannotHoldValue.
const char *exifTagOf(ExifText::Code text, bool isMovie)
{
    static constexpr struct {
        ExifText::Code text;
        const char *tag;
        const char *movieTag = nullptr;
    } table[] = {
        {ExifText::ImageDescription, "IFD0:ImageDescription"},
        {ExifText::CameraMake, "IFD0:Make", "Keys:Make"},
        {ExifText::CameraModel, "IFD0:Model", "Keys:Model"},
        {ExifText::Software, "IFD0:Software", "Keys:Software"},
        {ExifText::Artist, "IFD0:Artist"},
        {ExifText::Copyright, "IFD0:Copyright"},
        {ExifText::UserComment, "ExifIFD:UserComment"},
        {ExifText::ImageId, "ExifIFD:ImageUniqueID"},
    };
    const auto row = std::ranges::find_if(table, [=](const auto &row) { return row.text == text; });
    return row == std::end(table) ? nullptr : isMovie ? row->movieTag : row->tag;
}

// Other formats store the rotation in their own properties.
bool canTurn(const QString &path)
{
    static const QStringList others = {"heic", "heif", "hif", "avif", "hdr", "exr", "jxl"};
    return fileKinds(path) & (FileKind::Jpeg | FileKind::Tiff | FileKind::CameraRaw)
        && !others.contains(QFileInfo(path).suffix().toLower());
}

// Dates in XMP and videos can have fractions of seconds and a time zone. People change only the date, so
// those stay.
QStringList withFormerEnd(const QStringList &date, const QString &former)
{
    // A removal must stay an empty list, or the tag would be left with just a time zone.
    // Otherwise, "2020:05:17 12:30:15" and a former "2020:05:17 10:00:00.25+02:00" give
    // "2020:05:17 12:30:15.25+02:00".
    return date.isEmpty() ? date : QStringList{date.first() + afterSeconds(former)};
}

constexpr char filmDateTag[] = "Keys:CreationDate", photoDateTag[] = "ExifIFD:DateTimeOriginal";

void setCaptureDateTags(const QDateTime &date, const ToolFile &file, ToolEdit &edit)
{
    // An invalid date gives an empty text, which removes the capture date. The two other dates
    // below are then left alone.
    const QStringList value = valueOrNone(date.toString("yyyy:MM:dd HH:mm:ss"));
    if (file.isMovie)
        edit.set(filmDateTag, withFormerEnd(value, file.value(filmDateTag)));
    else
        edit.set(photoDateTag, value);
    if (!Prefs::exifWriteAllDates.get() || value.isEmpty())
        return;
    edit.set(file.isMovie ? "QuickTime:CreateDate" : "ExifIFD:CreateDate", value);
    edit.set(file.isMovie ? "QuickTime:ModifyDate" : "IFD0:ModifyDate", value);
}

QString decimal(double value)
{
    // The fixed notation avoids exponents: 0.00001 would otherwise become "1e-05". Eight decimals
    // of a degree are about a millimeter.
    return QString::number(value, 'f', 8);
}

// Programs store a video's position in any of these tags, and readers use the last one that they find.
constexpr const char *moviePositionTags[] = {
    "Keys:GPSCoordinates", "UserData:GPSCoordinates", "ItemList:GPSCoordinates"};

void setMoviePosition(const MetadataChange &change, const ToolFile &file, ToolEdit &edit)
{
    // Null means that the position is removed, as editPosition() calls this without a position
    // only in that case.
    const ExifPosition *position = change.position ? &*change.position : nullptr;
    for (const char *tag : moviePositionTags) {
        // Each tag that the file already has must change, or readers could find the old place in a
        // later one. Only the first tag is added if it is missing, and only for a new position.
        if (!file.tags.contains(tag) && (!position || tag != moviePositionTags[0]))
            continue;
        QStringList numbers;
        if (!change.removesPosition)
            numbers = file.value(tag).split(' ', Qt::SkipEmptyParts);
        if (position) {
            // Without a new altitude, the former one stays: "48.1 11.5 520" keeps its 520 when the
            // place changes. If the former position is to be removed, the list starts empty and
            // gets just two numbers. The second resize makes room for these when there was no
            // former value.
            numbers.resize(position->altitude != 0 ? 3 : numbers.size());
            numbers.resize(qMax(qsizetype(2), numbers.size()));
            numbers[0] = decimal(position->latitude);
            numbers[1] = decimal(position->longitude);
            if (position->altitude != 0)
                numbers[2] = decimal(position->altitude);
        }
        edit.set(tag, position ? QStringList{numbers.join(' ')} : QStringList());
    }
}

// Altitude and direction. If there is no new value, the former one is removed only if it belongs to another
// place.
template <typename Set>
void setView(const MetadataChange &change, bool hasReference, const Set &set)
{
    // The change must have a position here. An altitude or azimuth of 0 counts as not given. Tag
    // names come without a group, because the caller's function adds its own, "GPS:" or
    // "XMP-exif:".
    const ExifPosition &position = *change.position;
    if (position.altitude != 0) {
        set("GPSAltitude", {decimal(std::abs(position.altitude))});
        set("GPSAltitudeRef", {position.altitude < 0 ? "1" : "0"});
    } else if (change.removesPosition) {
        set("GPSAltitude", {});
        set("GPSAltitudeRef", {});
    }
    if (position.azimuth != 0) {
        set("GPSImgDirection", {decimal(position.azimuth)});
        if (!hasReference)
            set("GPSImgDirectionRef", {"T"}); // measured from true north
    } else if (change.removesPosition) {
        set("GPSImgDirection", {});
        set("GPSImgDirectionRef", {});
    }
}

// EXIF values have no sign. A separate tag tells which side of zero they are on.
void setPhotoPosition(const MetadataChange &change, const ToolFile &file, ToolEdit &edit)
{
    const ExifPosition &position = *change.position;
    const auto set = [&](const QString &tag, const QStringList &value) { edit.set("GPS:" + tag, value); };
    // If the place is kept, only altitude and direction can change.
    if (!change.keepsPlace) {
        set("GPSLatitude", {decimal(std::abs(position.latitude))});
        set("GPSLatitudeRef", {position.latitude < 0 ? "S" : "N"});
        set("GPSLongitude", {decimal(std::abs(position.longitude))});
        set("GPSLongitudeRef", {position.longitude < 0 ? "W" : "E"});
    }
    setView(change, file.tags.contains("GPS:GPSImgDirectionRef"), set);
}

// Other programs prefer these tags to those of the camera.
constexpr const char *xmpDateTags[] = {
    "XMP-exif:DateTimeOriginal", "XMP-exif:DateTimeDigitized", "XMP-xmp:CreateDate"};

QString secondsOf(const QString &date)
{
    constexpr qsizetype upToSeconds = 19; // a fraction and a time zone may follow
    return date.left(upToSeconds);
}

void editXmpDates(const MetadataChange &change, const ToolFile &media, const ToolFile &holder, ToolEdit &edit)
{
    const QString own = media.value(media.isMovie ? filmDateTag : photoDateTag);
    // If the media file has no date of its own, the first XMP date stands in, so that the copies
    // of it can still be recognized.
    const QString former = secondsOf(own.isEmpty() ? holder.value(xmpDateTags[0]) : own);
    const QStringList value = valueOrNone(captureDateFor(change, media).toString("yyyy:MM:dd HH:mm:ss"));
    const auto editCopy = [&](const char *tag) {
        const QString copy = holder.value(tag);
        // Only the part up to the seconds is compared, because a copy may have a fraction or a
        // time zone that the other lacks. A different date, such as that of a scan, doesn't match
        // and stays. If no former date is known, nothing matches.
        if (!copy.isEmpty() && secondsOf(copy) == former)
            edit.set(tag, withFormerEnd(value, copy));
    };
    for (const char *tag : xmpDateTags)
        editCopy(tag);
}

// DJI's drones also store the exact place in their own properties.
bool isPlaceOfDrone(const QString &tag)
{
    // The optional t also accepts the spelling "Longtitude". The anchors keep other properties of
    // the drone, such as altitudes, from matching.
    static const QRegularExpression coordinates("^XMP-drone-dji:(GPS)?(Latitude|Longt?itude)$");
    return coordinates.match(tag).hasMatch();
}

void editXmpPosition(const MetadataChange &change, const ToolFile &holder, ToolEdit &edit)
{
    const auto set = [&](const QString &name, const QStringList &value) {
        // A sidecar gets all values, but XMP in the media file is only updated where it already
        // has the tag.
        if (const QString tag = "XMP-exif:" + name; change.isForSidecar || holder.tags.contains(tag))
            edit.set(tag, value);
    };
    for (const QString &tag : change.removesPosition ? holder.tags.keys() : QStringList()) {
        // The drone's coordinates are removed even if there is a new position, because they would
        // still tell the old place. The other GPS tags are removed only if no new position
        // follows.
        if (isPlaceOfDrone(tag) || (tag.startsWith("XMP-exif:GPS") && !change.position))
            edit.set(tag, {});
    }
    if (!change.position)
        return;
    // Unlike in EXIF, the sign stays in the number here, and positionIn() reads it that way.
    if (!change.keepsPlace) {
        set("GPSLatitude", {decimal(change.position->latitude)});
        set("GPSLongitude", {decimal(change.position->longitude)});
    }
    // With true, setView() doesn't add a reference for the direction.
    setView(change, true, set);
}

void editPosition(const MetadataChange &change, const ToolFile &file, ToolEdit &edit)
{
    // When only gaps are filled, a position that the file already has takes precedence.
    if (change.fillsGaps && positionIn(file))
        return;
    // Without a new position, the whole GPS group goes, not just the coordinates.
    if (change.removesPosition && !change.position) {
        for (const QString &tag : file.tags.keys()) {
            if (tag.startsWith("GPS:"))
                edit.set(tag, {});
        }
    }
    // Movies have place and altitude in a single text, so a change that keeps the place doesn't
    // touch it unless the former position is to be removed.
    if (file.isMovie && (change.removesPosition || (change.position && !change.keepsPlace)))
        setMoviePosition(change, file, edit);
    else if (!file.isMovie && change.position)
        setPhotoPosition(change, file, edit);
}
}

QString afterSeconds(const QString &date)
{
    // A fraction of zeros is dropped: "12:30:15.00+02:00" gives "+02:00", but "12:30:15.50Z" gives
    // ".50Z". As both parts are optional, a date without them gives an empty text.
    static const QRegularExpression end("(\\.\\d*[1-9]\\d*)?(Z|[+-]\\d\\d:\\d\\d)?$");
    return end.match(date).captured();
}

QDateTime captureDateIn(const ToolFile &file)
{
    const QString text = file.value(file.isMovie ? filmDateTag : photoDateTag);
    // Reads fixed places of "2020:05:17 12:30:15" and ignores what follows. UTC just means that no
    // zone is applied, so adding seconds can't run into a change to daylight saving time. If the
    // day or the time can't be read, the result is invalid.
    const QDate day = QDate::fromString(text.left(10), "yyyy:MM:dd");
    const QTime time = QTime::fromString(text.mid(11, 8), "HH:mm:ss");
    return day.isValid() && time.isValid() ? QDateTime(day, time, Qt::UTC) : QDateTime();
}

// Catalogs store the dates of most videos without seconds, and in local time, unlike the file.
static int secondsThatCatalogLacks(const QDateTime &cataloged, const ToolFile &film)
{
    const QString date = film.value("QuickTime:CreateDate"); // "2020:05:17 12:30:15"
    // Only the seconds are taken from the file, as its hours and minutes may be in another time
    // zone. If the catalog has seconds, nothing needs to be added.
    return cataloged.time().second() == 0 ? date.mid(17, 2).toInt() : 0;
}

QDateTime captureDateFor(const MetadataChange &change, const ToolFile &file)
{
    const QDateTime former = captureDateIn(file);
    const qint64 shift = change.captureDateShift;
    // Without a shift, the new date counts as it is. The same goes for a picture without a date of
    // its own, as there is nothing to shift.
    if (shift == 0 || (!former.isValid() && !file.isMovie))
        return *change.captureDate;
    // Shifting the file's own date keeps its seconds: 12:30:15 and a shift of 3600 give 13:30:15,
    // even if the catalog only knows 12:30.
    if (former.isValid())
        return former.addSecs(shift);
    // Subtracting the shift gives the date in the catalog. If the new date is 13:30:00 and the
    // shift 3600, that was 12:30:00, so the 15 seconds of a QuickTime date are added and the
    // result is 13:30:15.
    return change.captureDate->addSecs(secondsThatCatalogLacks(change.captureDate->addSecs(-shift), file));
}

std::optional<ExifPosition> positionIn(const ToolFile &file)
{
    ExifPosition position;
    const auto number = [&](const char *tag) { return file.value(tag).toDouble(); };
    const auto isSide = [&](const char *tag, const char *side) { return file.value(tag) == side; };
    if (file.isMovie) {
        // Goes through all tags without stopping, so the last one with at least two numbers wins,
        // as in other readers.
        for (const char *tag : moviePositionTags) {
            const QStringList numbers = file.value(tag).split(' ', Qt::SkipEmptyParts);
            if (numbers.size() >= 2)
                position = {.latitude = numbers[0].toDouble(),
                    .longitude = numbers[1].toDouble(),
                    .altitude = numbers.value(2).toDouble()};
        }
    } else if (file.tags.contains("GPS:GPSLatitude")) {
        // A missing reference counts as north, east or above sea level. 33.5 with "S" becomes
        // -33.5.
        position.latitude = number("GPS:GPSLatitude") * (isSide("GPS:GPSLatitudeRef", "S") ? -1 : 1);
        position.longitude = number("GPS:GPSLongitude") * (isSide("GPS:GPSLongitudeRef", "W") ? -1 : 1);
        position.altitude = number("GPS:GPSAltitude") * (isSide("GPS:GPSAltitudeRef", "1") ? -1 : 1);
        position.azimuth = number("GPS:GPSImgDirection");
    } else {
        position = {.latitude = number("XMP-exif:GPSLatitude"), .longitude = number("XMP-exif:GPSLongitude")};
    }
    // Zero for both coordinates counts as no position, which also covers missing or unreadable
    // numbers. An altitude alone is not enough.
    const bool isNone = position.latitude == 0 && position.longitude == 0;
    return isNone ? std::nullopt : std::optional(position);
}

int turnedOrientation(int orientation, Turn turn)
{
    // In each row, the next orientation is a quarter turn to the right. Those in the second row are mirrored.
    static constexpr int orientations[2][4] = {{1, 6, 3, 8}, {2, 7, 4, 5}};
    // An orientation that isn't in the table, such as 0 for a missing tag, is treated as upright.
    int mirrored = 0, quarters = 0;
    for (int row = 0; row < 2; ++row) {
        for (int column = 0; column < 4; ++column) {
            if (orientations[row][column] == orientation) {
                mirrored = row;
                quarters = column;
            }
        }
    }
    const bool mirrors = turn == Turn::MirrorHorizontally || turn == Turn::MirrorVertically;
    if (mirrors) {
        mirrored = 1 - mirrored;
        // Mirroring reverses the direction of earlier turns. Orientation 6 is one quarter in the
        // first row, so mirroring it horizontally leads to three quarters in the second row, which
        // is 5. A vertical mirroring is a horizontal one and a half turn, so it gets two more
        // quarters and ends at 7. The sum can exceed 3, hence the remainder below.
        quarters = 4 - quarters;
    }
    if (turn == Turn::Right)
        quarters += 1;
    else if (turn == Turn::UpsideDown || turn == Turn::MirrorVertically)
        quarters += 2;
    else if (turn == Turn::Left)
        quarters += 3;
    return orientations[mirrored][quarters % 4];
}

static QString orientationFor(const MetadataChange &change, const ToolFile &file)
{
    return QString::number(turnedOrientation(file.value("IFD0:Orientation").toInt(), change.turn));
}

void editXmpCopies(
    const MetadataChange &change, const ToolFile &media, const ToolFile &holder, ToolEdit &edit)
{
    if (change.captureDate)
        editXmpDates(change, media, holder, edit);
    // The same condition as in editPosition(), so a position in the media file also protects the
    // copies in XMP.
    if (!change.fillsGaps || !positionIn(media))
        editXmpPosition(change, holder, edit);
    // The new value is computed from the media file's orientation, not from the copy, so both
    // agree afterwards even if they differed before.
    if (change.turn != Turn::None && holder.tags.contains("XMP-tiff:Orientation"))
        edit.set("XMP-tiff:Orientation", {orientationFor(change, media)});
}

Result editExif(const MetadataChange &change, const ToolFile &file, ToolEdit &edit)
{
    for (const auto &[text, value] : change.exifTexts.asKeyValueRange()) {
        const char *tag = exifTagOf(text, file.isMovie);
        if (!tag)
            return Result::CannotHoldValue;
        // When only gaps are filled, an existing image ID stays. The other texts are replaced even
        // then.
        if (text != ExifText::ImageId || !change.fillsGaps || file.value(tag).isEmpty())
            edit.set(tag, valueOrNone(value));
    }
    if (change.lens && file.isMovie)
        return Result::CannotHoldValue;
    if (change.lens)
        edit.set("ExifIFD:LensModel", valueOrNone(*change.lens));
    if (change.captureDate)
        setCaptureDateTags(captureDateFor(change, file), file, edit);
    editPosition(change, file, edit);
    editXmpCopies(change, file, file, edit);
    if (change.turn != Turn::None) {
        if (!canTurn(file.name))
            return Result::CannotHoldValue;
        edit.set("IFD0:Orientation", {orientationFor(change, file)});
    }
    return Result::Ok;
}
