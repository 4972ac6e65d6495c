/*
 * Makes the texts that describe an item, such as its name, size, dates, kind or tags. itemString()
 * looks for the selector in a table, checks whether that row is meant for audio CDs or for other
 * catalogs, and calls the row's function. The functions read the item's record and fields or, for
 * a few texts, those of its catalog. A null string stands for a text that the item doesn't have.
 */
#include "catalog/entries/itemreads.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/entries/entries.texts.h"
#include "catalog/entries/itempaths.h"
#include "catalog/library/catalogdata.h"
#include "catalog/media/kindtext.h"
#include "catalog/media/mediatexts.h"
#include "catalog/records/archivekind.h"
#include "catalog/records/audiodisc.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"
#include "core/files/checksum.h"
#include "core/preferences/preferences.h"
#include "core/text/strings.h"
#include "core/text/textformats.h"

namespace {
using Item = const ItemReader &;

// The flag decides, not the field: without it, the text is null even if the field has content.
QString flagged(Item item, quint32 flag, quint32 field)
{
    return item.hasFlag(flag) ? item.text(field) : QString();
}

QString version(Item item)
{
    const QString first = flagged(item, ItemFlag::HasVersion, ItemField::Version);
    // The second text is used only if the first is null, not if it's merely empty.
    return first.isNull() ? flagged(item, ItemFlag::HasVersion, ItemField::SecondVersion) : first;
}

QString date(TMTime time, bool withTime, bool longForm)
{
    // A time of 0 means that there's no date. It's shown as a dash, so unlike other missing
    // values, it isn't null.
    return time ? PMRStringMakeDateTimeString(convTamblorTime2MacTime(time), withTime, longForm) : "-";
}

QString fourLetters(Item item, quint32 code)
{
    // Folders have no such codes, so whatever is in their record isn't shown.
    return item.record().isFolder() ? QString() : PMRStringMakeOSTypeString(code);
}

QString kind(Item item)
{
    const ItemRecord &record = item.record();
    // The kind depends on the name on disk, because a rename in the catalog alone doesn't change
    // the file.
    return VXWorkspaceCopyKindString(record.flags, record.creator, record.type, item.nameOnDisk());
}

QString trackDuration(Item item)
{
    // If the field is empty or can't be decoded, there's no info and the result is null.
    const auto info = tmMediaInfo::decode(item.field(ItemField::MediaInfo));
    return info ? PMRStringMakeDurationString(info->tmmiSortValue1) : QString();
}

QString trackNumber(Item item)
{
    const AudioDisc disc = AudioDisc::decode(item.snapshot().fields().value(CatalogField::AudioDisc));
    // On an audio CD, an item's ID is also its track number. The disc's own record tells whether
    // its tracks have numbers.
    return disc.numbersItsTracks() ? QString::number(item.id()) : QString();
}

QString numberedName(Item item)
{
    // For example, "3. Intro" for the item with ID 3 on an audio CD, but just "Intro" in other
    // catalogs.
    return item.snapshot().isAudioCD() ? QString::number(item.id()) + ". " + item.name() : item.name();
}

QString ofCatalog(Item item, CatalogString::Code selector)
{
    // These texts belong to the whole disc, so they're the same for each of its tracks.
    return dbGetCatalogString(item.snapshot().block().mCatID, selector);
}

QString mediaInfo(Item item)
{
    const auto info = tmMediaInfo::decode(item.field(ItemField::MediaInfo));
    return info ? miGetMediaInfoStringRef(*info, item.details()) : QString();
}

QString containerKind(Item item)
{
    using enum ArchiveKind;
    // Holds IDs of texts instead of strings, so a text is made only for the kind that matches. A
    // kind that isn't listed, including that of an ordinary file, gives a null string.
    static constexpr std::pair<ArchiveKind, TextID> texts[] = {{StuffIt, Text::StuffItArchive},
        {CompactPro, Text::CompactProArchive}, {Tome, Text::TomeArchive}, {Zip, Text::ZIPArchive},
        {Tar, Text::TARArchive}, {Rar, Text::RARArchive}, {StuffItX, Text::StuffItXArchive}};
    for (const auto &[kind, text] : texts) {
        if (archiveKindOf(item.record()) == kind)
            return text();
    }
    return {};
}

QString checksum(Item item)
{
    const QByteArrayView digest = item.field(ItemField::Checksum);
    // The catalog must have been set to store checksums, or else the field isn't used, whatever it
    // contains.
    const bool isStored = item.snapshot().block().mFeatureFlags1 & storesChecksums;
    return isStored && item.record().isOneFile() && !digest.isEmpty() ? csMakeStringFromChecksum(digest)
                                                                      : QString();
}

QString exifText(Item item, ExifText::Code index)
{
    QString text;
    // exifGetText() returns 0 if it has filled in the text. Any other result is an error, and
    // `text` is ignored then.
    return exifGetText(item.field(ItemField::Exif), index, &text) == 0 ? text : QString();
}

QString iptcText(Item item, IptcText::Code index)
{
    QString text;
    // Works like exifText(): 0 means success.
    return iptcGetText(item.field(ItemField::Iptc), index, &text) == 0 ? text : QString();
}

QString excerpt(Item item)
{
    // The limit applies to the stored UTF-8, which is cut before it's converted, so a long excerpt
    // isn't converted as a whole.
    constexpr qsizetype longest = 32'000;
    if (!item.hasFlag(ItemFlag::HasTextExcerpt))
        return {};
    return PMRStringFromUTF8(cutUtf8(item.field(ItemField::TextExcerpt).toByteArray(), longest));
}

enum Where { Everywhere, OnDiscs, NotOnDiscs }; // whether a row is for audio CDs

// To add a text, add a row with its selector. The first row with a selector wins, so each should
// be here only once. A function can rely on the item being there, and on the kind of catalog if
// its row isn't for Everywhere, because itemString() checks both before it calls one.
const struct {
    ItemString::Code selector;
    Where where;
    QString (*text)(Item);
} rows[] = {
    {ItemString::Name, Everywhere, [](Item i) { return i.name(); }},
    {ItemString::SizeWithBytes, NotOnDiscs,
        [](Item i) { return PMRStringMakeSizeWithByteCountString(i.record().size()); }},
    {ItemString::Comment, Everywhere,
        [](Item i) { return flagged(i, ItemFlag::HasComment, ItemField::Comment); }},
    {ItemString::Version, NotOnDiscs, version},
    {ItemString::Created, NotOnDiscs, [](Item i) { return date(i.record().created, true, true); }},
    {ItemString::Modified, NotOnDiscs, [](Item i) { return date(i.record().modified, true, true); }},
    {ItemString::LabelName, Everywhere, [](Item i) { return prefGetLabelName(labelOf(i.record())); }},
    {ItemString::Kind, Everywhere, kind},
    {ItemString::CatalogPath, NotOnDiscs, [](Item i) { return pathInCatalog(i, ':', true, true); }},
    {ItemString::TrackDuration, OnDiscs, trackDuration},
    {ItemString::TrackNumber, OnDiscs, trackNumber},
    {ItemString::DiscGenre, OnDiscs, [](Item i) { return ofCatalog(i, CatalogString::Genre); }},
    {ItemString::DiscYear, OnDiscs, [](Item i) { return ofCatalog(i, CatalogString::Year); }},
    {ItemString::SecondVersion, NotOnDiscs,
        [](Item i) { return flagged(i, ItemFlag::HasVersion, ItemField::SecondVersion); }},
    {ItemString::Size, NotOnDiscs, [](Item i) { return PMRStringMakeSizeString(i.record().size()); }},
    {ItemString::NameOnDisk, Everywhere, [](Item i) { return i.nameOnDisk(); }},
    {ItemString::NumberedName, Everywhere, numberedName},
    {ItemString::Creator, Everywhere, [](Item i) { return fourLetters(i, i.record().creator); }},
    {ItemString::Type, Everywhere, [](Item i) { return fourLetters(i, i.record().type); }},
    {ItemString::MediaInfo, Everywhere, mediaInfo},
    {ItemString::ContainerKind, Everywhere, containerKind},
    {ItemString::Checksum, Everywhere, checksum},
    {ItemString::CreatedDayLong, NotOnDiscs, [](Item i) { return date(i.record().created, false, true); }},
    {ItemString::CreatedDayShort, NotOnDiscs, [](Item i) { return date(i.record().created, false, false); }},
    {ItemString::GpsPosition, Everywhere, [](Item i) { return exifText(i, ExifText::PositionDecimal); }},
    {ItemString::Caption, Everywhere, [](Item i) { return iptcText(i, IptcText::Caption); }},
    {ItemString::Keywords, Everywhere, [](Item i) { return iptcText(i, IptcText::Keywords); }},
    {ItemString::TextExcerpt, Everywhere, excerpt},
    {ItemString::Lyrics, Everywhere,
        [](Item i) { return mp3GetStringRef(i.field(ItemField::Id3), Id3Text::Lyrics); }},
    {ItemString::FinderTags, Everywhere, [](Item i) { return i.text(ItemField::FinderTags); }},
    {ItemString::Isrc, Everywhere, [](Item i) { return i.text(ItemField::Isrc); }},
    {ItemString::FinderTagsInOneLine, Everywhere,
        [](Item i) { return i.text(ItemField::FinderTags).replace('\r', ' ').replace('\n', ' '); }},
    {ItemString::MoreText, Everywhere, [](Item i) { return i.text(ItemField::MoreText); }},
};
}

QString itemString(const ItemReader &item, ItemString::Code selector)
{
    // This is the value of the rows to leave out: on an audio CD, those marked NotOnDiscs, and
    // elsewhere those marked OnDiscs. Rows for Everywhere are equal to neither. So Size is null
    // for a track, and TrackNumber is null for a file on a hard disk.
    const Where excluded = item.snapshot().isAudioCD() ? NotOnDiscs : OnDiscs;
    for (const auto &row : rows) {
        if (row.selector == selector)
            return item && row.where != excluded ? row.text(item) : QString();
    }
    // A selector without a row isn't an error. It gives the same null string as a missing text.
    return {};
}

QString dbGetCatItemString(quint32 catalog, quint32 item, ItemString::Code selector)
{
    // Creates a reader for each call. To get several texts of one item, create an ItemReader once
    // and call itemString() with it, which also makes sure that all of them come from the same
    // snapshot.
    return itemString(ItemReader(catalog, item), selector);
}
