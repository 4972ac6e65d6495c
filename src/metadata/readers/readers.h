#pragma once

#include "metadata/readers/readercontext.h"

#include <QStringView>
#include <span>
#include <vector>

struct cgSimpleParam;

// Every reader of media files. A reader that is not built yet takes no file.
//
// While a catalogue is made, a file passes through readers of this kind, and the first that takes it ends its
// group. Taken says that the file is of the reader's kind, whether or not anything could be read.
enum class ReaderAnswer { NotTaken, Taken, Cancelled };
using FileReader = ReaderAnswer (*)(FileReading &);

// Hands a file to all readers that the settings ask for; Cancelled ends the scan. What a folder holds is left
// out of the catalogue when a reader takes it.
ReaderAnswer caHandleMetaInfo(FileReading &);
ReaderAnswer readBundle(FileReading &);
// False when caHandleMetaInfo() would do nothing with a file of this name on disk. Quick enough for millions.
bool readersMayTake(QByteArrayView name, const ItemRecord &record, const ReaderSettings &wanted);

// In the order in which they are asked.
std::span<const FileReader> movieReaders();
std::span<const FileReader> audioReaders();
std::span<const FileReader> photoReaders();
// For folders that are one document to people.
std::span<const FileReader> movieBundleReaders();
std::span<const FileReader> photoBundleReaders();

ReaderAnswer miReadMovieFileInfos(FileReading &);
ReaderAnswer miNativeReadREDVideoFile(FileReading &);
ReaderAnswer miReadBRAWVideoFile(FileReading &);
ReaderAnswer miReadEXIFToolVideoFiles(FileReading &); // Canon CRM, NEV

ReaderAnswer miReadAIFFFileInfos(FileReading &);
ReaderAnswer miReadAACFileInfos(FileReading &);
ReaderAnswer miReadWAVFileInfos(FileReading &);
ReaderAnswer mp3ReadFileInfos(FileReading &);
ReaderAnswer flacReadMetadataForFile(FileReading &);
ReaderAnswer miReadSoundDesignerFile(FileReading &);
ReaderAnswer miReadCAFFileInfos(FileReading &);
ReaderAnswer miReadDSFileInfos(FileReading &);
ReaderAnswer miReadAMRFileInfos(FileReading &);
ReaderAnswer miReadOGGFileInfos(FileReading &);
ReaderAnswer miReadWMAFileInfos(FileReading &);

ReaderAnswer miReadJPEGFileInfos(FileReading &);
ReaderAnswer miReadTIFFFileInfos(FileReading &);
ReaderAnswer miReadInDesignStuff(FileReading &);
ReaderAnswer miReadOtherPhotoFileInfos(FileReading &); // by a table of kinds; also PDF and EPS
ReaderAnswer miReadPowerCADDFile(FileReading &);
ReaderAnswer miReadDPXFile(FileReading &);
ReaderAnswer miReadPhaseOneEIPFile(FileReading &);
ReaderAnswer miReadFITS(FileReading &);

ReaderAnswer miReadFileFinderIcon(FileReading &); // for files that no photo reader took
ReaderAnswer miReadFileContents(FileReading &); // texts, also of files that others took
ReaderAnswer miReadFontInfos(FileReading &);
ReaderAnswer miReadQuickLookThumbnail(FileReading &); // the last resort
bool hasQuickLookName(const QString &name, const ReaderSettings &wanted);

ReaderAnswer miReadEyeTVBundles(FileReading &);
ReaderAnswer miReadFinalCutProXBundles(FileReading &); // reads it, but it stays a folder: never takes one
ReaderAnswer miReadLuminarBundles(FileReading &);
ReaderAnswer miReadAuroraBundles(FileReading &);
ReaderAnswer miReadPixelmatorBundles(FileReading &);
ReaderAnswer miReadRTFDBundle(FileReading &);

// Read one file outside of cataloguing: for items on disk, and to refresh an item. 0, or a negative code.
int miReadAllPhotoInfos(
    crashGuardBlock &helper, const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
int miSimpleReadVideoFileInfos(
    crashGuardBlock &helper, const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
int miReadAllAudioInfos(const QString &path, cgSimpleResult *result); // the audio formats, by suffix

// What the tagging program has written beside the file.
void miReadVeridaneTaggerFile(const QString &path, ItemDetails &details);

// What is in an archive, without unpacking it.
struct ArchiveEntry {
    QString path; // inside the archive, separated by slashes
    bool isFolder = false;
    quint64 size = 0;
    TMTime modified = 0;
};
int tar2Enter(const QString &path, std::vector<ArchiveEntry> *entries);
int stuffitDeluxeEnter(const QString &path, std::vector<ArchiveEntry> *entries);
