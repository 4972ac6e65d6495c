/*
 * Changes one item in its file and its catalog, in steps that must run in order. The constructor
 * trims the wanted change, prepare() decides whether it is allowed and collects what the file
 * needs from the catalog, writeFile() does the slow work, and store() brings the catalog in line
 * with the result. The steps share m_change, which loses and gains values on the way, and
 * m_written, which says what happened to the file. Values from before the change are collected in
 * store(), so that undo can bring them back.
 */
#include "catalog/changes/changesteps.h"

#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/knownfile.h"
#include "catalog/entries/labelinfile.h"
#include "catalog/entries/metadataedits.h"
#include "catalog/entries/missingfiles.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/clouditems.h"
#include "catalog/items/realitem.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/knowntexts.h"
#include "catalog/records/metadatafields.h"
#include "catalog/storage/announce.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/undo.h"
#include "core/desktop/fileinfo.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "core/preferences/preferences.h"
#include "core/values/dates.h"
#include "platform/files/hangingservers.h"

#include <cerrno>
#include <cmath>

namespace {
// Decides in itemTakesIt() whether the item must support XMP. EXIF texts, lens, capture date,
// position and turning are left out here because they have conditions of their own there.
bool concernsXmp(const MetadataChange &change)
{
    return !change.texts.isEmpty() || change.changesKeywords() || !change.people.isEmpty()
        || !change.albums.isEmpty() || !change.annotations.isEmpty() || change.rating || change.label
        || change.dateCreated;
}

// A change without a position is tested as 0/0 and passes. A latitude of 90 is still accepted,
// 90.1 is not, and NaN fails because each comparison with it is false. An image ID is either empty
// or exactly 32 characters long.
bool isUsable(const MetadataChange &change)
{
    constexpr qsizetype lengthOfImageId = 32;
    const ExifPosition place = change.position.value_or(ExifPosition());
    const QString imageId = change.exifTexts.value(ExifText::ImageId);
    return std::abs(place.latitude) <= 90 && std::abs(place.longitude) <= 180
        && (imageId.isEmpty() || imageId.size() == lengthOfImageId)
        && std::ranges::all_of(change.exifTexts.keys(),
            [](ExifText::Code slot) { return slot >= 0 && slot < ExifText::StoredTexts; });
}

// Removes every value that the item lacks, and any position; see writeKeptValues().
MetadataChange removalOfOthers(const VextalItem &item)
{
    // The empty texts merely name the fields to ask for; valuesToReplace() answers with what the
    // item has in them. Those with content are then dropped, so for an item with a caption but no
    // other text, all the codes except the caption's stay, each with an empty text.
    ItemChange texts;
    for (const MetadataField &field : metadataFields()) {
        if (field.form <= MetadataField::Form::FirstOfList)
            texts.texts.insert(field.code, {});
    }
    MetadataChange removal{.texts = valuesToReplace(item, texts).former.texts};
    removal.texts.removeIf([](const auto &text) { return !text.value().isEmpty(); });
    removal.keywords.replaces = item.xmpMixedKeywordsForDisplay().isEmpty();
    removal.people.replaces = item.xmpPersonsArray().isEmpty();
    removal.rating = item.rating();
    if (Prefs::readColorLabels.get() && !item.currentLabelIndex())
        removal.label = "None";
    // An invalid date inside the optional is a change that removes the date, while an empty
    // optional would leave the date alone.
    if (!item.iptcDate().isValid())
        removal.dateCreated = QDateTime();
    removal.removesPosition = removal.isForSidecar = true;
    return removal;
}
}

// These objects form a stack: each one remembers the previous `latest` and takes its place. They
// must be destroyed in reverse order, or `latest` would point to the wrong one.
OnlyKnownFiles::OnlyKnownFiles(const ItemList &items)
    : m_items(items)
    , m_outer(std::exchange(latest, this))
{
}

OnlyKnownFiles::~OnlyKnownFiles()
{
    latest = m_outer;
}

// Asks the innermost object alone, so items named by an outer one don't count while an inner one
// lives. ChangeSteps asks once, when it is constructed; an OnlyKnownFiles created after that has
// no effect on it.
bool OnlyKnownFiles::areWantedFor(const VextalItem &item)
{
    return latest && std::ranges::any_of(latest->m_items, [&](const ItemRef &one) {
        return sameToken(one->realToken(), item.realToken());
    });
}

ChangeSteps::ChangeSteps(VextalItem &item, const ItemChange &change, ChangeWhere where)
    : m_item(item)
    , m_change(change)
    , m_where(where)
{
    // Another computer's texts may arrive while the file is being written.
    m_change.seenTexts = valuesToReplace(item, {{.texts = change.texts}}).former.texts;
    // Needs seenTexts, which the line above has just filled.
    if (!m_change.takesBack)
        leaveOutWhatStays();
    // People may have selected other files, too, which can't have a rating.
    if (m_change.rating && !item.canXMP())
        m_change.rating.reset();
    if (m_change.labelIndex && where != ChangeWhere::CatalogOnly)
        addLabelName();
}

void ChangeSteps::leaveOutWhatStays()
{
    // The seen texts come from the item, so an equal text doesn't prove that the file has it, too.
    // If the file is the only target, the text must stay in the change.
    if (m_where == ChangeWhere::FileOnly)
        return;
    // If the item's caption is "Sea" and the change sets "Sea", the caption drops out. A code
    // without a seen text yields a null string, which equals an empty one, so removing a text that
    // isn't there drops out as well.
    m_change.texts.removeIf(
        [&](const auto &text) { return text.value() == m_change.seenTexts.value(text.key()); });
}

void ChangeSteps::addLabelName()
{
    // The copy has just the MetadataChange part, so tags are asked for separately, and a comment
    // or label index doesn't count. This must happen before the label's name goes into m_change
    // below.
    MetadataChange others = m_change;
    others.label.reset();
    others.takesBack.reset();
    m_onlyLabelName = others.isEmpty() && m_change.tags.isEmpty();
    if (!m_change.takesBack && m_item.canXMP() && Prefs::readColorLabels.get())
        m_change.label = *m_change.labelIndex ? prefGetLabelName(*m_change.labelIndex) : "None";
}

// For a label alone this is false, although its name may still be written. The caller can then
// pass a path just if the volume is online; without one, the name is left out and the catalog
// still gets the label.
bool ChangeSteps::needsFile() const
{
    return m_where != ChangeWhere::CatalogOnly && !m_onlyLabelName
        && !(m_change.MetadataChange::isEmpty() && m_change.tags.isEmpty());
}

// A refusal normally ends the change. If there is nothing but a label's name to write, the refusal
// costs just that name: it is taken out of m_change, writeFile() then finds nothing to do, and
// store() still sets the label in the catalog.
Result ChangeSteps::prepare(const QString &path)
{
    m_path = path;
    const Result refused = refusal();
    if (const RealItem real(m_item); real.isItem() && !refused && !m_path.isNull()) {
        m_cataloged = CatalogedFile(real.catID, real.catItemID);
        m_isFromList = isFromList(real.catID);
        // The field is filled while the catalog has values that the file's present sidecar lacks.
        // They are collected here on the main thread, for writeKeptValues(), and store() empties
        // the field once they have been written.
        if (const ItemReader item(real.catID, real.catItemID); !item.field(leftSidecarsField).isEmpty()) {
            m_keptValues = valuesForFile(m_item);
            m_removalOfOthers = removalOfOthers(m_item);
            m_keptValues->seenLists = listsToChange(item.field(ItemField::Iptc), *m_keptValues);
            m_keptValues->rating = m_item.rating(); // even if it's 0, there is then a sidecar for the place
            m_keptValues->position = m_item.geotag();
        }
    }
    if (!m_onlyLabelName)
        return refused;
    if (refused) {
        m_change.label.reset();
        m_change.takesBack.reset();
    }
    return Result::Ok;
}

// The order matters: what concerns the change itself comes first, then the catalog, then the file.
// A change of the catalog alone returns before the file is considered, so it works without a path.
// The question about the volume comes last, when nothing else can refuse any more.
Result ChangeSteps::refusal() const
{
    const RealItem real(m_item);
    if (m_change.MetadataChange::isEmpty() && m_change.tags.isEmpty())
        return Result::Ok; // labels and comments have their own checks
    if (!real.isItem() && !m_item.isFinderVextalItem())
        return Result::Failed;
    if (real.isItem() && dbGetCatalogLocked(real.catID))
        return refusalOfEdits(real.catID);
    if (!isUsable(m_change))
        return Result::BadParameter;
    // A valid date that converts to 0 can't be stored. An invalid one means removal and passes.
    const QDateTime created = m_change.dateCreated.value_or(QDateTime());
    if (created.isValid() && convCFDateRefToTamblorTime(created) == 0)
        return Result::DateOutOfRange;
    if (const Result refused = refusalOfChanges())
        return refused;
    if (m_where == ChangeWhere::CatalogOnly)
        return Result::Ok;
    if (m_item.fileIsInsideArchive() || isInCloud(m_item) || !itemTakesIt())
        return Result::Failed;
    if (m_path.isNull())
        return whyNotFound(m_path, real.catID);
    const bool isCertain = !real.isItem() || ask<Volumes>()->volumeIsCertain(real.catID, !m_onlyLabelName);
    return isCertain ? Result::Ok : Result::Cancelled;
}

// Each condition applies just if the change has such a value, and one that fails refuses the whole
// change. With a rating and a caption for an item without XMP, the constructor has already dropped
// the rating, but the caption still makes this false.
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
    // After takeOver(), m_written already holds the result for this path, and writing again would
    // be wasted.
    if (!m_isTakenOver)
        changeFile();
    const RealItem real(m_item);
    if (m_written.error || !real.isItem())
        return;
    // Decides whether the file must be read back after writing, so that store() gets what it
    // really contains now. A change of just the rating or label can do without this slow step.
    MetadataChange others = m_change; // except for what readers always show as it was written
    others.rating.reset();
    others.label.reset();
    const bool takesFound =
        m_where == ChangeWhere::FileAndCatalog && !m_isTakenOver && !others.takesBack && !others.isEmpty();
    m_hadOwnTexts = (m_change.takesBack && m_change.takesBack->lists.hadOwnTexts)
        || hasOwnTexts(ItemReader(real.catID, real.catItemID));
    // One reading serves both purposes, the values found for the catalog and the texts that the
    // file has now.
    const MetadataRecords now =
        takesFound || m_hadOwnTexts ? ask<MetadataTool>()->read(real.catID, m_path) : MetadataRecords();
    m_written.found = takesFound ? now : m_written.found;
    if (m_hadOwnTexts && !m_written.hasOtherChanges)
        m_written.textsInFile = now.iptc;
    // The reading happens here, where waiting is allowed; the function that it returns changes the
    // catalog and is called by store().
    if (m_change.turn != Turn::None)
        m_storeAgain = ask<MetadataTool>()->readAgain(real.catID, real.catItemID, m_path);
}

// If another program changes the file in the meantime, this starts again with its new content.
void ChangeSteps::changeFile()
{
    // Undo also gets ChangedMeanwhile if the values themselves have changed since. Then more tries are
    // useless.
    const int mostTries = m_change.takesBack ? 2 : 20;
    // lookAtFile() notes the state of the file and write() answers ChangedMeanwhile if it is
    // another one by then. From the second try on, lookAtFile(true) no longer regards the file as
    // known and reads its lists again. If lookAtFile() itself reports an error, trying again ends
    // at once.
    for (int tries = 0; tries < mostTries; ++tries) {
        m_written.error = lookAtFile(tries > 0);
        if (m_written.error || m_change.MetadataChange::isEmpty())
            break;
        m_written = ask<MetadataTool>()->write(m_path, m_change);
        if (m_written.error != Result::ChangedMeanwhile)
            break;
    }
    if (!m_written.error && !m_change.tags.isEmpty())
        writeTags();
    // Merged in after the loop, because write() replaces the whole of m_written and would wipe out
    // flags that were set before.
    m_written.hasOtherChanges |= m_hasOtherChanges;
    m_written.wroteFile |= m_wroteKeptValues;
}

// People see the catalog's lists, and expect those of the file if another program has changed it since. If
// the catalog was made from a list, both may have words that the other one lacks.
Result ChangeSteps::lookAtFile(bool hasJustChanged)
{
    // Must come before the first call that touches the file, since that one might wait for a
    // server.
    if (!platform::mayChange(fileSystemPath(m_path)))
        return ETIMEDOUT;
    if (!feFileExists(m_path))
        return whyNotFound(m_path);
    if (const Result another = m_cataloged.check(m_path))
        return another;
    // The state is noted before the contents are read. The other way round, a change between the
    // two would go unnoticed and be overwritten.
    m_change.seenState = stateOfFiles(m_path);
    const RealItem real(m_item);
    const bool isKnown =
        !hasJustChanged && real.isItem() && isFileAsKnown(real.catID, real.catItemID, m_path);
    m_hasOtherChanges = real.isItem() && !isKnown;
    if (m_hasOtherChanges && m_onlyIfKnown)
        return Result::ChangedMeanwhile;
    if (m_change.MetadataChange::isEmpty())
        return Result::Ok;
    const ItemReader item(real.catID, real.catItemID);
    const bool wasRead = m_isFromList || !item.field(ItemField::MediaInfo).isEmpty();
    KnownTexts texts = knownTexts(item);
    m_change.seenLists = listsToChange(texts.shown, m_change);
    // An empty optional means that nothing is known about the keywords, whereas an empty list
    // would claim that people saw none.
    if (m_isFromList && m_change.seenLists.keywords == QStringList())
        m_change.seenLists.keywords.reset(); // the list may not have had any keywords
    // The file needn't be read if it is unchanged and the catalog's lists can be relied on, or if
    // the change doesn't depend on lists that people have seen. Values that only the catalog has
    // are written at this point, before the change itself.
    if (isKnown && (m_keptValues || wasRead || !m_change.changesSeenLists()))
        return writeKeptValues();
    if (texts.follow(ask<MetadataTool>()->read(real.catID, m_path).iptc) && !m_change.takesBack)
        restoreTexts(texts.shown);
    // Replaces the lists from above, because follow() may have brought the file's texts into
    // `texts`. By setting m_listsInFile, this also makes undo start from these lists and not from
    // the catalog's.
    m_listsInFile = m_change.seenLists = listsToChange(texts.shown, m_change);
    return Result::Ok;
}

// A new sidecar with nothing but this change would make the next update forget all other values. Undo leaves
// them there.
Result ChangeSteps::writeKeptValues()
{
    if (!m_keptValues)
        return Result::Ok;
    // The sidecar in the new place may be that of another file.
    if (!sidecarsWithValues(m_path).isEmpty()) {
        if (const Result error = ask<MetadataTool>()->write(m_path, m_removalOfOthers).error)
            return error;
    }
    // Takes the position out of the kept values, so that it gets a write of its own, which just
    // fills a gap. A position that is already there stays, and a failure is logged without
    // stopping the change.
    const MetadataChange place{
        .position = std::exchange(m_keptValues->position, {}), .fillsGaps = true, .isForSidecar = true};
    if (const Result error = ask<MetadataTool>()->write(m_path, *m_keptValues).error)
        return error;
    m_wroteKeptValues = true;
    if (place.position)
        Result(ask<MetadataTool>()->write(m_path, place).error).logFailure("writing a sidecar's position");
    // The writes above have changed the files. With the old state, the write() that follows in
    // changeFile() would take them for changes by another program.
    m_change.seenState = stateOfFiles(m_path);
    return Result::Ok;
}

// The file has lost its texts. If it got only some of them back, the next update would take over that the
// others are missing.
void ChangeSteps::restoreTexts(const QByteArray &iptc)
{
    // Adds just what the change doesn't set itself. If people set the rating to 4 and the file has
    // lost the caption "Sea" and its keywords, the file gets all three together. Texts that can't
    // be decoded count as empty.
    const iptcFullData lost = iptcFullData::decode(iptc).value_or(iptcFullData());
    if (!m_change.texts.contains(IptcText::Caption))
        m_change.texts.insert(IptcText::Caption, lost.texts[IptcText::Caption]);
    if (!m_change.changesKeywords())
        m_change.keywords.add = iptcGetMixedKeywordsArrayForDisplay(iptc);
    if (!m_change.rating)
        m_change.rating = lost.rating;
}

// Not for changes that only fill in missing values: the file isn't missing them any more, so writeFile() must
// check it again.
void ChangeSteps::takeOver(const MetadataWritten &written)
{
    m_isTakenOver = !m_change.fillsGaps;
    if (m_isTakenOver)
        m_written = written;
}

void ChangeSteps::writeTags()
{
    // Both lists go through changedList(), so that the comparison below sees real differences in
    // the tags and not in their form.
    const QStringList former = changedList(feCopyItemTags(m_path, false).split('\r'), {});
    const QStringList tags = changedList(former, m_change.tags.forList(former, Qt::CaseSensitive));
    m_written.tagsError = KVFileManager::writeFinderTags(tags, m_path);
    // m_formerTags and m_tags stay empty after an error. store() then drops the tags from the
    // change, stores the rest and reports this error at the end.
    if (m_written.tagsError)
        return;
    m_written.wroteFile |= tags != former;
    m_formerTags = former;
    m_tags = tags.join('\r');
}

// The file has some values in more detail than the catalog, and lists may have entries of other programs.
ReplacedValues::Values ChangeSteps::valuesBefore() const
{
    // Starts with the item's values and replaces them by those that the file had, as far as
    // writing has reported them. As it reads the item as it is now, the former values are only to
    // be had before storeAll().
    ReplacedValues::Values values = valuesToReplace(m_item, m_change);
    if (changesPosition() && m_written.formerPosition)
        values.former.position = m_written.formerPosition;
    if (m_change.label)
        values.former.label = m_written.formerLabel;
    if (m_listsInFile)
        values.lists.takeLists(*m_listsInFile);
    values.lists.hadOwnTexts = m_hadOwnTexts;
    values.former.listsInFile = m_written.listsInFile;
    values.reverseLists(m_formerTags.value_or(m_item.finderTags()));
    // What belongs to this one run must not get into the undo step: by then, the state of the file
    // and the lists seen are out of date.
    values.change.isRemembered = false;
    values.change.seenLists = {};
    values.change.seenState = {};
    values.change.takesBack.reset();
    return values;
}

// Finds texts that people have replaced without seeing them. Undo also puts these into the catalog. If
// another computer has saved the catalog just before, its texts are there already.
void ChangeSteps::takeUnseenTexts(ReplacedValues::Values &replaced)
{
    if (m_where != ChangeWhere::FileAndCatalog)
        return;
    // `former` refers to the entry in `replaced`, so assigning to it changes what undo restores.
    for (const auto &[code, former] : replaced.former.texts.asKeyValueRange()) {
        const QString inFile = m_written.hasOtherChanges ? m_written.formerTexts.value(code) : former;
        const QString text = inFile.simplified();
        // Nothing is lost if the file's text is what people saw, apart from spaces, or if the new
        // text contains it. With "Lake" seen, "Sea" in the file and "Hill" as the new text, "Sea"
        // is kept for undo and reported; with "Sea at night" as the new text, it is not.
        if (text == m_change.seenTexts.value(code).simplified()
            || m_change.texts.value(code).simplified().contains(text))
            continue;
        former = inFile;
        m_unseenTexts << m_item.name() + ": " + inFile;
        TavForceLog(formatText("replaced a text that people had not seen: %@: %@", {m_path, inFile}));
    }
}

// Copies of texts in EXIF may have changed with them.
void ChangeSteps::takeChangedCopies()
{
    // Takes the file's present copies into m_change, so that the catalog gets them along with the
    // texts. This must run before valuesBefore(), which looks up former values just for what
    // m_change contains.
    const auto exif = exifDataRecord::decode(m_written.found.exif);
    // A catalog made from a list can have texts that the file never had.
    if (m_change.texts.isEmpty() || !exif || m_isFromList)
        return;
    for (const ExifText::Code slot : {ExifText::Artist, ExifText::Copyright, ExifText::UserComment}) {
        if (const QString &text = exif->exifStrings.at(size_t(slot)); text != m_item.exifTag(slot))
            m_change.exifTexts.insert(slot, text);
    }
}

Result ChangeSteps::store()
{
    if (m_written.error) {
        TavForceLog(formatText("Error %i writing XMP data to %@", {m_written.error, m_path}));
        if (!m_onlyLabelName)
            return m_written.error;
    }
    // The file has kept these texts, so the catalog must not get the new ones. If nothing else was
    // wanted, the change has failed as a whole.
    for (const int code : std::as_const(m_written.keptTexts))
        m_change.texts.remove(code);
    if (!m_written.keptTexts.isEmpty() && m_change.isEmpty())
        return Result::ChangedMeanwhile;
    if (m_written.tagsError)
        m_change.tags = {};
    // A shift gives each file a date of its own, so the catalog takes the one that was really
    // written.
    if (m_change.captureDateShift && m_written.captureDate)
        m_change.captureDate = m_written.captureDate;
    takeChangedCopies();
    const auto before = m_change.isRemembered ? std::optional(valuesBefore()) : std::nullopt;
    const Result error = storeAll();
    if (const RealItem real(m_item); m_wroteKeptValues)
        dbChangeCatItemExtraNameData(real.catID, real.catItemID, ItemField::Code(leftSidecarsField), {})
            .logFailure("storing that the file has all values again");
    // valuesBefore() now reads the item after the change. If it equals `before` and the file
    // wasn't written, nothing has happened, and an undo step would do nothing.
    if (before && error.tookEffect() && (m_written.wroteFile || valuesBefore() != before)) {
        m_replaced = before;
        takeUnseenTexts(*m_replaced);
    }
    return error ? error : Result(m_written.tagsError);
}

Result ChangeSteps::storeAll()
{
    // An item of the Finder has no catalog, so it reads its file again. If just the file was to
    // change, the function ends without notifications, labels or comments.
    if (m_item.isFinderVextalItem())
        m_item.reloadMetadataFromFile();
    else if (m_where == ChangeWhere::FileOnly)
        return followFile();
    else if (const Result error = storeInCatalog())
        return error;
    announceAll();
    return storeLabelAndComment();
}

// Otherwise, the next update would read the file again for nothing.
Result ChangeSteps::followFile() const
{
    const RealItem real(m_item);
    // The empty change stores no new values, just the outcome of writing. If another program has
    // changed the file as well, nothing is stored, so that the next update still reads it.
    if (m_written.wroteFile && !m_written.hasOtherChanges && !m_written.error)
        dbChangeCatItemMetadata(real.catID, real.catItemID, {}, m_written).ignore("an update sees it too");
    return Result::Ok;
}

Result ChangeSteps::storeInCatalog()
{
    const RealItem real(m_item);
    if (m_onlyLabelName)
        return followFile();
    if (!m_change.MetadataChange::isEmpty()) {
        if (m_where == ChangeWhere::CatalogOnly) {
            m_written.hasOtherChanges = true; // nobody has looked into the file
            m_written.textsInFile = knownTexts(ItemReader(real.catID, real.catItemID)).inFile;
        }
        if (const Result error = dbChangeCatItemMetadata(real.catID, real.catItemID, m_change, m_written))
            return error;
    }
    if (m_storeAgain)
        m_storeAgain().logFailure("reading a rotated picture again");
    // Reached only after the metadata have been stored, so that albums() stays empty if that fails
    // or if the catalog isn't changed.
    m_albums = m_change.albums.add;
    if (m_change.tags.isEmpty())
        return Result::Ok;
    // Prefers the list that was written to the file. Without it, the change is applied to the tags
    // that the catalog has.
    const QString tags = m_tags.value_or(changedList(m_item.finderTags(), m_change.tags).join('\r'));
    return dbSetCatItemString(real.catID, real.catItemID, ItemString::FinderTags, tags);
}

Result ChangeSteps::storeLabelAndComment() const
{
    const RealItem real(m_item);
    Result error = Result::Ok;
    if (m_change.labelIndex && !m_item.isFinderVextalItem()) { // only catalogs have labels
        // If writing has failed, no name is passed on, because the file doesn't have it.
        const std::optional<QString> written = m_written.error ? std::nullopt : m_change.label;
        error = setItemLabel(real.catID, real.catItemID, *m_change.labelIndex, written);
        if (!error)
            announce(Notify::LabelChanged, real);
    }
    const UndoScope noStep(UndoScope::Of::Script); // Undo restores the whole change
    const Result commentError = m_change.comment ? m_item.setComment(*m_change.comment) : Result(Result::Ok);
    // The comment is set even if the label has failed, but the label's error is the one reported.
    return error ? error : commentError;
}

void ChangeSteps::announceAll() const
{
    const bool hasFurtherValues = !m_change.texts.isEmpty() || !m_change.people.isEmpty()
        || !m_change.annotations.isEmpty() || !m_change.exifTexts.isEmpty() || m_change.dateCreated
        || m_change.lens || m_change.captureDate;
    // One change can post several of these: a new capture date matches both MetadataChanged and
    // CaptureDateChanged.
    const std::pair<bool, Notification<pmrToken>> changes[] = {
        {m_change.changesKeywords() || !m_change.tags.isEmpty(), Notify::KeywordsChanged},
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
