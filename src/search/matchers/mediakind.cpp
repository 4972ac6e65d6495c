/*
 * Decides whether an item belongs to a kind of media, by the suffix of its name on disk or by the
 * media information read from it. Conditions on metadata use this to choose the items for which a
 * missing record counts as empty. isFile() first sorts out plain folders, so that a folder isn't
 * taken for a movie just because of its name.
 */
#include "search/matchers/mediakind.h"

#include "catalog/media/filekinds.h"

static bool isMediaType(const tmMediaInfo &info)
{
    return miIsVideoMediaInfo(info) || miIsAudioMediaInfo(info) || miIsPhotoMediaInfo(info);
}

constexpr MediaKind MediaKind::songs = {FileKind::Song, miIsAudioMediaInfo};
constexpr MediaKind MediaKind::photos = {FileKind::AnyPhoto, miIsPhotoMediaInfo};
constexpr MediaKind MediaKind::rawPhotos = {
    FileKind::CameraRaw | FileKind::MetadataToolRaw, miIsRAWMediaInfo};
constexpr MediaKind MediaKind::movies = {FileKind::Movie, miIsVideoMediaInfo};
constexpr MediaKind MediaKind::all = {FileKind::Song | FileKind::AnyPhoto | FileKind::Movie, isMediaType};

bool MediaKind::includes(const FindItem &item) const
{
    // One common bit is enough. A photo without a suffix can still be found by its media
    // information.
    return fileKinds(item.nameOnDisk()) & suffixes || isType(item.mediaInfo());
}

static bool isFile(const FindItem &item, const MediaKind &kind)
{
    // A folder called "Trip.mov" is plain if it has no media information. If it has some, it is
    // checked like a file.
    const bool isPlainFolder = item.record().isFolder() && item.field(ItemField::MediaInfo).isEmpty();
    return !isPlainFolder && kind.includes(item);
}

bool canHaveRecord(const FindItem &item, quint32 record)
{
    static constexpr MediaKind photosAndMovies = {FileKind::AnyPhoto | FileKind::Movie,
        [](const tmMediaInfo &info) { return miIsPhotoMediaInfo(info) || miIsVideoMediaInfo(info); }};
    return !item.field(record).isEmpty() || isFile(item, photosAndMovies);
}

bool canHaveSongTags(const FindItem &item)
{
    static constexpr MediaKind songsAndMovies = {FileKind::Song | FileKind::Movie,
        [](const tmMediaInfo &info) { return miIsAudioMediaInfo(info) || miIsVideoMediaInfo(info); }};
    return !item.field(ItemField::Id3).isEmpty() || isFile(item, songsAndMovies);
}

bool isMovie(const FindItem &item)
{
    return isFile(item, MediaKind::movies);
}
