/*
 * Makes a new catalog from the description of an audio CD, with one item per track. The names are
 * checked first, then the tracks are committed to a CatalogBuild, and its data and blocks go back
 * into the catalog. The catalog's own facts come last, because the number of files is taken from
 * the finished data. The first error ends the work.
 */
#include "cataloging/discs/disccatalog.h"

#include "catalog/records/audiodisc.h"
#include "catalog/records/id3record.h"
#include "catalog/storage/catalogfolders.h"
#include "cataloging/discs/discs.texts.h"
#include "cataloging/request/importertools.h"
#include "core/base/format.h"
#include "metadata/readers/readerresult.h"

namespace {
QString catalogName(const caAudioCD &disc)
{
    // The performer is put in front unless the disc's name already contains it in upper or lower
    // case: "Album" by "Band" becomes "Band - Album", but "BAND Live" stays as it is.
    QString name = disc.diskName;
    if (!disc.diskPerformer.isEmpty() && !name.contains(disc.diskPerformer, Qt::CaseInsensitive))
        name = formatText("%@ - %@", {disc.diskPerformer, name});
    return disc.mediaIndex ? Text::DiscAndIndex(name, disc.mediaIndex) : name;
}

void describeDisc(const caAudioCD &disc, const catSettingsBlock &request, NewCatalog &catalog)
{
    constexpr quint32 shopArticle = 33;
    const std::pair<quint32, QString> texts[] = {
        {CatalogField::Name, catalogName(disc)},
        {CatalogField::VolumeName, catalogName(disc)},
        {CatalogField::Comment, request.comment.isEmpty() ? disc.disambiguation : request.comment},
        {CatalogField::Location, request.location},
        {CatalogField::Year, disc.diskYear ? QString::number(disc.diskYear) : QString()},
        {CatalogField::MediaCatalogNumber, disc.diskMCN},
        {shopArticle, disc.asin},
        {CatalogField::MusicDiscId, disc.musicBrainzID},
        {CatalogField::ReleaseId, disc.releaseID},
        {CatalogField::Barcode, disc.barcode},
    };
    for (const auto &[field, text] : texts)
        importerToolsAddCFString(text, field, catalog.fields);
    importerToolsAddNSImageAsIcon(catalog.fields, disc.coverArt);

    AudioDisc record{disc.seconds(), disc.cddbID(), AudioDisc::NumbersItsTracks};
    if (disc.hasMusicBrainzTitles)
        record.flags |= AudioDisc::TitlesFromService;
    if (disc.hasCDText)
        record.flags |= AudioDisc::HasCDText;
    catalog.fields.insert(CatalogField::AudioDisc, record.encode());
}

ReaderResult valuesOfTrack(const caAudioCD &disc, quint32 number)
{
    // Track numbers begin at 1, but the list begins at 0.
    const DiscTrack &track = disc.tracks[number - 1];
    ReaderResult found;
    found.add(ItemField::Name, track.isData ? "DATA" : track.name.toUtf8());
    // A data track gets no media information or tags, only the fixed name.
    if (track.isData)
        return found;
    found.add(ItemField::Isrc, track.isrc.toUtf8());
    found.mediaInfo = tmMediaInfo{MediaType::AudioCdTrack, quint16(track.seconds), number, 0, 0};
    mp3CompressedTags tags;
    tags.duration = quint16(track.seconds);
    tags.track = quint16(number);
    tags.trackCount = quint16(disc.tracks.size());
    tags.title = track.name;
    // On a disc with several performers, each track keeps its own. The disc's performer only fills
    // gaps.
    tags.artist = track.performer.isEmpty() ? disc.diskPerformer : track.performer;
    tags.album = disc.diskName;
    found.add(ItemField::Id3, tags.encode());
    return found;
}

int addTracks(const caAudioCD &disc, const TrackPreview &preview, CatalogBuild &build)
{
    for (quint32 number = 1; number <= quint32(disc.tracks.size()); ++number) {
        const DiscTrack &track = disc.tracks[number - 1];
        // Audio tracks without a name are left out, but the numbers still count them. If only
        // tracks 1 and 3 have names, the items have the IDs 1 and 3, as on the disc.
        if (!track.isData && track.name.isEmpty())
            continue;
        ItemRecord record;
        record.id = number;
        record.flags = ItemFlag::HasMetadata;
        // The size of a track is its length in seconds, not bytes. The size of the whole catalog
        // is in seconds too, but leaves out data tracks.
        record.setSize(track.seconds);
        if (!track.isData) {
            record.type = fileCode("auCD");
            record.creator = fileCode("KVCD");
        }
        ReaderResult found = valuesOfTrack(disc, number);
        // `preview` can be an empty function, which must not be called.
        if (!track.isData && preview)
            found.audioPreview = preview(number);
        if (const int error = commitItem(record, found, build))
            return error;
    }
    return 0;
}
}

int aCDStoreNewCatalog(
    const caAudioCD &disc, const catSettingsBlock &request, const TrackPreview &preview, NewCatalog &catalog)
{
    constexpr quint32 audioCDFormat = 11;
    if (disc.diskName.isEmpty())
        return DiscResult::NoDiskName;
    // One named track is enough to go on. A disc without any tracks also ends here, since the test
    // is true for an empty list. Up to this point, `catalog` is unchanged.
    if (std::ranges::all_of(disc.tracks, &QString::isEmpty, &DiscTrack::name))
        return DiscResult::NoTrackNames;
    if (const int error = importerToolsPrepareMemBlock(catalog, true))
        return error;
    CatalogBuild build;
    // The data moves into the build and returns only after all tracks are added. If that fails,
    // `catalog` is left with empty data and shouldn't be used.
    build.data = std::exchange(catalog.data, ItemData());
    memNewFlexDynArray(build.catalogSets, 0);
    // The store for blocks is opened only if there can be previews to put into it.
    if (preview)
        build.blocks = BLOBWriterRef::dbBlockStoreOpen(lsGetCatFolderPath(request.targetFolderID), true);
    if (const int error = addTracks(disc, preview, build))
        return error;
    catalog.data = build.data;
    catalog.blocks = std::move(build.blocks);

    dbmemCatBlock &block = catalog.block;
    block.mCatFolderID = request.targetFolderID;
    block.mTheLabel = request.label;
    // Counts the items that were committed, so tracks that were left out don't appear in it.
    block.mNumberOfFiles = catalog.data.count();
    block.mSizeOfVolume = disc.seconds();
    block.mVolumeType = VolumeType::AudioCD;
    block.mFSType = audioCDFormat;
    block.mCatalogModified = block.mCatalogCreated;
    describeDisc(disc, request, catalog);
    return 0;
}
