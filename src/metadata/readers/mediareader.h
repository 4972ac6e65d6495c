#pragma once

#include "metadata/readers/readercontext.h"

#include <QStringList>
#include <functional>
#include <vector>

// Taken says that the file is of the reader's kind, whether or not anything could be read: no further reader
// of its step is asked.
enum class ReaderAnswer { NotTaken, Taken, Cancelled };

// When a reader is asked, and by which of the settings. Each is asked only while no step before it has taken
// the file, but for Text, which is always asked.
enum class ReaderStep {
    Movie, // videoMeta; regenerateVideoThumbs has unchanged files read again
    Song, // audioMeta
    Photo, // photoMeta; regeneratePhotoThumbs
    Text, // textPreviews; regeneratePhotoThumbs
    Font, // fonts
    LastResort, // photoMeta or videoMeta; after the first bytes were looked at
};

// All that cataloguing knows of one reader. Which files are opened at all, the order, the log of paths, the
// name in the progress window and what an update keeps follow from these rows, so `read` only reads.
struct MediaReader {
    struct Magic {
        int offset; // within the first 256 bytes
        QByteArrayView bytes;
    };
    enum class Of { Files, Folders, Both };

    ReaderStep step;
    const char *label = nullptr; // in the log of paths
    Of of = Of::Files; // what a folder holds is left out of the catalogue when a reader takes it

    // Any of these makes a file one of this reader's.
    quint32 kinds = 0; // FileKind
    QStringList suffixes; // ends of names, in any case, each with a dot in it: ".dv", "read.me"
    QStringList ReaderSettings::*chosenSuffixes = nullptr; // further ends, which people have listed
    std::vector<quint32> types; // classic ones: fileCode("TIFF")
    quint32 creator = 0;
    quint64 smallestFile = 0; // below that, none of the above counts
    std::vector<Magic> magic; // looked at when people want it and nobody has taken the file

    quint16 mediaType = 0; // MediaType that it stores: by this an update knows what was found by magic
    // Files whose change has a file read again, as what takes the place of its suffix: "M01.XML". Those with
    // XMP and the tagging program's count for every file.
    QStringList sidecars;
    // Asked of what the catalogue has of an unchanged file: true leaves the file unopened.
    bool (*isKnown)(const ReaderResult &known) = hasMediaInfo;
    bool takesFile = true; // false: `read` never does, so further readers are asked of a known file too
    std::function<ReaderAnswer(FileReading &)> read;
};

// What several readers ask of Glintwick, and add to the result. False when it gave nothing.
bool addRecords(FileReading &reading, quint32 command, const QString &path, quint32 parameter = 0);
bool addPicture(FileReading &reading, const QString &path, quint32 size);
void addSidecar(FileReading &reading); // what the XMP beside the file says; the file stays unopened
quint32 excerptLength(const ReaderSettings &wanted);

// The families, each in its own file. Within a step, readers are asked in the order of their rows.
std::vector<MediaReader> movieReaders();
std::vector<MediaReader> songReaders();
std::vector<MediaReader> photoReaders();
std::vector<MediaReader> textReaders();
std::vector<MediaReader> documentReaders();
std::vector<MediaReader> packageReaders();
