/*
 * Decides which files an update can skip, and combines new findings with those in the previous
 * catalog. The constructor looks up the item and fills m_known if the file is unchanged, or
 * m_beforeChange if it has changed. The two spares functions answer from m_known. willBeRead has
 * to be called before catalogingQuickUpdate, because it sets whether new findings replace old
 * ones. catalogingQuickUpdate comes last: it merges everything, and then followTexts settles the
 * captions and keywords.
 */
#include "metadata/readers/quickupdate.h"

#include "catalog/entries/changecheck.h"
#include "catalog/entries/knownfile.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/knowntexts.h"
#include "metadata/readers/readertable.h"

#include <algorithm>

namespace {
// Depends on the order of the field numbers: a new field that readers can find needs a number
// above SecondVersion.
bool isFinding(quint32 field)
{
    return field > ItemField::SecondVersion;
}

// Checks the settings for the file's readers. If none match its name, the media type tells which ones
// recognized the file's first bytes.
bool isKindSwitchedOff(
    std::vector<const MediaReader *> readers, const ReaderResult &known, const ReaderSettings &wanted)
{
    if (readers.empty() && known.mediaInfo) {
        for (const MediaReader &reader : allReaders()) {
            if (!reader.magic.empty() && reader.mediaType == known.mediaInfo->tmmiType)
                readers.push_back(&reader);
        }
    }
    // One reader that is switched on is enough to keep the kind on. none_of is true for an empty
    // list, so without the first check a file that no reader knows would count as switched off.
    return !readers.empty() && std::ranges::none_of(readers, [&](const MediaReader *one) {
        return isSwitchedOn(one->step, wanted);
    });
}

// A folder's icon comes from the disk, like labels and tags. If the folder no longer has one, the old icon
// must not be kept.
bool isFormerIcon(const FileReading &reading, const ItemRecord &before, const ReaderResult &known)
{
    return before.isFolder() && reading.record.isFolder() && !reading.wantsIcon && known.values.isEmpty()
        && !known.mediaInfo;
}

bool hasAudioPreview(const ReaderResult &result)
{
    // The preview can be new, or a block kept from the previous catalog.
    return !result.audioPreview.isEmpty()
        || std::ranges::count(result.keptBlocks, BlockType::AudioPreview, &BLOBReaderRef::Entry::type);
}

// The readers of PDFs and songs also make these previews. People can turn them on when the catalog already
// has everything else about a file.
bool lacksPreview(const ReaderResult &result, const ReaderSettings &wanted)
{
    if (!result.mediaInfo)
        return false;
    if (result.mediaInfo->tmmiType == MediaType::Pdf)
        return wanted.textPreviews && !hasExcerpt(result);
    return miIsAudioMediaInfo(*result.mediaInfo) && wanted.audioPreview() && !hasAudioPreview(result);
}

ItemValues withDetails(const ReaderResult &result)
{
    ItemValues values = result.values;
    if (const QByteArray details = result.details.encode(); !details.isEmpty())
        values.insert(ItemField::Details, details);
    return values;
}

// Cameras reuse names. Other programs may list the capture date without the size of the picture.
bool isOtherPhoto(const ReaderResult &known, const ReaderResult &found)
{
    // Compares to the minute. If either side has no capture date, the two count as the same photo.
    const TMTime before = photoFactsOf(known.values).minute, now = photoFactsOf(found.values).minute;
    return before && now && before != now;
}

// A catalog made from a list can have the caption of a photo, but not its keywords.
QByteArray withoutGaps(const QByteArray &iptc, const QByteArray &found)
{
    auto record = iptcFullData::decode(iptc);
    // If either record can't be decoded, there is nothing to combine, so the catalog's record
    // stays unless it is empty.
    const auto inFile = iptcFullData::decode(found);
    if (!record || !inFile)
        return iptc.isEmpty() ? found : iptc;
    // This has to come before the loop, which fills in the keywords and would make this test fail.
    if (record->texts[IptcText::Keywords].isEmpty())
        record->hierarchicalKeywords = inFile->hierarchicalKeywords;
    for (size_t text = 0; text < record->texts.size(); ++text) {
        if (record->texts[text].isEmpty())
            record->texts[text] = inFile->texts[text];
    }
    return record->encode();
}

void addWhatOnlyCatalogHas(const ReaderResult &known, ReaderResult &found)
{
    ItemValues base; // without it, the file's whole record would replace the catalog's
    if (known.values.contains(ItemField::Exif) && found.values.contains(ItemField::Exif))
        base.insert(ItemField::Exif, exifDataRecord{.exifVersion = 1}.encode());
    // The details go through the merge as an encoded field and are taken out again afterwards, so
    // that they aren't held twice.
    found.values = mergeItemValues(base, withDetails(found), withDetails(known));
    found.details = ItemDetails::decode(found.values.take(ItemField::Details));
}
}

ReaderResult findingsAmong(const ItemValues &values)
{
    ReaderResult found{.values = values};
    found.values.removeIf([](const auto &value) { return !isFinding(value.key()); });
    // Media information and details move from the values to their own members; allValues() puts
    // them back.
    found.mediaInfo = tmMediaInfo::decode(found.values.take(ItemField::MediaInfo));
    if (hasMediaInfo(found) && found.mediaInfo->tmmiType == 0) // the oldest catalogs had only one type
        found.mediaInfo->tmmiType = MediaType::Jpeg;
    found.details = ItemDetails::decode(found.values.take(ItemField::Details));
    found.details.remove(ItemDetail::BlocksOfItem);
    return found;
}

ReaderResult storedFindings(const ItemData &data, quint32 item)
{
    ReaderResult found = findingsAmong(itemValues(data.fields, item));
    for (const quint32 type : {BlockType::Thumbnail, BlockType::AudioPreview}) {
        // A length of 0 means that the item has no such block.
        if (const BLOBReaderRef::Entry block = findBlock(data, item, type); block.length)
            found.keptBlocks.push_back(block);
    }
    return found;
}

bool hasStoredFindings(const ItemData &data, const ItemRecord &item)
{
    // The flag is checked first because it needs no search through the fields.
    return item.flags & ItemFlag::HasBlocks
        || std::ranges::any_of(memGetFlexFields(data.fields, item.id),
            [](const flexRecord &one) { return isFinding(one.field); });
}

// m_wanted refers to the settings inside `reading`, so the reading must outlive this object.
QuickUpdate::QuickUpdate(const FileReading &reading, const std::vector<const MediaReader *> &readers)
    : m_wanted(reading.settings)
    , m_wasFromList(reading.context.previousWasFromList())
{
    const ItemData *previous = reading.context.previousVersion();
    // A changed file has no previousItem, but formerItem still leads to its old data.
    const quint32 item = reading.previousItem ? reading.previousItem : reading.formerItem;
    const ItemRecord *before = previous && item ? previous->record(item) : nullptr;
    if (!before)
        return;
    ReaderResult known = storedFindings(*previous, before->id);
    // The scan handles these two fields, which have their own settings.
    known.values.remove(ItemField::FinderTags);
    known.values.remove(ItemField::Checksum);
    // The mark has two meanings. With the value findingsAreOld, the helper failed on a changed
    // file and the data describes its former content; with another value, the file just has to be
    // read again. Both are noted before the mark is removed, so that it isn't carried into the new
    // catalog.
    const bool isOld = known.details.view(mustBeReadAgain) == findingsAreOld;
    const bool mustBeRead = known.details.has(mustBeReadAgain);
    known.details.remove(mustBeReadAgain);
    const bool mayLackTexts = m_wasFromList || known.details.has(fileHasLostTexts);
    known.details.remove(fileHasLostTexts);
    // Nobody knows yet what the file says.
    if (mayLackTexts && known.values.contains(ItemField::Iptc) && !known.values.contains(textsInFileField))
        known.values.insert(textsInFileField, iptcGetEmptyData());
    // Old findings are treated like those of a changed file, even if the file is the same as at
    // the last update.
    if (!reading.previousItem || isOld) {
        m_beforeChange = std::move(known);
        return;
    }
    if (isKindSwitchedOff(readers, known, m_wanted)) {
        keepWhatPeopleWrote(readers, known);
        return;
    }
    if (readers.empty() && isFormerIcon(reading, *before, known))
        return;
    known.isDocument = reading.record.isFolder() && !before->isFolder();
    known.documentSize = before->size();
    // The hasNoPreview mark prevents a PDF without text, for example, from being read again at
    // each update.
    m_mustBeRead = reading.mayBeCopy || mustBeRead
        || (lacksPreview(known, m_wanted) && !known.details.has(hasNoPreview));
    // A folder that was cataloged as a file, such as an .rtfd package, is a document and can be
    // skipped. One that was a folder before is read again.
    m_wasFolder = reading.record.isFolder() && !known.isDocument;
    m_isMadeAnew = m_wasFolder || reading.mayBeCopy;
    m_known = std::move(known);
    m_isUnchanged = true;
}

// Text and font readers never find keywords and the like, so people must have added them in the catalog.
void QuickUpdate::keepWhatPeopleWrote(
    const std::vector<const MediaReader *> &readers, const ReaderResult &known)
{
    // all_of is true for an empty list, so that case is excluded first.
    const bool isOfText = !readers.empty() && std::ranges::all_of(readers, [](const MediaReader *one) {
        return one->step == ReaderStep::Text || one->step == ReaderStep::Font;
    });
    // Counting as unchanged lets merge() run, but m_known holds just the texts, so the old excerpt
    // and thumbnail are dropped.
    m_isUnchanged = isOfText && known.values.contains(ItemField::Iptc);
    if (m_isUnchanged)
        m_known.values.insert(ItemField::Iptc, known.values.value(ItemField::Iptc));
}

bool QuickUpdate::spares(const MediaReader &reader) const
{
    return m_isUnchanged && !m_wasFolder && !m_mustBeRead && !makesThumbnailsAnew(reader.step, m_wanted)
        && reader.isKnown(m_known);
}

bool QuickUpdate::sparesSniffing() const
{
    // Needs no check for an unchanged file, because m_known is empty for new and changed ones.
    return !m_mustBeRead && !m_wanted.regeneratePhotoThumbs && !m_wanted.regenerateVideoThumbs
        && hasMediaInfoOrThumbnail(m_known);
}

void QuickUpdate::willBeRead(const MediaReader &reader)
{
    // The flag is never cleared, so one reader that regenerates thumbnails is enough.
    m_isMadeAnew = m_isMadeAnew || makesThumbnailsAnew(reader.step, m_wanted);
}

void QuickUpdate::catalogingQuickUpdate(ReaderResult &found, bool helperFailed)
{
    // Checked before the merge, so that the mark reflects what the file gave this time and not an
    // old preview.
    if (lacksPreview(found, m_wanted))
        found.details.setData(hasNoPreview, "1");
    // merge() overwrites `found`, but followTexts must know what the file itself says.
    const ReaderResult read = found;
    merge(found, helperFailed);
    // After a failure the file's texts are unknown, and their absence must not look as if someone
    // had deleted them.
    if (!helperFailed)
        followTexts(read, found);
}

// An unchanged file keeps the texts of a list, and gets only those that the list lacks.
void QuickUpdate::followTexts(const ReaderResult &read, ReaderResult &found) const
{
    const ItemValues &known = m_beforeChange ? m_beforeChange->values : m_known.values;
    const bool hasOwnTexts = known.contains(textsInFileField);
    const bool wasRead = read.mediaInfo || (m_beforeChange && hasOwnTexts);
    // Texts of a changed file are followed unless the capture date shows another photo. For an
    // unchanged file, they are followed only if the catalog has a separate record of the file's
    // texts.
    if (!wasRead || !(m_beforeChange ? !isOtherPhoto(*m_beforeChange, read) : hasOwnTexts))
        return;
    const QByteArray inFile = read.values.value(ItemField::Iptc);
    KnownTexts texts(known.value(ItemField::Iptc), known.value(textsInFileField));
    if (m_wasFromList && m_isUnchanged) {
        texts.shown = withoutGaps(texts.shown, inFile);
        texts.inFile = inFile;
    } else {
        found.hasLastTexts = texts.follow(inFile) && read.mediaInfo;
    }
    found.values.insert(ItemField::Iptc, texts.shown);
    found.values.insert(textsInFileField, texts.differentInFile());
    // Either text may be empty; it is removed here, because flagsOfValues would count an empty
    // field as present.
    found.values.removeIf([](const auto &value) { return value->isEmpty(); });
}

void QuickUpdate::merge(ReaderResult &found, bool helperFailed)
{
    const bool keepsOldFindings = helperFailed && m_beforeChange;
    const bool isEdited = m_beforeChange && !helperFailed && !isOtherPhoto(*m_beforeChange, found);
    if (isEdited && m_wasFromList)
        addWhatOnlyCatalogHas(*m_beforeChange, found);
    if (keepsOldFindings) {
        // m_known is empty for a changed file, so the old findings take its place. Whatever the
        // helper did return still replaces them.
        m_known = *m_beforeChange;
        m_isMadeAnew = true;
    }
    // For new and changed files, the findings are complete as they are.
    if (!m_isUnchanged && !keepsOldFindings)
        return;
    const ItemValues before = withDetails(m_known), now = withDetails(found);
    const bool isNewBetter = m_isMadeAnew && !m_known.values.contains(leftSidecarsField);
    found.values = isNewBetter ? mergeItemValues({}, now, before) : mergeItemValues({}, before, now);
    found.details = ItemDetails::decode(found.values.take(ItemField::Details));
    // New media information wins only if items are made anew and it says more than a type. If the
    // catalog has full information and the file now gives a bare type, the old one stays.
    if (!found.mediaInfo || (hasMediaInfo(m_known) && !(m_isMadeAnew && hasMediaInfo(found))))
        found.mediaInfo = m_known.mediaInfo;
    found.keptBlocks = m_known.keptBlocks;
    // The kept block already has the thumbnail, so a second one isn't stored.
    if (m_known.hasThumbnail() && !m_isMadeAnew)
        found.thumbnail.clear();
    // Must follow the merge, which replaces the details. At the next update, the constructor sees
    // the mark and treats the file as changed.
    if (keepsOldFindings)
        found.details.setData(mustBeReadAgain, findingsAreOld);
}
