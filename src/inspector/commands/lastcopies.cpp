/*
 * Works out which selected duplicates may be deleted while a copy stays behind. The constructor
 * sorts the selection into groups, looks up every member's file on its disk in a job, and then
 * splits the selected files into last copies, which must stay, and files that still have to be
 * compared. mayGo() compares such a file with the copies in m_copies right before its deletion and
 * remembers the verdict. copiesRemain() then checks the same copies again after the deletion,
 * using the list that the comparison left in comparedWith. A file that is kept becomes a copy for
 * the rest of its group, so the order of deletions affects later verdicts.
 */
#include "inspector/commands/lastcopies.h"

#include "catalog/entries/itempaths.h"
#include "catalog/entries/itemreads.h"
#include "catalog/items/realitem.h"
#include "catalog/storage/snapshot.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "core/feedback/panelprogress.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/files/filelookups.h"
#include "inspector/commands/commands.texts.h"
#include "platform/files/files.h"
#include "platform/volumes/volumes.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <algorithm>
#include <map>
#include <memory>

namespace {
constexpr std::chrono::milliseconds unnoticed(30);

// Device and inode. A file can be listed under several paths: through links, and on disks that ignore upper
// and lower case. On some shares, it has another number under each of them; copiesRemain() finds out.
using NumberOnDisk = std::pair<quint64, quint64>;

// If look() finds no file, it sets only the member. The null path marks this, and lookAtAll()
// drops such entries.
struct FileOnDisk {
    DuplicateMember member;
    QString path; // with links resolved; null if there is no such file
    NumberOnDisk number;
    bool isAsCatalogued = false;
    bool isInTrash = false;
    bool isInArchive = false;
};

// Files in the Trash don't count as copies, because they will soon be deleted.
bool isInTrash(const QString &path)
{
    // Matches "/home/me/.local/share/Trash/files/a.jpg" and "/mnt/disk/.Trash-1000/files/a.jpg".
    // The slash at the end means that only what lies inside "files" counts, not that folder
    // itself.
    static const QRegularExpression trash("/(Trash|\\.Trash-\\d+|\\.Trash/\\d+)/files/");
    if (path.contains(trash))
        return true;
    // Tests each parent folder, from the top down. For "/a/b/c" these are "/a" and "/a/b"; the
    // path itself isn't tested.
    for (qsizetype end = path.indexOf('/', 1); end > 0; end = path.indexOf('/', end + 1)) {
        if (platform::belongsToOtherSystem(path.first(end)))
            return true;
    }
    return false;
}

// A folder may contain more than its catalog lists, such as hidden files, but not less.
bool isAsCatalogued(const ItemReader &item, const QString &path, const platform::FileId &file)
{
    const quint64 size = item.record().size();
    if (file.isFolder())
        return feGetFolderSize(path, true) >= size;
    // Either way of measuring may match the cataloged size. The second one is only used if the
    // first differs.
    return file.size == size || feGetTotalFileSize(path) == size;
}

// An item in an archive has the archive's path, so this returns the archive's ID for it.
quint32 itemOnDisk(const ItemReader &item)
{
    // For a photo in inner.zip, which is in outer.zip, the loop first sets inner.zip and then
    // overwrites it with outer.zip. Without this, look() would compare the photo's size with that
    // of the whole archive.
    quint32 onDisk = item.id();
    if (itemAttribute(item, ItemAttribute::InsideArchive)) {
        for (const quint32 folder : item.snapshot().ancestors(item.id())) {
            if (ItemReader(item.snapshot(), folder).record().flags & ItemFlag::ArchiveFile)
                onDisk = folder; // the outermost archive comes last
        }
    }
    return onDisk;
}

FileOnDisk look(const DuplicateMember &member)
{
    const ItemReader item(member.catalog, member.item);
    const QString path = item ? dbGetCatalogItemPath(member.catalog, member.item) : QString();
    platform::FileId file;
    // An item that has gone from its catalog, a path that can't be found and a file that can't be
    // looked up all end here, with a null path.
    if (path.isNull() || platform::fileId(QFile::encodeName(path), &file, true) != 0)
        return {member};
    const QString real = feRealPath(path);
    return {member, real, {file.device, file.inode},
        isAsCatalogued(ItemReader(item.snapshot(), itemOnDisk(item)), real, file), isInTrash(real),
        itemAttribute(item, ItemAttribute::InsideArchive)};
}

std::vector<FileOnDisk> lookAtAll(const std::vector<DuplicateMember> &members)
{
    std::vector<FileOnDisk> files;
    for (const DuplicateMember &member : members) {
        if (FileOnDisk file = look(member); !file.path.isNull())
            files.push_back(std::move(file));
    }
    return files;
}

// Files in an archive can't be deleted.
std::vector<FileOnDisk> thoseThatCanGo(const std::vector<DuplicateMember> &members)
{
    std::vector<FileOnDisk> files = lookAtAll(members);
    std::erase_if(files, [](const FileOnDisk &file) { return file.isInArchive; });
    return files;
}

// The pointer borrows from the list of items given to the constructor, so a group must not outlive
// that list.
struct Group {
    const VextalItemDuplicate *any = nullptr;
    std::vector<DuplicateMember> chosen, others;
    std::vector<FileOnDisk> going; // the files of the selected ones
    std::vector<FileOnDisk> staying; // the files of the others
    bool goesAsWhole = false;
};

using Groups = std::map<size_t, Group>;

// Items that aren't duplicates are left out here. They never get a File, so mayGo() lets them
// pass.
Groups groupsOf(const ItemList &items)
{
    Groups groups;
    for (const ItemRef &item : items) {
        if (const auto *duplicate = dynamic_cast<const VextalItemDuplicate *>(item.get())) {
            Group &group = groups[duplicate->groupNumber()];
            group.any = duplicate;
            group.chosen.push_back({item->itemID(), item->itemSubID()});
        }
    }
    return groups;
}

void findOthers(Group &group)
{
    // isChosen() does a binary search, so the sorting must come first.
    std::ranges::sort(group.chosen);
    const auto isChosen = [&](const DuplicateMember &member) {
        return std::ranges::binary_search(group.chosen, member);
    };
    group.others = group.any->group();
    std::erase_if(group.others, isChosen);
    // The head is checked separately: a group without other members left only counts as selected
    // completely if its head was selected, too.
    group.goesAsWhole = group.others.empty() && isChosen(group.any->head());
}

// Returns false if people press Stop.
bool lookAtFiles(Groups &groups)
{
    // The job fills a copy that it owns jointly with this function. If people press Stop, the
    // caller's groups stay as they were.
    const auto looked = std::make_shared<Groups>(groups);
    const auto look = [looked](Progress &progress) {
        const ManyItemReads reads;
        quint64 done = 0;
        for (auto &[number, group] : *looked) {
            if (progress.isCancelled())
                return int(Result::Cancelled);
            group.staying = lookAtAll(group.others);
            group.going = thoseThatCanGo(group.chosen);
            progress.setDone(++done);
        }
        return int(Result::Ok);
    };
    const ProgressLook shown = {
        .title = Text::Delete(), .caption = Text::LookingForOriginals, .total = groups.size()};
    if (!groups.empty() && lookBehindPanel(shown, look) != Result::Ok)
        return false;
    groups = std::move(*looked);
    return true;
}

// If an update has ended during the look, the IDs belong to other files. People have one list of duplicates,
// so the first group speaks for all.
bool stillHold(const Groups &groups)
{
    if (groups.empty() || groups.begin()->second.any->idsHold())
        return true;
    displayMessageAndInformation(Text::NothingWentToTrash(), Text::DuplicatesAreOutdated());
    return false;
}
}

ChosenDuplicates::ChosenDuplicates(const ItemList &items)
{
    Groups groups = groupsOf(items);
    for (auto &[number, group] : groups)
        findOthers(group);
    // The IDs are checked after the look, because the look handles events and an update may end
    // meanwhile. If people press Stop, stillHold() isn't called, so they get no message about
    // outdated duplicates.
    m_wasStopped = !lookAtFiles(groups) || !stillHold(groups);
    if (m_wasStopped)
        return;
    const ManyItemReads reads;
    std::set<NumberOnDisk> going;
    std::vector<QString> foldersThatGo;
    for (auto &[number, group] : groups) {
        std::set<NumberOnDisk> staying;
        for (const FileOnDisk &file : group.staying)
            staying.insert(file.number);
        // Example: a and b are hard links to one file, and only a is selected. Both have the same
        // number, so deleting a would free nothing and b is no second copy; a becomes a last copy.
        // A selected file that has changed since it was cataloged stays as well. Neither applies
        // if the whole group goes.
        std::erase_if(group.going, [&](const FileOnDisk &file) {
            const bool stays = !group.goesAsWhole && (!file.isAsCatalogued || staying.contains(file.number));
            if (stays)
                m_lastCopies.insert(file.member);
            return stays;
        });
        for (const FileOnDisk &file : group.going) {
            going.insert(file.number);
            // The slash keeps "/x/photos/" from matching files in "/x/photos-old". An unselected
            // file inside a selected folder goes with it and can't serve as a copy.
            if (group.any->itemIsFolder())
                foldersThatGo.push_back(file.path + '/');
        }
    }
    // This must come after all groups were read, because a file can also be deleted as part of another group.
    const auto isCopy = [&](const FileOnDisk &file) {
        return file.isAsCatalogued && !file.isInTrash && !going.contains(file.number)
            && std::ranges::none_of(
                foldersThatGo, [&](const QString &folder) { return file.path.startsWith(folder); });
    };
    NotesInCatalogs notes;
    for (auto &[number, group] : groups) {
        // Nothing is recorded for these files, so mayGo() allows their deletion without comparing
        // them. Callers can ask anyWithoutCopy() to learn about them.
        if (group.goesAsWhole) {
            m_anyWithoutCopy |= !group.going.empty();
            continue;
        }
        for (const FileOnDisk &file : group.staying) {
            if (isCopy(file))
                m_copies[number].push_back({file.path, notes.of(group.any->entriesOf(file.member))});
        }
        // Holds only files that exist and aren't in an archive. For other selected members, the
        // lookup below creates a null path, so they can't become last copies here, and only their
        // entries and notes matter.
        std::map<DuplicateMember, QString> paths;
        for (const FileOnDisk &file : group.going)
            paths[file.member] = file.path;
        if (!m_copies.contains(number)) {
            for (const auto &[member, path] : paths)
                m_lastCopies.insert(member);
        }
        for (const DuplicateMember &member : group.chosen) {
            if (!m_lastCopies.contains(member))
                addFile(*group.any, member, paths[member], notes);
        }
    }
}

void ChosenDuplicates::addFile(const VextalItemDuplicate &anyOfGroup, const DuplicateMember &member,
    const QString &path, NotesInCatalogs &notes)
{
    const std::vector<DuplicateMember> entries = anyOfGroup.entriesOf(member);
    // The index is taken before the file is added, so it's that of the new element. All entries of
    // a file share one File and thus one verdict. Nothing may be removed from m_files or reordered
    // while these indexes are in use.
    for (const DuplicateMember &entry : entries)
        m_fileOf[entry] = m_files.size();
    m_files.push_back({entries, path, notes.of(entries), anyOfGroup.groupNumber()});
}

std::vector<DuplicateMember> ChosenDuplicates::furtherEntries() const
{
    std::vector<DuplicateMember> further;
    // Skips the first entry of each file, which requires that every file has at least one.
    for (const File &file : m_files)
        further.insert(further.end(), file.entries.begin() + 1, file.entries.end());
    return further;
}

// Can be called from any thread.
ChosenDuplicates::Fate ChosenDuplicates::fateOf(File &file, const std::function<bool(quint64)> &goesOn) const
{
    file.comparedWith.clear();
    // If the file no longer exists, only its entries are removed.
    const bool isThere = !file.path.isNull() && feFileExists(file.path);
    CopyNotes missing = file.notes;
    if (isThere)
        missing.merge(notesOnDisk(file.path));
    // A file that no longer exists needs no copy of its bytes, so only its notes have to be found
    // elsewhere.
    bool hasCopy = !isThere;
    const auto copies = m_copies.find(file.group);
    for (size_t i = 0; copies != m_copies.end() && i < copies->second.size(); ++i) {
        const Copy &copy = copies->second[i];
        CopyNotes notes = copy.notes;
        notes.merge(notesOnDisk(copy.path));
        const auto isMissing = [&](const QString &note) { return missing.contains(note); };
        // Once the bytes have been found, a further copy is only read if it adds a missing note.
        // Example: the file has notes A and B. The first copy has A, so B is still missing. A
        // second one without B is skipped, and a third one with B is compared and completes the
        // set.
        if (hasCopy && std::ranges::none_of(notes, isMissing))
            continue;
        if (isThere && !feHasCopy(file.path, copy.path, goesOn, &file.comparedWith))
            continue;
        hasCopy = true;
        std::erase_if(missing, [&](const QString &note) { return notes.contains(note); });
        if (missing.empty())
            return Fate::Goes;
    }
    // Having no copy outranks having extra notes. Goes is only reached here by a file that no
    // longer exists and has no notes, because otherwise the loop returns as soon as nothing is
    // missing.
    return !hasCopy ? Fate::HasNoCopy : missing.empty() ? Fate::Goes : Fate::HasMoreThanCopies;
}

bool ChosenDuplicates::mayGo(const DuplicateMember &entry, PanelProgress &progress)
{
    const auto found = m_fileOf.find(entry);
    // Also true for lastCopies(), which have no File of their own. Callers must leave those out
    // themselves.
    if (found == m_fileOf.end())
        return true;
    File &file = m_files[found->second];
    if (file.fate != Fate::Unknown)
        return file.fate == Fate::Goes;

    const auto compare = [&](Progress &) {
        // At least 1, so that an empty file doesn't lead to a division by zero. Comparing with
        // several copies can read more than this size, so the part shown is capped at 1.
        const quint64 size = std::max<quint64>(
            1, fePathIsFolder(file.path) ? feGetFolderSize(file.path, true) : feGetFileSize(file.path));
        quint64 read = 0;
        progress.setItemName(QFileInfo(file.path).fileName());
        return int(fateOf(file, [&](quint64 moreBytes) {
            read += moreBytes;
            progress.setPartOfNext(std::min(double(read) / double(size), 1.0));
            return !progress.isCancelled();
        }));
    };
    progress.setCaption(Text::ComparingWithCopies());
    const auto fate = Fate(runJob(progress, compare, {unnoticed}));
    // The fate stays Unknown after a stop, so a later call compares the file again.
    if (progress.isCancelled())
        return false;
    if (fate == Fate::Goes)
        file.fate = fate;
    else
        keep(file, fate);
    return fate == Fate::Goes;
}

// Example: a and b are selected, and both differ from the unselected c. Once a is kept, b is
// compared with a as well and may go if they match.
void ChosenDuplicates::keep(File &file, Fate fate)
{
    file.fate = fate;
    if (!file.path.isNull() && !isInTrash(file.path)) // it's a copy for other files of the group
        m_copies[file.group].push_back({file.path, file.notes});
}

bool ChosenDuplicates::copiesRemain(const DuplicateMember &entry, PanelProgress &progress)
{
    const auto found = m_fileOf.find(entry);
    if (found == m_fileOf.end())
        return true;
    File &file = m_files[found->second];
    const ItemsOnDisk copies = std::exchange(file.comparedWith, {}); // folders may have millions
    const auto look = [&](Progress &) { return int(feAreAsBefore(copies)); };
    const bool remain = runJob(progress, look, {unnoticed});
    // keep() lists the file as a copy again, which is only true once the caller has restored it.
    if (!remain)
        keep(file, Fate::HasNoCopy);
    return remain;
}

void ChosenDuplicates::expectAgain(const ItemList &items)
{
    // Former IDs may belong to other items now, so the files are found again by path. Items that
    // match no path get no entry, and mayGo() lets them pass.
    m_fileOf.clear();
    QHash<QString, size_t> files;
    for (size_t i = 0; i < m_files.size(); ++i) {
        m_files[i].fate = Fate::Unknown;
        if (!m_files[i].path.isNull())
            files.insert(m_files[i].path, i);
    }
    if (files.isEmpty())
        return; // finding out where a million items are takes long
    for (const ItemRef &item : items) {
        // File::path has its links resolved, so the item's path must be resolved too before they
        // can match.
        const auto file = files.constFind(feRealPath(item->currentPath(false)));
        if (file != files.cend())
            m_fileOf[{RealItem(*item).catID, RealItem(*item).catItemID}] = *file;
    }
}

ChosenDuplicates::Kept ChosenDuplicates::kept() const
{
    // Counts files, not entries: a file listed in three catalogs counts once. Files in
    // lastCopies() aren't included.
    const auto count = [&](Fate fate) { return quint64(std::ranges::count(m_files, fate, &File::fate)); };
    return {count(Fate::HasNoCopy), count(Fate::HasMoreThanCopies)};
}

// If there is no file, isAsCatalogued is false, so this returns null. Items in archives aren't
// excluded here, unlike in thoseThatCanGo().
QString pathOfCopy(const DuplicateMember &member)
{
    const FileOnDisk file = look(member);
    return file.isAsCatalogued && !file.isInTrash ? file.path : QString();
}
