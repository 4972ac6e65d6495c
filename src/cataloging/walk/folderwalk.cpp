#include "cataloging/walk/folderwalk.h"

#include "catalog/contents/identity.h"
#include "catalog/contents/readagain.h"
#include "cataloging/request/updaterlog.h"
#include "cataloging/walk/examinefolder.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/runloop.h"
#include "core/feedback/progress.h"
#include "core/feedback/resulttext.h"
#include "core/files/backupnames.h"
#include "core/files/fileengine.h"

#include <cerrno>

static std::shared_ptr<FoundFolder> topOf(const ScanSource &source)
{
    auto top = std::make_shared<FoundFolder>();
    top->path = source.path;
    top->ignoresInvisibles = source.settings.ignoreInvisibles;
    top->previous = 0;
    return top;
}

// These errors affect the whole disk, the connection or this computer, not just one file or folder.
static bool endsUpdates(int error)
{
    constexpr int errors[] = {ENODEV, ENXIO, ESTALE, ENOTCONN, EHOSTDOWN, ETIMEDOUT, EMFILE, ENFILE, ENOMEM,
        ENOMEDIUM, EREMOTEIO, EHOSTUNREACH, ENETDOWN, ENETUNREACH, ECONNABORTED, ECONNRESET, EAGAIN, EINTR};
    return std::find(std::begin(errors), std::end(errors), error) != std::end(errors);
}

FolderWalk::FolderWalk(
    const ScanSource &source, const PreviousVersion *previous, Progress &progress, CatalogBuild &build)
    : m_source(source)
    , m_previous(previous)
    , m_thumbnailsBefore(previous ? storedThumbnails(previous->data(), build.previousFile) : Thumbnails())
    , m_progress(progress)
    , m_build(build)
    , m_top(topOf(source))
    , m_readAhead(m_top, source.threads(),
          [&source, previous](FoundFolder &folder, const std::atomic<bool> &stop) {
              examineFolder(source, previous, folder, stop);
          })
    , m_builder(source, progress, build)
    , m_archives(
          source, previous, progress, m_builder, [this](FoundFolder &top, quint32 item) { walk(top, item); })
{
    m_recognized.items.resize(previous ? previous->data().nextItemID() : 1); // 0 stands for new ones
}

int FolderWalk::run()
{
    walk(*m_top, 0);
    if (m_result == 0 && m_top->error)
        m_result = Result::Failed;
    keepMissing();
    m_totalSize = m_builder.finish();
    m_leftOut << m_builder.unread();
    if (goesOn() && !m_builder.userDidCancel())
        m_result = rememberMissingFiles(m_build.data, m_missed.unclearFiles);
    m_foundOnlyOthers = m_previous && goesOn() && findsOnlyOthers();
    if (m_isOlderDisk && !m_foundOnlyOthers && goesOn())
        m_missingOnOlderDisk = countMissingOnOlderDisk();
    if (m_previous && goesOn() && !m_builder.error() && !m_builder.userDidCancel())
        m_result = settle();
    if (m_result == 0 && m_builder.userDidCancel())
        cancelAt(m_source.path);
    checkSource(); // the readers would find nothing in missing files
    return m_builder.error() ? m_builder.error() : m_result;
}

void FolderWalk::walk(FoundFolder &folder, quint32 item)
{
    if (open(folder) && m_source.walker == ScanSource::Walker::Tree)
        caFTSScanFolder(folder, item);
    else if (goesOn())
        caScanFolder(folder, item);
}

// Returns false if there are no entries.
bool FolderWalk::open(FoundFolder &folder)
{
    if (!folder.listed && !m_readAhead.waitFor(folder, [this] { return m_builder.userDidCancel(); })) {
        cancelAt(folder.path);
        return false;
    }
    if (folder.error)
        leaveOut(folder.path, folder.error);
    for (const FoundFolder::LeftOut &entry : folder.leftOut)
        leaveOut(folder.pathOf(entry.name), entry.error);
    m_isOlderDisk |= folder.isOlder;
    if (folder.hasOtherFiles && folder.previous)
        m_recognized.foldersWithOtherFiles.push_back(*folder.previous);
    return goesOn() && !folder.entries.empty();
}

void FolderWalk::caFTSScanFolder(FoundFolder &folder, quint32 item)
{
    for (auto entry = folder.entries.begin(); entry != folder.entries.end() && goesOn(); ++entry) {
        const bool isOpen = entry->contents && open(*entry->contents);
        const bool hasGone =
            entry->contents && entry->contents->error == ENOENT && !entry->contents->isOutOfReach;
        if (!goesOn() || hasGone)
            continue;
        add(*entry, folder, item);
        offerArchive(*entry, folder);
        const std::shared_ptr<FoundFolder> contents = std::move(entry->contents);
        if (contents && isOpen)
            caFTSScanFolder(*contents, entry->record.id);
        else if (contents)
            noticeEmpty(contents, entry->record.id);
    }
}

void FolderWalk::caScanFolder(FoundFolder &folder, quint32 item)
{
    for (auto entry = folder.entries.begin(); entry != folder.entries.end() && goesOn(); ++entry) {
        if (caCatalogDataTooLarge())
            TavLog(formatText("caCatalogDataTooLarge %@", {fileNameText(folder.path)}));
        else if (!isRepeatedBackup(*entry))
            add(*entry, folder, item);
    }
    for (const FoundEntry &entry : folder.entries)
        offerArchive(entry, folder);
    for (FoundEntry &entry : folder.entries) {
        const std::shared_ptr<FoundFolder> contents = std::move(entry.contents);
        if (contents && goesOn() && open(*contents))
            caScanFolder(*contents, entry.record.id);
        else if (contents)
            noticeEmpty(contents, entry.record.id);
    }
}

void FolderWalk::noticeEmpty(const std::shared_ptr<FoundFolder> &folder, quint32 item)
{
    if (m_previous && folder->previous.value_or(0) && !folder->listed && !folder->error
        && !folder->isOutOfReach && folder->entries.empty() && folder->leftOut.empty())
        m_empty.emplace_back(folder, item);
}

// Without the missing files that the catalog keeps. A new file may have their names.
MovedItems FolderWalk::movedItems() const
{
    const ItemData found = withoutMissingFiles(m_build.data);
    return {m_previous->data(), m_thumbnailsBefore, found, thumbnailsIn(found, *m_build.blocks),
        m_previous->updated()};
}

// Comparing both versions takes long, so do it only when it's needed, and only once.
MovedItems &FolderWalk::compared()
{
    if (!m_moved) {
        m_builder.waitForReaders();
        m_builder.applyMarks();
        m_moved.emplace(movedItems());
    }
    return *m_moved;
}

int FolderWalk::settle()
{
    findFormerItems();
    const auto takeComparison = [this] { // because the new version is changed next
        MovedItems moved = std::move(compared());
        m_moved.reset();
        return moved;
    };
    int error = m_previous->annotations().settle(m_recognized, takeComparison, m_build.data);
    if (!error)
        error = m_previous->leftSidecars().keepValues(m_newcomers, takeComparison, m_build.data);
    m_moved.reset();
    return error;
}

void FolderWalk::findFormerItems()
{
    const std::vector<quint32> &found = m_builder.formerItems();
    std::vector<bool> hasStayed(m_previous->data().nextItemID());
    m_formerItems = found;
    for (const quint32 item : m_newHere)
        m_formerItems[item] = 0;
    for (const quint32 former : m_formerItems)
        hasStayed[former] = true;
    const auto isBackup = [&](quint32 item) { // then people go on with the edited file
        return isBackupName(itemNameOnDisk(m_build.data, item))
            && !isBackupName(itemNameOnDisk(m_previous->data(), found[item]));
    };
    const auto isCopy = [&](quint32 item) { // as its own number tells
        const Identity now = Identity::of(m_build.data, item),
                       before = Identity::of(m_previous->data(), found[item]);
        return now.isFile && now.number && before.number && now.number != before.number;
    };
    for (const quint32 item : m_newHere) // copies and hard links look as if the file had moved there
        m_formerItems[item] = hasStayed[found[item]] || isBackup(item) || isCopy(item) ? 0 : found[item];
    if (m_previous->annotations().needComparison(m_recognized, m_build.data))
        compareFormerItems();
    else
        doubtEditedFiles();
}

void FolderWalk::compareFormerItems()
{
    m_knowsAllFormer = true;
    MovedItems &moved = compared();
    const ItemData &before = m_previous->data();
    const auto mayBeOther = m_previous->annotations().findDoubts(m_recognized);
    for (const quint32 item : m_doubtfulNow) {
        quint32 &former = m_formerItems[item];
        if (!former || !mayBeOther(*before.record(former), *m_build.data.record(item)))
            continue;
        former = moved.formerly(item, former);
        if (former && moved.find(former) != item)
            former = 0; // just a copy or backup
    }
    std::vector<bool> isKnown(before.nextItemID());
    for (const quint32 former : m_formerItems)
        isKnown[former] = true;
    memWalkDynArray(before.items, [&](quint64, const void *item) {
        const quint32 id = static_cast<const ItemRecord *>(item)->id;
        const quint32 now = isKnown[id] ? 0 : moved.find(id);
        if (now && !m_formerItems[now])
            m_formerItems[now] = id;
        return true;
    });
}

// Comparing both versions takes long. Without that, a changed file counts as the same one only if it still
// has its number or creation date, and no other file had its new content before.
void FolderWalk::doubtEditedFiles()
{
    using Content = std::pair<quint64, TMTime>;
    const auto contentOf = [](const ItemRecord &file) { return Content(file.size(), file.modified); };
    const ItemData &before = m_previous->data();
    std::vector<std::pair<quint32, ItemRecord>> edited;
    QSet<Content> contents, known;
    for (const quint32 item : m_doubtfulNow) {
        const ItemRecord *was = before.record(m_formerItems[item]);
        if (!was || !was->isOneFile())
            continue;
        const ItemRecord now = m_previous->withFormerDates(*m_build.data.record(item), was->id);
        if (contentOf(now) == contentOf(*was))
            continue;
        edited.emplace_back(item, now);
        contents << contentOf(now);
    }
    if (edited.empty())
        return;
    memWalkDynArray(before.items, [&](quint64, const void *item) {
        if (const Content old = contentOf(*static_cast<const ItemRecord *>(item)); contents.contains(old))
            known << old;
        return true;
    });
    for (const auto &[item, now] : edited) {
        quint32 &former = m_formerItems[item];
        const Identity was = Identity::of(before, former);
        const quint32 number = Identity::of(m_build.data, item).number;
        const bool isSameFile =
            number && was.number ? number == was.number : now.created && now.created == was.created;
        if (!isSameFile || known.contains(contentOf(now)))
            former = 0;
    }
}

// Other files can have the same names, such as the photos on another card of the same camera. So if no file
// is unchanged, MovedItems tells whether people edited the old ones. It may be wrong about a few of them.
bool FolderWalk::findsOnlyOthers()
{
    if (m_foundUnchangedFile)
        return false;
    std::vector<bool> found = m_recognized.items;
    for (const quint32 file : m_doubtfulFiles)
        found[file] = false;
    const ValuedItems valued(m_previous->data(), itemsInAlbums(m_source.settings.catalogID, m_progress));
    if (!valued.existBeyond(found)) // the usual case, so this avoids a comparison that takes long
        return false;
    // A folder is recognized by its name alone, so that says nothing.
    const auto filesAmong = [this](const std::vector<bool> &known) {
        std::vector<quint32> files;
        for (quint32 item = 1; item < known.size(); ++item) { // 0 stands for new ones
            if (known[item] && m_previous->data().record(item)->isOneFile())
                files.push_back(item);
        }
        return files;
    };
    const std::vector<quint32> recognized = filesAmong(m_recognized.items);
    for (const quint32 file : recognized)
        found[file] = false;
    m_previous->findMoved(0, compared(), found);
    for (const quint32 missing : m_missed.unclearFiles) // these weren't compared
        found[m_builder.formerItems()[missing]] = true;
    const size_t known = filesAmong(found).size();
    const auto replaced =
        size_t(std::ranges::count_if(recognized, [&](quint32 file) { return !found[file]; }));
    return (known == 0 || replaced > known) && valued.existBeyond(found);
}

quint64 FolderWalk::countMissingOnOlderDisk()
{
    const ValuedItems valued(m_previous->data(), itemsInAlbums(m_source.settings.catalogID, m_progress));
    std::vector<bool> found = m_recognized.items;
    if (!valued.existBeyond(found))
        return 0;
    m_previous->findMoved(0, compared(), found);
    return valued.countBeyond(found);
}

// Some items may still be needed although their files are gone. Which ones is only known after everything
// else has been walked.
void FolderWalk::keepMissing()
{
    const std::vector<quint32> renamed = m_previous && goesOn() ? maybeRenamed() : std::vector<quint32>();
    if ((m_empty.empty() && renamed.empty()) || !goesOn())
        return;
    const quint32 count = m_builder.count();
    const ValuedItems valued(m_previous->data(), itemsInAlbums(m_source.settings.catalogID, m_progress));
    keepEmptied(valued);
    keepUnclear(valued, renamed);
    if (m_builder.count() > count)
        m_moved.reset(); // it doesn't know the items that were kept
}

// An empty folder may just be waiting for a sync client. Or its contents were moved.
void FolderWalk::keepEmptied(const ValuedItems &valued)
{
    std::vector<bool> found = m_recognized.items;
    const auto losesSome = [&](const FoundFolder &folder) {
        return m_previous->misses(valued, *folder.previous, found);
    };
    for (const auto &[folder, item] : m_empty) {
        if (!goesOn() || !losesSome(*folder))
            continue;
        m_previous->findMoved(*folder->previous, compared(), found);
        if (!losesSome(*folder))
            continue;
        tellOfKept(
            formatText("Folder %@ is empty, but its items have comments or labels or are in albums. The "
                       "catalog keeps them.",
                {fileNameText(folder->path)}));
        addAsBefore(*folder, item, found);
        if (!folder->entries.empty()) // not if only an archive was there, which has moved with its contents
            m_missed.emptyFolders.push_back(item);
    }
}

// If people are there, they are asked after the update.
void FolderWalk::tellOfKept(const QString &line) const
{
    if (m_source.settings.interactive)
        return;
    TavForceLog(line);
    tellUpdater(line);
}

// Missing files that may have been renamed or moved, because there are new ones.
std::vector<quint32> FolderWalk::maybeRenamed() const
{
    std::vector<quint32> files;
    const std::vector<bool> &found = m_recognized.items;
    memWalkDynArray(m_previous->data().items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        const bool isFound = item.id < found.size() && found[item.id];
        if (!isFound && item.isOneFile() && !(item.flags & ItemFlag::Archive)
            && (m_foundNewFile || isKnownToBeMissing(m_previous->data(), item)))
            files.push_back(item.id);
        return true;
    });
    return files;
}

// If several renamed files look the same, such as disk images, nobody can tell which items they were.
void FolderWalk::keepUnclear(const ValuedItems &valued, const std::vector<quint32> &missing)
{
    for (const quint32 id : missing) {
        const ItemRecord &before = *m_previous->data().record(id);
        const bool isKept = id < m_recognized.items.size() && m_recognized.items[id]; // in an empty folder
        if (!goesOn() || isKept || !valued.contain(before))
            continue;
        MovedItems &moved = compared();
        if (moved.find(id) || !(moved.isUnclear(id) || isKnownToBeMissing(m_previous->data(), before)))
            continue;
        quint32 folder = before.parent;
        while (folder && !moved.find(folder))
            folder = m_previous->data().record(folder)->parent;
        FoundEntry entry = m_previous->asItWas(before);
        add(entry, *m_top, folder ? moved.find(folder) : 0);
        m_missed.unclearFiles.push_back(entry.record.id);
    }
    if (!m_missed.unclearFiles.empty())
        tellOfKept(
            "Some files are missing, but may have new names. The catalog keeps their items, because they "
            "have comments or labels or are in albums.");
}

void FolderWalk::addAsBefore(FoundFolder &folder, quint32 item, const std::vector<bool> &found)
{
    m_previous->recall(folder);
    std::erase_if(folder.entries,
        [&](const FoundEntry &entry) { return entry.formerItem < found.size() && found[entry.formerItem]; });
    for (FoundEntry &entry : folder.entries) {
        if (!goesOn())
            return;
        add(entry, folder, item);
        if (const std::shared_ptr<FoundFolder> contents = std::move(entry.contents))
            addAsBefore(*contents, entry.record.id, found);
    }
}

void FolderWalk::meetOnDisc(const FoundEntry &entry, const FoundFolder &folder, quint32 parent)
{
    if (entry.record.isFolder()) {
        const bool knowsLevels = m_source.walker == ScanSource::Walker::Tree;
        m_disc.meetFolder(
            entry, parent == 0 && m_source.settings.sourceIsVolumeRoot, knowsLevels ? folder.level : 0);
    } else {
        m_disc.meetFile(entry, folder);
    }
}

void FolderWalk::add(FoundEntry &entry, const FoundFolder &folder, quint32 parent)
{
    constexpr quint32 itemsBetweenReports = 16;
    m_recognized.items[entry.formerItem] = true;
    if (folder.listed)
        m_archives.prepare(entry, folder);
    else
        meetOnDisc(entry, folder, parent);
    const bool reports =
        m_builder.add(entry, folder, parent) % itemsBetweenReports == 0 || entry.isForReaders;
    // Files of the system or the camera can stay on a card when people erase it.
    m_foundUnchangedFile |=
        entry.formerItem && entry.isPlainFile && entry.isForReaders && !entry.isDoubtful && !folder.listed;
    // If it's only a copy, the file itself may have been edited and renamed.
    const bool isDoubtful =
        entry.isDoubtful || entry.mayBeCopy || (entry.record.isFolder() && !folder.listed);
    if (entry.formerItem && isDoubtful) {
        m_doubtfulNow.push_back(entry.record.id);
        if (!entry.record.isFolder())
            m_doubtfulFiles.push_back(entry.formerItem);
    }
    if (entry.formerItem && isDoubtful && entry.isAnnotated())
        m_recognized.doubtful.push_back({entry.record.id, entry.formerItem, entry.ownTexts});
    if (!entry.ownTexts.isEmpty()
        && (!entry.formerItem || !m_previous->annotations().isAnnotated(entry.formerItem)))
        m_recognized.textsFromFiles.insert(entry.record.id);
    m_foundNewFile |= entry.isPlainFile && (!entry.formerItem || entry.isDoubtful);
    if (entry.isNewHere && entry.formerItem)
        m_newHere.push_back(entry.record.id);
    if ((entry.isNewHere || entry.isDoubtful) && entry.isPlainFile && entry.isForReaders)
        m_newcomers.push_back({entry.record.id, entry.hasSidecar});
    if (entry.isOnOtherDisk && entry.contents) { // the catalog keeps what was in it
        m_elsewhere << fileNameText(folder.pathOf(entry.name));
        tellOfKept(formatText("Folder %@ is on another disk now and was not updated.", {m_elsewhere.last()}));
    }
    if (reports)
        m_progress.setDone(m_builder.count());
    if (reports && m_progress.isCancelled())
        cancelAt(folder.pathOf(entry.name));
    else
        m_result = m_builder.error();
}

void FolderWalk::offerArchive(const FoundEntry &entry, const FoundFolder &folder)
{
    if ((entry.archiveKind == ArchiveKind::None && !entry.previousArchive) || !entry.record.id || !goesOn())
        return;
    m_archives.caOpenArchiveFile(entry, folder);
    if (m_result == 0 && m_progress.isCancelled())
        cancelAt(folder.pathOf(entry.name));
}

// In each backup, files that didn't change are hard links to those in the previous one.
bool FolderWalk::isRepeatedBackup(const FoundEntry &entry)
{
    if (!m_backedUp && m_source.settings.ignoreAliases && entry.record.isFolder()
        && entry.name == "Backups.backupdb")
        m_backedUp.emplace();
    return m_backedUp && entry.sharedInode && !m_backedUp->insert(entry.sharedInode).second;
}

// The older format can't store more than 4 GiB.
bool FolderWalk::caCatalogDataTooLarge()
{
    constexpr quint64 limit = quint64(1) << 32, headerRoom = 10144, fieldsRoom = 1 << 20;
    if (m_source.settings.extendedFormat)
        return false;
    const quint64 names = memGetFlexCount(m_build.data.fields),
                  blocks = m_build.blocks->dbBlockStoreGetZoneSize();
    const quint64 items = m_builder.count() * sizeof(ItemRecord);
    const quint64 sum = fieldsRoom + names + blocks + items + headerRoom;
    if (sum <= limit)
        return false;
    TavForceLog(formatText("catalog data getting too big (%i of %i)", {sum, limit}));
    TavForceLog(formatText("catExtrasSize: %i", {fieldsRoom}));
    TavForceLog(formatText("catNamesSize: %i", {names}));
    TavForceLog(formatText("blobSize: %i", {blocks}));
    TavForceLog(formatText("itemInfosSize: %i", {items}));
    m_isFull = true;
    if (m_source.settings.isUpdate) // an incomplete catalog must not replace a complete one
        m_result = EFBIG;
    return true;
}

void FolderWalk::leaveOut(const QByteArray &path, int error)
{
    if (error)
        checkSource();
    if (m_result || isReadableOnlyBySystem(path, error))
        return;
    const QString shown = fileNameText(path);
    const auto failure = [=](const char *format) {
        return withReason(formatText(format, {error, shown}), fileResult(error));
    };
    TavForceLog(error ? failure("Error %i while trying to read %@")
                      : formatText("Neither file nor folder, left out: %@", {shown}));
    m_leftOut << shown;
    if (m_source.settings.isUpdate
        && (endsUpdates(error) || (isDamagedEntry(error) && path == m_source.path))) {
        tellUpdater(failure("Error %i while trying to read %@, cancel"));
        m_endedAt = shown;
        m_result = error;
    } else if (isDamagedEntry(error)) {
        tellUpdater(failure("Error %i while trying to read %@"));
    }
}

void FolderWalk::cancelAt(const QByteArray &path)
{
    TavLog(formatText("user has canceled cataloging at %@", {fileNameText(path)}));
    m_result = Result::Cancelled;
}

void FolderWalk::checkSource()
{
    if (m_result || m_source.isStillThere())
        return;
    const QString line = formatText(
        "Folder %@ disappeared while cataloging (volume unmounted?), cancel", {m_source.settings.sourcePath});
    TavLog(line);
    tellUpdater(line);
    m_result = Result::Cancelled;
}

void FolderWalk::tellUpdater(const QString &line) const
{
    if (m_source.settings.isUpdate && !m_source.settings.interactive)
        RunLoop::onMain([line] { ask<UpdaterLog>()->addUpdaterLogEntry(line); }, false);
}
