#include "catalog/media/filekinds.h"
#include "core/base/results.h"
#include "core/text/stringutils.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/readers.h"

#include <algorithm>

namespace {
struct SongKind {
    enum Trait {
        Preview = 1, // gets an audio preview if people want that
        CoverAsStill = 2, // its cover is as large as the still frames of videos
    };

    SongFormat format; // None if the format has its own helper command
    const char *label;
    QStringList suffixes;
    std::vector<quint32> types;
    int traits = 0;
    quint64 smallestFile = 0;
};

// In the order in which they are tried, because a file's type code and suffix may match different kinds.
const std::vector<SongKind> &songKinds()
{
    using enum SongKind::Trait;
    static const std::vector<SongKind> kinds = {
        {SongFormat::Aiff, "AIFF:", {".aiff", ".aif"}, {fileCode("AIFF"), fileCode("AIFC")}, Preview},
        {SongFormat::Aac, "AAC:", {".m4a", ".aac"}, {fileCode("M4A ")}, Preview, 6000},
        // Audiobooks, protected songs and ringtones.
        {SongFormat::Aac, "AAC:", {".m4b", ".m4p", ".m4r"}, {fileCode("M4B "), fileCode("M4P ")}, 0, 6000},
        {SongFormat::Wav, "WAVE:", {".wav", ".wave", ".bwf"}, {fileCode("WAVE")}, Preview},
        {SongFormat::Mp3, "MP3:", {".mp3"}, {fileCode("MPG3"), fileCode("MP3 "), fileCode("MPEG")}, Preview,
            500},
        {SongFormat::Flac, "FLAC:", {".flac"}, {}, Preview},
        {SongFormat::None, nullptr, {".sd2"}, {fileCode("Sd2f")}},
        {SongFormat::Caf, "CAF:", {".caf"}, {}, Preview},
        {SongFormat::Dsf, "DSF:", {".dsf", ".dsd"}, {}},
        {SongFormat::Amr, "AMR:", {".amr"}, {}, Preview},
        {SongFormat::Ogg, "OGG:", {".ogg", ".opus"}, {}, Preview | CoverAsStill},
        {SongFormat::Wma, "WMA:", {".wma"}, {}, CoverAsStill},
    };
    return kinds;
}

// Some videos have the classic type code of a song. They get no audio preview.
void miGetAudioPreview(FileReading &reading)
{
    constexpr const char *films[] = {".mpv", ".m2v", ".mp4", ".mpg"};
    const auto isOne = [&](const char *film) { return stringEndsWith(reading.name, film, false); };
    cgSimpleResult found;
    if (std::ranges::none_of(films, isOne)
        && crashGuardAddAudioPreview(
               reading.helper, reading.path, reading.settings.audioPreviewSeconds, &found)
            == 0)
        reading.result.audioPreview = found.audioThumbnail;
}

ReaderAnswer miReadSoundDesignerFile(FileReading &reading)
{
    constexpr quint32 unused = 1024;
    reading.result.mediaInfo = tmMediaInfo::decode(
        crashGuardGetInfo(reading.helper, HelperCommand::SoundDesigner, reading.path, unused));
    return ReaderAnswer::Taken;
}

ReaderAnswer readSong(FileReading &reading, const SongKind &kind)
{
    constexpr quint32 usualCoverSize = 640;
    if (kind.format == SongFormat::None)
        return miReadSoundDesignerFile(reading);
    const quint32 coverSize =
        kind.traits & SongKind::CoverAsStill ? reading.settings.videoThumbSize : usualCoverSize;
    const cgSimpleParam param{.kind = cgSimpleParam::Song, .songFormat = kind.format, .thumbSize = coverSize};
    cgSimpleResult found;
    const int error = crashGuardSimpleGetMetaData(reading.helper, reading.path, param, &found);
    if (error != 0 && error != Result::Failed)
        return ReaderAnswer::Taken; // the song crashed or stalled the helper, so don't try it again
    reading.result.add(found);
    if (kind.traits & SongKind::Preview && reading.settings.audioPreview())
        miGetAudioPreview(reading);
    return error == 0 ? ReaderAnswer::Taken : ReaderAnswer::NotTaken;
}
}

bool isSongThatCanBeRead(const QString &name)
{
    const auto isEnd = [&](const QString &suffix) { return stringEndsWith(name, suffix, false); };
    return std::ranges::any_of(
        songKinds(), [&](const SongKind &kind) { return std::ranges::any_of(kind.suffixes, isEnd); });
}

std::vector<MediaReader> songReaders()
{
    std::vector<MediaReader> readers;
    for (const SongKind &kind : songKinds()) {
        readers.push_back({.step = ReaderStep::Song,
            .label = kind.label,
            .suffixes = kind.suffixes,
            .types = kind.types,
            .smallestFile = kind.smallestFile,
            .read = [&kind](FileReading &reading) { return readSong(reading, kind); }});
    }
    // For all other songs. With this row, an update keeps or drops metadata from other versions of the
    // program, depending on the same setting.
    readers.push_back({.step = ReaderStep::Song, .kinds = FileKind::Song, .read = [](FileReading &) {
                           return ReaderAnswer::NotTaken;
                       }});
    return readers;
}
