#include "metadata/client/helperclient.h"
#include "metadata/client/movieformats.h"
#include "metadata/readers/mediareader.h"

static ReaderAnswer miReadMovieFileInfos(FileReading &reading)
{
    const ReaderSettings &wanted = reading.settings;
    cgSimpleResult found;
    if (crashGuardGetMetadata(reading.helper, reading.path, wanted.videoThumbSize, HelperReader::Movie,
            qint32(wanted.videoContactSheet), &found)) {
        addSidecar(reading); // the video crashed or stalled the helper, so don't try it again
        return ReaderAnswer::Taken;
    }
    reading.result.add(found);
    return found.mediaInfo == tmMediaInfo() ? ReaderAnswer::NotTaken : ReaderAnswer::Taken;
}

// For this process, the formats differ only in their names in the log. Glintwick handles the rest.
std::vector<MediaReader> movieReaders()
{
    std::vector<MediaReader> readers;
    for (const MovieFormat &format : allMovieFormats()) {
        if (readers.empty() || qstrcmp(readers.back().label, format.logLabel) != 0)
            readers.push_back(
                {.step = ReaderStep::Movie, .label = format.logLabel, .read = miReadMovieFileInfos});
        readers.back().suffixes.append(format.suffix);
    }
    MediaReader &usual = readers.front();
    usual.types = {fileCode("MooV"), fileCode("mpg4")};
    usual.magic = {{4, "wide"}, {4, "moov"}};
    usual.mediaType = MediaType::QuickTime;
    usual.sidecars = {"M01.XML"};
    return readers;
}
