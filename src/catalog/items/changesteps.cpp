/*
 * Takes one item's change through checking, writing to the file and storing in the catalog. The
 * constructor trims the change, prepare() decides whether it may go on, writeFile() leaves its
 * outcome in m_written, and store() uses that to bring the catalog in line and announce what is
 * new. A label's name is a special case: it is written to the file if possible, but failing to do
 * so doesn't keep the label itself from being stored.
 */
#include "catalog/items/changesteps.h"

#include "catalog/entries/itemedits.h"
#include "catalog/entries/knownfile.h"
#include "catalog/entries/metadataedits.h"
#include "catalog/hooks/albums.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/clouditems.h"
#include "catalog/items/realitem.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/metadatafields.h"
#include "catalog/storage/announce.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/desktop/fileinfo.h"
#include "core/files/fileengine.h"
#include "core/preferences/preferences.h"
#include "platform/files.h"

#include <cmath>

namespace {
// Exif texts, lens, capture date, position and turning are left out, because itemTakesIt() has
// separate conditions for them.
bool concernsXmp(const MetadataChange &change)
{
    return !change.texts.isEmpty() || !change.keywords.isEmpty() || !change.people.isEmpty()
        || !change.albums.isEmpty() || !change.annotations.isEmpty() || change.rating || change.label
        || change.dateCreated;
}

bool isUsable(const MetadataChange &change)
{
    constexpr qsizetype lengthOfImageId = 32;
    const ExifPosition place = change.position.value_or(ExifPosition());
    const QString imageId = change.exifTexts.value(ExifText::ImageId);
    // The limits themselves are valid: a latitude of 90 passes, 90.5 doesn't. An image ID may be
    // empty, but one of 31 characters is refused.
    return std::abs(place.latitude) <= 90 && std::abs(place.longitude) <= 180
        && (imageId.isEmpty() || imageId.size() == lengthOfImageId)
        && std::ranges::all_of(change.exifTexts.keys(),
            [](ExifText::Code slot) { return slot >= 0 && slot < ExifText::StoredTexts; });
}

// The tools would replace it all the same.
bool isProtected(const QString &path)
{
    return !path.isNull() && platform::isLocked(fileSystemPath(path));
}

// Some codes are kept as a detail of the item; the rest are looked up as IPTC texts.
QString currentText(const VextalItem &item, int code)
{
    const MetadataField *field = metadataField(code);
    return field && field->detail ? item.detailString(*field->detail)
                                  : item.iptcStringForType(IptcText::Code(code));
}
}

ChangeSteps::ChangeSteps(VextalItem &item, const ItemChange &change, ChangeWhere where)
    : m_item(item)
    , m_change(change)
    , m_where(where)
{
    // Has to run before addLabelName(), which checks whether anything but the label is left. A
    // label together with an unchanged caption then counts as a label alone.
    leaveOutWhatStays();
    if (m_change.rating && !item.canXMP()) // people rate what they see, with other files among it
        m_change.rating.reset();
    if (m_change.labelIndex && where != ChangeWhere::CatalogOnly && Prefs::readColorLabels.get())
        addLabelName();
}

void ChangeSteps::leaveOutWhatStays()
{
    // The comparison is with the item's values, which needn't be what the file holds, so a change
    // of the file alone keeps all texts.
    if (m_where != ChangeWhere::FileOnly) {
        m_change.texts.removeIf(
            [this](const auto &text) { return text.value() == currentText(m_item, text.key()); });
    }
}

void ChangeSteps::addLabelName()
{
    // Has to be set before the label's name is added, since that name is itself metadata and the
    // change would no longer look empty.
    m_onlyLabelName = m_change.MetadataChange::isEmpty() && m_change.tags.isEmpty();
    // Index 0 means no label and is written as "None".
    if (m_item.canXMP())
        m_change.label = *m_change.labelIndex ? prefGetLabelName(*m_change.labelIndex) : "None";
}

bool ChangeSteps::needsFile() const
{
    // A label's name alone doesn't require the file, although writeFile() does write it when
    // prepare() finds nothing against it.
    return m_where != ChangeWhere::CatalogOnly && !m_onlyLabelName
        && !(m_change.MetadataChange::isEmpty() && m_change.tags.isEmpty());
}

Result ChangeSteps::prepare(const QString &path)
{
    m_path = path;
    const Result refused = refusal();
    if (!m_onlyLabelName)
        return refused;
    // Without the name, no metadata is left, so writeFile() does nothing. The label's index stays,
    // and store() still puts it in the catalog.
    if (refused)
        m_change.label.reset();
    return Result::Ok;
}

// The first reason found is the one returned. Conditions for the file come after the return for
// CatalogOnly, so such a change works without a path.
Result ChangeSteps::refusal() const
{
    const RealItem real(m_item);
    if (m_change.MetadataChange::isEmpty() && m_change.tags.isEmpty())
        return Result::Ok; // labels and comments have rules of their own
    const bool isLocked = real.isItem() && dbGetCatalogLocked(real.catID);
    if (isLocked || !(real.isItem() || m_item.isFinderVextalItem()))
        return Result::Failed;
    if (!isUsable(m_change))
        return Result::BadParameter;
    if (Prefs::forbidChanges.get())
        return Result::AccessDenied;
    if (m_where == ChangeWhere::CatalogOnly)
        return Result::Ok;
    if (m_item.fileIsInsideArchive() || isInCloud(m_item) || !itemTakesIt())
        return Result::Failed;
    if (m_path.isNull())
        return Result::FileNotFound;
    // Comes last, so that the volume matters only when nothing else stands in the way. Items
    // outside a catalog have no volume to check.
    const bool isCertain = !real.isItem() || ask<Volumes>()->volumeIsCertain(real.catID, !m_onlyLabelName);
    return isCertain ? Result::Ok : Result::Cancelled;
}

// One kind of value that the item can't take refuses the whole change, so it is never written in
// part.
bool ChangeSteps::itemTakesIt() const
{
    const bool hasExifValues = !m_change.exifTexts.isEmpty() || m_change.lens || m_change.captureDate;
    return (!concernsXmp(m_change) || m_item.canXMP())
        && (!hasExifValues || ask<MetadataTool>()->canWrite(m_item.fileName()))
        && (!changesPosition() || m_item.canSetGeotag()) && (m_change.turn == Turn::None || m_item.canTurn());
}

void ChangeSteps::writeFile()
{
    if (m_where == ChangeWhere::CatalogOnly
        || (m_change.MetadataChange::isEmpty() && m_change.tags.isEmpty()))
        return;
    // With an answer taken over, the file has been changed already and must not be changed twice.
    // Reading a turned picture again is still needed below, because that is done for each catalog
    // item.
    if (!m_isTakenOver)
        changeFile();
    const pmrToken real = m_item.realToken();
    // Only prepares the update; storeInCatalog() runs the returned function later.
    if (!m_written.error && m_change.turn != Turn::None && real.theClass == ItemClass::Item)
        m_storeAgain = ask<MetadataTool>()->readAgain(real.catID, real.catItemID, m_path);
}

void ChangeSteps::changeFile()
{
    const RealItem real(m_item);
    const bool isThere = feFileExists(m_path);
    // Has to be found out before writing, after which the file would differ from what the catalog
    // knows in any case. It is kept in a local variable because the result of write() replaces all
    // of m_written.
    const bool hasOtherChanges =
        isThere && real.isItem() && !isFileAsKnown(real.catID, real.catItemID, m_path);
    // A locked XMP sidecar blocks the change just like a locked file. Tags are written only if
    // nothing has failed before them.
    if (!isThere)
        m_written.error = Result::FileNotFound;
    else if (isProtected(m_path) || isProtected(feCopySidecarPath(m_path, "xmp", true)))
        m_written.error = Result::AccessDenied;
    else if (!m_change.MetadataChange::isEmpty())
        m_written = ask<MetadataTool>()->write(m_path, m_change);
    if (!m_written.error && !m_change.tags.isEmpty())
        writeTags();
    m_written.hasOtherChanges = hasOtherChanges;
}

// What only fills gaps asks the file again, for it has none any more.
void ChangeSteps::takeOver(const MetadataWritten &written)
{
    m_isTakenOver = !m_change.fillsGaps;
    if (m_isTakenOver)
        m_written = written;
}

void ChangeSteps::writeTags()
{
    // The change is applied to the tags that the file has now, not to those in the catalog. The
    // result is kept in m_tags, so that storeInCatalog() stores the same list.
    QStringList tags = changedList(feCopyItemTags(m_path, false).split('\r'), m_change.tags);
    m_written.error = KVFileManager::writeFinderTags(tags, m_path);
    m_tags = tags.join('\r');
}

std::optional<ExifPosition> ChangeSteps::formerPosition() const
{
    return m_written.formerPosition ? m_written.formerPosition : m_item.geotag();
}

void ChangeSteps::takeWhatFileKept()
{
    // When only gaps are filled, a value that the file had before goes in place of the new one, so
    // the catalog doesn't get a value that the file lacks.
    if (m_change.position && m_written.formerPosition)
        m_change.position = m_written.formerPosition;
    if (m_change.exifTexts.contains(ExifText::ImageId) && !m_written.formerImageId.isEmpty())
        m_change.exifTexts[ExifText::ImageId] = m_written.formerImageId;
}

Result ChangeSteps::store()
{
    // Any other change ends here and leaves the catalog as it was.
    if (m_written.error) {
        TavForceLog(formatText("Error %i writing XMP data to %@", {m_written.error, m_path}));
        if (!m_onlyLabelName)
            return m_written.error;
    }
    if (m_change.fillsGaps)
        takeWhatFileKept();
    // A shift gives a different date for each file, so the resulting date is taken from the
    // written file.
    if (m_change.captureDateShift && m_written.captureDate)
        m_change.captureDate = m_written.captureDate;
    const bool storesNoMetadata = m_onlyLabelName || m_where == ChangeWhere::FileOnly;
    // Writing has altered the file's date and size, and no metadata will be stored to go with
    // that. They are updated only if the file was as known before, or changes made by others would
    // be hidden.
    if (storesNoMetadata && m_written.wroteFile && !m_written.hasOtherChanges) {
        const RealItem real(m_item);
        dbUpdateDatesAndSizesForItem(real.catID, real.catItemID).ignore("the file need not be at hand");
    }
    // Items outside a catalog read their values back from the file. For a catalog item, FileOnly
    // ends here, without announcements and without storing a label or comment.
    if (m_item.isFinderVextalItem())
        m_item.reloadMetadataFromFile();
    else if (m_where == ChangeWhere::FileOnly)
        return Result::Ok;
    else if (const Result error = storeInCatalog())
        return error;
    announceAll();
    return storeLabelAndComment();
}

Result ChangeSteps::storeInCatalog() const
{
    const RealItem real(m_item);
    // The name of a label isn't stored as metadata; storeLabelAndComment() stores its index.
    if (!m_change.MetadataChange::isEmpty() && !m_onlyLabelName) {
        if (const Result error = dbChangeCatItemMetadata(real.catID, real.catItemID, m_change, m_written))
            return error;
    }
    // The metadata is stored by now, so a failure here is only logged.
    if (m_storeAgain)
        m_storeAgain().logFailure("reading a turned picture again");
    if (!m_change.albums.add.isEmpty())
        ask<Albums>()->addToAlbumGroups(real.catID, real.catItemID, m_change.albums.add);
    if (m_change.tags.isEmpty())
        return Result::Ok;
    // If no tags were written to a file, as with CatalogOnly, the change is applied to the tags
    // that the item has.
    const QString tags = m_tags.value_or(changedList(m_item.finderTags(), m_change.tags).join('\r'));
    return dbSetCatItemString(real.catID, real.catItemID, ItemString::FinderTags, tags);
}

Result ChangeSteps::storeLabelAndComment() const
{
    const RealItem real(m_item);
    Result error = Result::Ok;
    if (m_change.labelIndex && !m_item.isFinderVextalItem()) { // labels are the catalogue's
        error = dbSetCatalogItemLabel(real.catID, real.catItemID, *m_change.labelIndex);
        if (!error)
            announce(Notify::LabelChanged, real);
    }
    // The comment is set even if the label failed. If both fail, the label's error is returned.
    const Result commentError = m_change.comment ? m_item.setComment(*m_change.comment) : Result(Result::Ok);
    return error ? error : commentError;
}

void ChangeSteps::announceAll() const
{
    const bool hasFurtherValues = !m_change.texts.isEmpty() || !m_change.people.isEmpty()
        || !m_change.annotations.isEmpty() || !m_change.exifTexts.isEmpty() || m_change.dateCreated
        || m_change.lens || m_change.captureDate;
    // One change can cause several announcements: a new capture date sends both MetadataChanged
    // and CaptureDateChanged. Labels are missing here because storeLabelAndComment() announces
    // them once they are stored.
    const std::pair<bool, const QString &> changes[] = {
        {!m_change.keywords.isEmpty() || !m_change.tags.isEmpty(), Notify::KeywordsChanged},
        {hasFurtherValues, Notify::MetadataChanged},
        {m_change.captureDate.has_value(), Notify::CaptureDateChanged},
        {m_change.rating.has_value(), Notify::RatingChanged},
        {changesPosition(), Notify::CatalogDataChanged},
    };
    const pmrToken item = m_item.isFinderVextalItem() ? m_item.token() : m_item.realToken();
    for (const auto &[hasChanged, notification] : changes) {
        if (hasChanged)
            announce(notification, item);
    }
}
