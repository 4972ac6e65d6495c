/*
 * Lists reader functions by family in constant arrays and hands them out as spans, which keep the
 * order of the entries. Nothing is copied, and callers can't change the entries.
 */
#include "metadata/readers/readers.h"

std::span<const FileReader> movieReaders()
{
    // Must be static here and in the functions below: a span doesn't own its elements, so it would
    // point to a dead array once the function has returned.
    static constexpr FileReader readers[] = {
        miReadMovieFileInfos, miNativeReadREDVideoFile, miReadBRAWVideoFile, miReadEXIFToolVideoFiles};
    return readers;
}

std::span<const FileReader> audioReaders()
{
    static constexpr FileReader readers[] = {miReadAIFFFileInfos, miReadAACFileInfos, miReadWAVFileInfos,
        mp3ReadFileInfos, flacReadMetadataForFile, miReadSoundDesignerFile, miReadCAFFileInfos,
        miReadDSFileInfos, miReadAMRFileInfos, miReadOGGFileInfos, miReadWMAFileInfos};
    return readers;
}

std::span<const FileReader> photoReaders()
{
    static constexpr FileReader readers[] = {miReadJPEGFileInfos, miReadTIFFFileInfos, miReadInDesignStuff,
        miReadOtherPhotoFileInfos, miReadPowerCADDFile, miReadDPXFile, miReadPhaseOneEIPFile, miReadFITS};
    return readers;
}

std::span<const FileReader> movieBundleReaders()
{
    static constexpr FileReader readers[] = {miReadEyeTVBundles, miReadFinalCutProXBundles};
    return readers;
}

std::span<const FileReader> photoBundleReaders()
{
    static constexpr FileReader readers[] = {
        miReadLuminarBundles, miReadAuroraBundles, miReadPixelmatorBundles};
    return readers;
}
