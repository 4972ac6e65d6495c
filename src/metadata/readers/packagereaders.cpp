/*
 * Reads packages, which are folders that look like one document, and supplies their rows for the
 * table of readers. The entries of packageKinds drive the work: packageReaders wraps each in a
 * MediaReader whose function calls readPackage. That adds the preview picture, runs the kind's own
 * function if it has one, and records the size. Final Cut bundles have a separate row, since they
 * don't become documents.
 */
#include "core/files/fileengine.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/packagefiles.h"
#include "metadata/readers/readers.h"

#include <algorithm>

namespace {
void miReadEyeTVBundles(FileReading &reading)
{
    // Without records, at least the type is kept. hasMediaInfo still returns false then, because a
    // bare type doesn't count.
    if (!addRecords(reading, HelperCommand::Recording, reading.path))
        reading.result.mediaInfo = tmMediaInfo{MediaType::EyeTv};
}

// These bundles contain the original photo.
void readEditedPhoto(FileReading &reading)
{
    const QString photo = firstFileIn(reading.path + "/Contents/History/resources", "*");
    cgSimpleResult found;
    // The thumbnail size is 0 because the picture comes from the package's own preview, which
    // readPackage has already handled.
    if (photo.isEmpty()
        || crashGuardGetMetadata(reading.helper, photo, 0, HelperReader::Photo, 0, &found) != 0)
        return;
    found.mediaInfo.tmmiType = MediaType::Jpeg;
    reading.result.add(found);
}

void miReadRTFDBundle(FileReading &reading)
{
    reading.result.addText(
        crashGuardGetTextPreview(reading.helper, reading.path + "/TXT.rtf", excerptLength(reading.settings)));
}

// Folders that people see as a single document, and that are cataloged as one file.
struct PackageKind {
    enum Size { AllFiles, TopFiles };

    const char *suffix;
    ReaderStep step;
    const char *label;
    const char *picture; // path of its preview in the package; the name may be a pattern
    void (*readRest)(FileReading &);
    Size size = AllFiles;
};

constexpr PackageKind packageKinds[] = {
    {".eyetv", ReaderStep::Movie, "Elgato EyeTV Meta Data:", "./*.tiff", miReadEyeTVBundles,
        PackageKind::TopFiles},
    {".lmnr", ReaderStep::Photo, "Luminar 2018 Meta Data:", "Contents/Thumbnail", readEditedPhoto},
    {".mpaur2", ReaderStep::Photo, "Aurora 2018 Meta Data:", "Contents/Thumbnail", readEditedPhoto},
    {".pxd", ReaderStep::Photo, "Pixelmator bundle:", "QuickLook/Thumbnail.tiff", nullptr},
    {".rtfd", ReaderStep::Text, ".rtfd bundle:", nullptr, miReadRTFDBundle},
};

void addPackagePicture(FileReading &reading, const PackageKind &kind)
{
    const ReaderSettings &wanted = reading.settings;
    const quint32 size = kind.step == ReaderStep::Movie ? wanted.videoThumbSize : wanted.photoThumbSize;
    const QString place = kind.picture;
    const QString path = firstFileIn(reading.path + '/' + place.section('/', 0, -2), place.section('/', -1));
    if (size && !path.isEmpty())
        addPicture(reading, path, size);
}

ReaderAnswer readPackage(FileReading &reading, const PackageKind &kind)
{
    if (kind.picture)
        addPackagePicture(reading, kind);
    if (kind.readRest)
        kind.readRest(reading);
    // This is set even if nothing was found inside, so the package still becomes a document.
    reading.result.isDocument = true;
    reading.result.documentSize = feGetFolderSize(reading.path, kind.size == PackageKind::AllFiles);
    return ReaderAnswer::Taken;
}

// Never returns Taken, because a library stays a folder in the catalog.
ReaderAnswer miReadFinalCutProXBundles(FileReading &reading)
{
    if (reading.name.endsWith(".fcpxmld"))
        addRecords(reading, HelperCommand::FilmLibrary, reading.path + "/Info.fcpxml");
    return ReaderAnswer::NotTaken;
}
}

std::vector<MediaReader> packageReaders()
{
    std::vector<MediaReader> rows;
    for (const PackageKind &kind : packageKinds) {
        // The function keeps a reference to its entry, which stays valid because packageKinds is
        // static. A kind without a picture could never pass the thumbnail check, so .rtfd counts
        // as known by its excerpt.
        rows.push_back({.step = kind.step,
            .label = kind.label,
            .of = MediaReader::Of::Folders,
            .suffixes = {kind.suffix},
            .isKnown = kind.picture ? hasMediaInfoOrThumbnail : hasExcerpt,
            .read = [&kind](FileReading &reading) { return readPackage(reading, kind); }});
    }
    rows.push_back({.step = ReaderStep::Movie,
        .of = MediaReader::Of::Folders,
        .suffixes = {".fcpxmld"},
        .takesFile = false,
        .read = miReadFinalCutProXBundles});
    return rows;
}

bool packageSizeIsOfTopFiles(const QString &name)
{
    // Uses the same table as readPackage, so that both agree on how the size of a package is
    // counted.
    return std::ranges::any_of(packageKinds, [&](const PackageKind &kind) {
        return kind.size == PackageKind::TopFiles && name.endsWith(kind.suffix, Qt::CaseInsensitive);
    });
}
