#pragma once

#include "metadata/readers/readercontext.h"

#include <QStringList>
#include <functional>
#include <vector>

// Taken means that the file is of the reader's kind, even if nothing could be read. Other readers of the same
// step are then skipped.
enum class ReaderAnswer { NotTaken, Taken, Cancelled };

// The steps in which a file is offered to readers, with the settings that switch them on. Once a reader has
// taken the file, later steps are skipped, except Text, which always runs.
enum class ReaderStep {
    Movie, // videoMeta; regenerateVideoThumbs also rereads unchanged files
    Song, // audioMeta
    Photo, // photoMeta; regeneratePhotoThumbs
    Text, // textPreviews; regeneratePhotoThumbs
    Font, // fonts
    LastResort, // photoMeta or videoMeta; runs after the first bytes were checked
};

// Describes one reader to the cataloging engine. These rows decide which files are opened, in which order
// readers run, what the log and the progress window say, and what an update keeps. So `read` has nothing to
// do but read.
struct MediaReader {
    struct Magic {
        int offset; // within the first 256 bytes
        QByteArrayView bytes;
    };
    enum class Of { Files, Folders, Both };

    ReaderStep step;
    const char *label = nullptr; // name in the log of paths
    Of of = Of::Files; // if a reader takes a folder, the folder's contents aren't cataloged

    // A reader gets a file if any of these match.
    quint32 kinds = 0; // FileKind
    QStringList suffixes; // ends of names, in any case, each with a dot: ".dv", "read.me"
    QStringList ReaderSettings::*chosenSuffixes = nullptr; // further suffixes that people have listed
    std::vector<quint32> types; // classic Mac type codes: fileCode("TIFF")
    quint32 creator = 0;
    quint64 smallestFile = 0; // smaller files never match
    std::vector<Magic> magic; // checked only if the settings ask for it and no reader has taken the file

    quint16 mediaType = 0; // the MediaType it stores, which tells an update which files were found by `magic`
    // Suffixes of sidecars, each replacing the file's own: "M01.XML". If such a sidecar changes, the file is
    // read again. XMP sidecars and those of the tagging program count for every file, so don't list them
    // here.
    QStringList sidecars;
    // Called with what the catalog has of an unchanged file. If it returns true, the file isn't opened.
    bool (*isKnown)(const ReaderResult &known) = hasMediaInfo;
    bool takesFile = true; // false if `read` never returns Taken, so that later readers still get known files
    std::function<ReaderAnswer(FileReading &)> read;
};

// Helpers for several readers. They ask Glintwick for something and add it to the result. Return false if
// there was nothing.
bool addRecords(FileReading &reading, quint32 command, const QString &path, quint32 parameter = 0);
bool addPicture(FileReading &reading, const QString &path, quint32 size);
void addSidecar(FileReading &reading); // reads only the XMP sidecar, not the file
quint32 excerptLength(const ReaderSettings &wanted);

// The readers by family, each in its own file. Within a step, readers run in the order of these rows.
std::vector<MediaReader> movieReaders();
std::vector<MediaReader> songReaders();
std::vector<MediaReader> photoReaders();
std::vector<MediaReader> textReaders();
std::vector<MediaReader> documentReaders();
std::vector<MediaReader> packageReaders();
