#include "metadata/readers/readers.h"

#include "catalog/media/filekinds.h"

// Readers that are still to be built. Whoever builds one takes its line away, and sees to it that
// readersMayTake() knows its files (a test tries every suffix that the readers name).

static constexpr auto notTaken = ReaderAnswer::NotTaken;
static constexpr int nothingRead = -1;

// Until then, an update does not cost an unchanged file what another version has read of it.
static ReaderAnswer keepWhatIsKnown(FileReading &reading, quint32 kind)
{
    if (!(fileKinds(reading.name) & kind))
        return notTaken;
    const TakenOver taken = catalogingQuickUpdate(reading, {BlockType::Thumbnail, BlockType::AudioPreview},
        {ItemField::Id3, ItemField::Isrc, ItemField::Iptc, ItemField::Exif});
    return taken.block || taken.mediaInfo ? ReaderAnswer::Taken : notTaken;
}

ReaderAnswer miReadMovieFileInfos(FileReading &reading)
{
    return keepWhatIsKnown(reading, FileKind::Movie);
}
ReaderAnswer miNativeReadREDVideoFile(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadBRAWVideoFile(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadEXIFToolVideoFiles(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadAIFFFileInfos(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadAACFileInfos(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadWAVFileInfos(FileReading &)
{
    return notTaken;
}
ReaderAnswer mp3ReadFileInfos(FileReading &reading)
{
    return keepWhatIsKnown(reading, FileKind::Song);
}
ReaderAnswer flacReadMetadataForFile(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadSoundDesignerFile(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadCAFFileInfos(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadDSFileInfos(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadAMRFileInfos(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadOGGFileInfos(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadWMAFileInfos(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadInDesignStuff(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadPowerCADDFile(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadDPXFile(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadFITS(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadFileFinderIcon(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadEyeTVBundles(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadFinalCutProXBundles(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadLuminarBundles(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadAuroraBundles(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadPixelmatorBundles(FileReading &)
{
    return notTaken;
}
ReaderAnswer miReadRTFDBundle(FileReading &)
{
    return notTaken;
}

int miSimpleReadVideoFileInfos(crashGuardBlock &, const QString &, const cgSimpleParam &, cgSimpleResult *)
{
    return nothingRead;
}
int miReadAllAudioInfos(const QString &, cgSimpleResult *)
{
    return nothingRead;
}
int tar2Enter(const QString &, std::vector<ArchiveEntry> *)
{
    return nothingRead;
}
int stuffitDeluxeEnter(const QString &, std::vector<ArchiveEntry> *)
{
    return nothingRead;
}
