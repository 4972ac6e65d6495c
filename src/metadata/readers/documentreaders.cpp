#include "catalog/media/filekinds.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/mediareader.h"

void addSidecar(FileReading &reading)
{
    const QByteArray reply = crashGuardGetInfo(reading.helper, HelperCommand::Sidecar, reading.path, 0);
    if (const auto found = cgSimpleResult::decode(reply))
        reading.result.add(*found);
}

namespace {
bool addPicture(FileReading &reading, quint32 size)
{
    cgSimpleResult found;
    if (crashGuardAddThumbnail(reading.helper, reading.path, size, false, &found) != 0)
        return false;
    reading.result.thumbnail = found.visualThumbnail;
    return true;
}

ReaderAnswer miReadQuickLookThumbnail(FileReading &reading)
{
    const bool isSidecar = reading.name.endsWith(".xmp", Qt::CaseInsensitive); // may have its file's creator
    return !isSidecar && addPicture(reading, reading.settings.photoThumbSize) ? ReaderAnswer::Taken
                                                                              : ReaderAnswer::NotTaken;
}

ReaderAnswer readDesign(FileReading &reading)
{
    addSidecar(reading);
    return miReadQuickLookThumbnail(reading);
}

ReaderAnswer miReadFontInfos(FileReading &reading)
{
    constexpr quint32 size = 256;
    addPicture(reading, size);
    return ReaderAnswer::Taken;
}
}

std::vector<MediaReader> documentReaders()
{
    const auto hasPicture = [](const ReaderResult &known) { return known.hasThumbnail(); };
    return {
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
