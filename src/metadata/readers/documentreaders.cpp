/*
 * Describes the readers of layouts, drawings, scientific pictures, fonts and files that only Quick
 * Look can show. documentReaders() returns the rows, and the functions above it do the reading by
 * asking the helper for records or a picture. Most of them pass its success on as their answer, so
 * a file that gave nothing stays open for later readers.
 */
#include "catalog/media/filekinds.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/readers.h"

namespace {
ReaderAnswer takenIf(bool isRead)
{
    return isRead ? ReaderAnswer::Taken : ReaderAnswer::NotTaken;
}

ReaderAnswer miReadInDesignStuff(FileReading &reading)
{
    return takenIf(addRecords(reading, HelperCommand::InDesign, reading.path));
}

ReaderAnswer miReadPowerCADDFile(FileReading &reading)
{
    return takenIf(addPicture(reading, reading.path, reading.settings.photoThumbSize));
}

ReaderAnswer miReadDPXFile(FileReading &reading)
{
    // The sidecar's success isn't part of the answer: if the picture itself can't be read, the
    // file is NotTaken, but the sidecar's findings stay in the result.
    addSidecar(reading);
    return takenIf(addRecords(reading, HelperCommand::Dpx, reading.path, reading.settings.photoThumbSize));
}

ReaderAnswer miReadFITS(FileReading &reading)
{
    addSidecar(reading);
    addRecords(reading, HelperCommand::Fits, reading.path, reading.settings.photoThumbSize);
    // Judges by the media info and not by the helper's reply, just as `wasRead` does for known
    // files. A reply without media info leaves the file to later steps.
    return takenIf(reading.result.mediaInfo.has_value());
}

ReaderAnswer miReadQuickLookThumbnail(FileReading &reading)
{
    // A sidecar may have the same creator code as its file.
    const bool isSidecar = reading.name.endsWith(".xmp", Qt::CaseInsensitive);
    // The check comes first, so that no picture is requested for a sidecar.
    return takenIf(!isSidecar && addPicture(reading, reading.path, reading.settings.photoThumbSize));
}

ReaderAnswer readDesign(FileReading &reading)
{
    addSidecar(reading);
    return miReadQuickLookThumbnail(reading);
}

ReaderAnswer miReadFontInfos(FileReading &reading)
{
    constexpr quint32 size = 256;
    addPicture(reading, reading.path, size);
    // Taken even without a picture, so that a font isn't passed on to sniffing and the last-resort
    // readers.
    return ReaderAnswer::Taken;
}
}

ReaderAnswer miReadFileFinderIcon(FileReading &reading)
{
    const quint32 size = reading.settings.photoThumbSize;
    // If the thumbnail size is 0, the helper isn't asked and the answer is NotTaken.
    return takenIf(size && addRecords(reading, HelperCommand::FinderIcon, reading.path, size));
}

std::vector<MediaReader> documentReaders()
{
    // Each row needs the test that fits what its reader stores. addPicture() stores a thumbnail
    // but no media info, so with `wasRead`, such files could be opened again in every update.
    // Neither lambda may capture anything, as isKnown is a plain function pointer.
    const auto hasPicture = [](const ReaderResult &known) { return known.hasThumbnail(); };
    const auto wasRead = [](const ReaderResult &known) { return known.mediaInfo.has_value(); };
    // The order matters within LastResort: a file that matches both rows goes to readDesign()
    // first, which also reads its sidecar. If that gives no picture, the second row gets its
    // chance.
    return {
        {.step = ReaderStep::Photo,
            .suffixes = {".indd", ".inx"},
            .isKnown = wasRead,
            .read = miReadInDesignStuff},
        {.step = ReaderStep::Photo,
            .label = "PowerCADD Meta Data:",
            .suffixes = {".pc9"},
            .isKnown = hasPicture,
            .read = miReadPowerCADDFile},
        {.step = ReaderStep::Photo,
            .label = "DPX meta data:",
            .suffixes = {".dpx"},
            .isKnown = wasRead,
            .read = miReadDPXFile},
        {.step = ReaderStep::Photo,
            .label = "Read FITS ",
            .suffixes = {".fits", ".fit"},
            .isKnown = wasRead,
            .read = miReadFITS},
        {.step = ReaderStep::Font, .kinds = FileKind::Font, .isKnown = hasPicture, .read = miReadFontInfos},
        {.step = ReaderStep::LastResort,
            .label = "QuickLook thumb for",
            .of = MediaReader::Of::Both,
            .suffixes = {".afdesign", ".afphoto", ".afpub", ".af", ".reb", ".fpa", ".amb"},
            .isKnown = hasPicture,
            .read = readDesign},
        {.step = ReaderStep::LastResort,
            .label = "QuickLook thumb for",
            .of = MediaReader::Of::Both,
            .suffixes = {".pps", ".ppt", ".ppsx", ".pptx", ".key", ".pages", ".qxp", ".ezdraw", ".ezddata",
                ".c4d", ".x3f", ".clip", ".lip", ".svg", ".rif", ".riff", ".ari"},
            .chosenSuffixes = &ReaderSettings::quickLookSuffixes,
            .creator = fileCode("XPR3"),
            .magic = {{2, "MMXPR3"}},
            .isKnown = hasPicture,
            .read = miReadQuickLookThumbnail},
    };
}
