#include "catalog/media/filekinds.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "metadata/readers/readers.h"

namespace {
// What a library throws over a damaged file ends this reader's part only.
ReaderAnswer ask(FileReader read, FileReading &reading)
{
    try {
        return read(reading);
    } catch (const std::exception &error) {
        TavLog("exception " + QString::fromLocal8Bit(error.what()) + " while reading " + reading.path);
        return ReaderAnswer::NotTaken;
    }
}

// Taken when one of them takes the file.
ReaderAnswer firstOf(std::span<const FileReader> readers, FileReading &reading)
{
    for (const FileReader read : readers) {
        const ReaderAnswer answer = ask(read, reading);
        if (answer != ReaderAnswer::NotTaken)
            return answer;
    }
    return ReaderAnswer::NotTaken;
}

// Without what an earlier version of the catalogue has, so that new thumbnails are made.
ReaderAnswer firstOf(std::span<const FileReader> readers, FileReading &reading, bool anew)
{
    const quint32 previous = reading.previousItem;
    if (anew)
        reading.previousItem = 0;
    const ReaderAnswer answer = firstOf(readers, reading);
    reading.previousItem = previous;
    return answer;
}

struct Sniffed {
    int offset;
    QByteArrayView bytes;
    quint16 type;
    FileReader reader;
};
constexpr Sniffed sniffed[] = {
    {0, "%PDF-1", MediaType::Pdf, miReadOtherPhotoFileInfos}, {0, "MM", MediaType::Tiff, miReadTIFFFileInfos},
    {0, "8BPS", MediaType::Photoshop, miReadOtherPhotoFileInfos},
    {0, "%!PS-", MediaType::Eps, miReadOtherPhotoFileInfos},
    {0, "\xFF\xD8", MediaType::Jpeg, miReadJPEGFileInfos},
    {0, "\x89PNG", MediaType::Png, miReadOtherPhotoFileInfos},
    {4, "wide", MediaType::QuickTime, miReadMovieFileInfos},
    {4, "moov", MediaType::QuickTime, miReadMovieFileInfos},
    {2, "MMXPR3", MediaType::Pdf, miReadQuickLookThumbnail}, // a page layout, whatever its type
};

QByteArray firstBytes(const QString &path)
{
    constexpr int enough = 256;
    QByteArray bytes(enough, '\0');
    int file;
    quint64 done = 0;
    if (feOpenExistingFilePath(path, &file, false) != 0)
        return {};
    feReadFromFile(file, 0, enough, bytes.data(), &done);
    feCloseFile(file);
    return bytes.first(qsizetype(done));
}

// An unchanged file is not opened for what it told last time.
bool wasSniffed(FileReading &reading)
{
    const ReaderSettings &wanted = reading.settings;
    if (wanted.regeneratePhotoThumbs || wanted.regenerateVideoThumbs || !wanted.photoMeta)
        return false;
    const TakenOver taken = catalogingQuickUpdate(
        reading, {BlockType::Thumbnail}, {ItemField::Iptc, ItemField::Exif, ItemField::TextExcerpt});
    return taken.block || taken.mediaInfo;
}

ReaderAnswer sniff(FileReading &reading)
{
    if (wasSniffed(reading))
        return ReaderAnswer::Taken;
    const QByteArray bytes = firstBytes(reading.path);
    for (const Sniffed &row : sniffed) {
        if (!bytes.mid(row.offset).startsWith(row.bytes))
            continue;
        reading.sniffedType = row.type;
        const ReaderAnswer answer = ask(row.reader, reading);
        reading.sniffedType = 0;
        if (answer != ReaderAnswer::NotTaken)
            return answer;
    }
    return ReaderAnswer::NotTaken;
}

// Each step is asked only while no earlier one has taken the file.
ReaderAnswer passMedia(FileReading &reading)
{
    const ReaderSettings &wanted = reading.settings;
    ReaderAnswer answer = ReaderAnswer::NotTaken;
    if (wanted.videoMeta)
        answer = firstOf(movieReaders(), reading, wanted.regenerateVideoThumbs);
    if (answer == ReaderAnswer::NotTaken && wanted.audioMeta)
        answer = firstOf(audioReaders(), reading);
    if (answer == ReaderAnswer::NotTaken && wanted.photoMeta) {
        answer = firstOf(photoReaders(), reading, wanted.regeneratePhotoThumbs);
        if (answer == ReaderAnswer::NotTaken && reading.wantsIcon)
            answer = ask(miReadFileFinderIcon, reading);
    }
    return answer;
}

ReaderAnswer passUnknown(FileReading &reading)
{
    const ReaderSettings &wanted = reading.settings;
    ReaderAnswer answer = wanted.fonts ? ask(miReadFontInfos, reading) : ReaderAnswer::NotTaken;
    const bool wantsMedia = wanted.videoMeta || wanted.audioMeta || wanted.photoMeta;
    if (answer == ReaderAnswer::NotTaken && wanted.sniffUnknownSuffixes && wantsMedia)
        answer = sniff(reading);
    if (answer == ReaderAnswer::NotTaken && (wanted.photoMeta || wanted.videoMeta))
        answer = ask(miReadQuickLookThumbnail, reading);
    return answer;
}
}

ReaderAnswer caHandleMetaInfo(FileReading &reading)
{
    constexpr qsizetype shortestCompanion = 4;
    if (reading.context.userDidCancel())
        return ReaderAnswer::Cancelled;
    if (reading.name.size() >= shortestCompanion && reading.name.startsWith("._")) {
        reading.record.flags |= ItemFlag::HasMetadata; // what a Mac leaves beside a file holds nothing else
        return ReaderAnswer::NotTaken;
    }
    ReaderAnswer answer = passMedia(reading);
    if (answer == ReaderAnswer::Cancelled)
        return answer;
    if (reading.settings.textPreviews) {
        const ReaderAnswer text = ask(miReadFileContents, reading);
        if (text != ReaderAnswer::NotTaken)
            answer = text;
    }
    if (answer == ReaderAnswer::NotTaken)
        answer = passUnknown(reading);
    if (answer == ReaderAnswer::Taken)
        reading.context.showFileName({});
    return answer;
}

bool readersMayTake(QByteArrayView name, const ItemRecord &record, const ReaderSettings &wanted)
{
    const bool wantsPictures = wanted.photoMeta || wanted.videoMeta;
    const bool wantsMedia = wantsPictures || wanted.audioMeta;
    if (wanted.textPreviews || name.startsWith("._"))
        return true;
    if (!wantsMedia && !wanted.fonts)
        return false;
    if (record.type || record.creator || (wantsMedia && wanted.sniffUnknownSuffixes))
        return true;
    const QString text = QString::fromUtf8(name);
    return fileKinds(text) || (wantsPictures && hasQuickLookName(text, wanted));
}

ReaderAnswer readBundle(FileReading &reading)
{
    ReaderAnswer answer = ReaderAnswer::NotTaken;
    if (reading.settings.videoMeta)
        answer = firstOf(movieBundleReaders(), reading);
    if (answer == ReaderAnswer::NotTaken && reading.settings.photoMeta) {
        answer = firstOf(photoBundleReaders(), reading);
        if (answer == ReaderAnswer::NotTaken)
            ask(miReadQuickLookThumbnail, reading); // gives a picture, but never takes a folder
    }
    if (answer == ReaderAnswer::NotTaken && reading.settings.textPreviews)
        answer = ask(miReadRTFDBundle, reading);
    return answer;
}
