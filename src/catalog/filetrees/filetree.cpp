/*
 * Keeps a table of the groups and files below a base folder and updates it when the folder changes
 * on disk. load() fills the table from nothing, whereas refresh() walks the folders again and
 * keeps the IDs of known entries. In each folder, readFolder() first follows renamed and moved
 * entries, then takes in what is there, and returns the entries it didn't find. refresh() removes
 * these only after the whole walk, because a file missing in one folder may turn up in another.
 * The table is shared between threads, so its mutex is held briefly and released before the disk
 * is asked or anything is announced.
 */
#include "catalog/filetrees/filetree.h"

#include "catalog/filetrees/filetreeitem.h"
#include "catalog/library/folderentries.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/folderplace.h"
#include "core/base/notifications.h"
#include "core/base/patientlook.h"
#include "core/base/runloop.h"
#include "core/files/fileengine.h"
#include "core/text/stringutils.h"
#include "platform/files/patientquestions.h"

#include <cerrno>

namespace {

// The trees by the classes of their items. Filled when the program starts.
QHash<quint32, FileTree *> &trees()
{
    // Created on first use, so a tree can register itself while the program's static objects are
    // still being constructed.
    static QHash<quint32, FileTree *> byClass;
    return byClass;
}

ItemRef makeItem(const pmrToken &token, const ItemRef &parent)
{
    return std::make_shared<FileTreeItem>(token, parent);
}

}

FileTree::FileTree(const FileTreeKind &kind)
    : m_kind(kind)
{
    for (const quint32 itemClass : {kind.rootClass, kind.groupClass, kind.fileClass}) {
        trees().insert(itemClass, this);
        VextalItem::registerKind(itemClass, makeItem);
    }
    Notifications::center().observe(Notify::DatabaseLoaded, this, [this] { load(); });
    // The server may have been hanging while the database was opened.
    Notifications::center().observe(Notify::MountsChanged, this, [this] {
        // An empty top means that the first attempt may have found nothing, so start over.
        // Otherwise, only refresh, because load() would give all items new IDs.
        if (entriesIn(0).isEmpty() && !m_baseFolder.isNull()) {
            load();
        } else if (m_hasUnread) {
            refresh();
            hasLoaded();
        }
    });
    constexpr double secondsBetweenLooks = 30;
    RunLoop::every(secondsBetweenLooks, this, [this] {
        // Checked each time, so a change of the setting takes effect at the next look.
        if (Prefs::coreSync.get())
            refreshOnceItAnswers();
    });
}

FileTree::~FileTree()
{
    // Undoes both registrations, so that of() can't return a destroyed tree.
    for (const quint32 itemClass : {m_kind.rootClass, m_kind.groupClass, m_kind.fileClass}) {
        trees().remove(itemClass);
        VextalItem::registerKind(itemClass, nullptr);
    }
}

FileTree *FileTree::of(quint32 itemClass)
{
    return trees().value(itemClass);
}

void FileTree::load()
{
    // Comes before the table is cleared, so subclasses can still look up the old entries.
    willLoad();
    m_baseFolder = baseFolder(false);
    // A look that still waits for the former folder must not block looks at the new one. m_lastID,
    // however, isn't reset, so old IDs don't come back for other items.
    m_isWaiting = false;
    {
        const std::lock_guard lock(m_mutex);
        m_entries.clear();
    }
    m_hasUnread = false;
    readFolder(0, false);
    hasLoaded();
}

void FileTree::refreshOnceItAnswers()
{
    // Sets the flag and leaves if it was already set, so looks don't pile up while a server hangs.
    // Without a base folder, the flag stays as it is.
    if (m_baseFolder.isNull() || std::exchange(m_isWaiting, true))
        return;
    // Captures a copy of the path, because load() may change m_baseFolder while this waits.
    const auto look = [folder = fileSystemPath(m_baseFolder)] {
        platform::awaitAnswerOf(folder);
        return true;
    };
    lookPatiently(this, look, [this](bool) {
        m_isWaiting = false;
        refresh();
    });
}

void FileTree::refresh()
{
    // readFolder() sets this again if a folder still doesn't answer.
    m_hasUnread = false;
    for (const Entry &missing : readFolder(0, true)) {
        // The table may have changed since the entry was found missing. If file 7 was missing in
        // group 3 and later found in group 5, its parent is now 5 and it stays. Entries that went
        // with their group are no longer found here.
        const std::optional<Entry> now = find(tokenOf(missing));
        if (!now || now->parent != missing.parent || now->fileName != missing.fileName)
            continue; // it was found in its new place
        forget(missing);
        announce(Notify::ItemDeleted, tokenOf(missing));
    }
}

// Returns copies, so callers can walk them while the table changes and without holding the mutex.
QHash<QString, FileTree::Entry> FileTree::entriesIn(quint32 group) const
{
    QHash<QString, Entry> entries;
    const std::lock_guard lock(m_mutex);
    for (const Entry &entry : m_entries) {
        if (entry.parent == group)
            entries.insert(entry.fileName, entry);
    }
    return entries;
}

// A renamed file keeps its size and date, and saving changes them.
static bool isUnchanged(const platform::FileId &before, const platform::FileId &now)
{
    return before.size == now.size && before.modified == now.modified;
}

// Finds the entry that somebody has renamed or moved, so that windows can keep it open.
std::optional<FileTree::Entry> FileTree::findMoved(const QString &newName, const platform::FileId &file) const
{
    // Candidates are copied under the lock and checked after it, because pathOf() takes the same
    // mutex. Folders are also compared by identity, because their date changes with their
    // contents.
    std::vector<Entry> alike;
    {
        const std::lock_guard lock(m_mutex);
        std::ranges::copy_if(m_entries, std::back_inserter(alike), [&](const Entry &entry) {
            return entry.isGroup == file.isFolder()
                && (isUnchanged(entry.file, file) || (entry.isGroup && isSameFolder(entry.file, file)));
        });
    }
    // The same size and date aren't enough, because a copy has them too. If "A" was copied to "B",
    // "A" is still in its place, so "B" is a new file.
    const auto hasLeft = [&](const Entry &entry) {
        platform::FileId found;
        const int error = platform::currentFileId(fileSystemPath(pathOf(entry)), &found);
        // Only ENOENT proves that the file has left. After any other error, such as a timeout, the
        // entry stays where it is.
        if (error)
            return error == ENOENT;
        // On many shares, case doesn't matter, so the old spelling still leads to the file.
        const bool isRespelled =
            found.sameFile(file) && entry.fileName.compare(newName, Qt::CaseInsensitive) == 0;
        return isRespelled || (!entry.isGroup && !isUnchanged(entry.file, found)); // another has its old name
    };
    const auto moved = std::ranges::find_if(alike, hasLeft);
    return moved == alike.end() ? std::nullopt : std::optional(*moved);
}

// Finds the entry that somebody has renamed and then changed, so its size and date are new.
std::optional<FileTree::Entry> FileTree::findEarlierVersion(
    const QHash<QString, Entry> &missing, const QString &path) const
{
    // Looks only among the missing entries of one group, so a file that was both changed and moved
    // to another group isn't recognized here.
    const auto earlier = std::ranges::find_if(
        missing, [&](const Entry &entry) { return !entry.isGroup && isVersionOf(entry.id, path); });
    return earlier == missing.end() ? std::nullopt : std::optional(*earlier);
}

// Gives moved entries their new places and returns them by name. This comes before all else: otherwise, an
// entry would take a new file that has got its old name.
QHash<QString, FileTree::Entry> FileTree::followMoves(
    quint32 group, const std::vector<platform::FolderItem> &items, QHash<QString, Entry> &known)
{
    // `missing` keeps the known entries whose names are no longer in the folder.
    QHash<QString, Entry> moved, missing = known;
    for (const platform::FolderItem &item : items)
        missing.remove(entryName(item));
    const auto take = [&](const std::optional<Entry> &found, const Entry &place) {
        if (!found)
            return;
        // Frees the old name, so the entry is neither reported as missing nor matched a second
        // time.
        if (found->parent == group) {
            known.remove(found->fileName);
            missing.remove(found->fileName);
        }
        moved.insert(place.fileName, follow(*found, place));
    };
    std::vector<Entry> added;
    for (const platform::FolderItem &item : items) {
        const Entry place = {.parent = group, .isGroup = item.file.isFolder(), .fileName = entryName(item)};
        const auto old = known.constFind(place.fileName);
        const bool isNew = old == known.constEnd() || old->isGroup != place.isGroup;
        // A known name can also lead to another file now. If "A" was deleted and "B" renamed to
        // "A", the entry of "B" follows to that name, while the old entry of "A" stays in `known`
        // and is later reported as missing.
        if (isNew || (!place.isGroup && !isUnchanged(old->file, item.file)))
            take(findMoved(place.fileName, item.file), place);
        if (isNew && !place.isGroup && !moved.contains(place.fileName))
            added.push_back(place);
    }
    // Waits until all items were compared by size and date, because these matches are more certain
    // and take their entries out of `missing`.
    for (const Entry &place : added)
        take(findEarlierVersion(missing, pathOf(place)), place);
    return moved;
}

// Returns the entries that are no longer in their place. Ignores links, because they can lead anywhere, even
// back to a parent folder.
std::vector<FileTree::Entry> FileTree::readFolder(quint32 group, bool announces)
{
    const QString folder = pathOfGroup(group);
    std::vector<platform::FolderItem> items;
    if (const int error = folder.isNull() ? ENOENT : platform::listFolder(fileSystemPath(folder), &items)) {
        // Only a timeout is remembered, so that the folder is read again when mounts change.
        m_hasUnread = m_hasUnread || error == ETIMEDOUT;
        return {}; // keep the entries, because the folder may come back
    }
    std::erase_if(items, [this](const platform::FolderItem &item) {
        const QString name = entryName(item);
        const bool isOurs = item.file.isFolder() || (item.file.isRegular() && isOurFile(name));
        return name.isNull() || item.isLink || !isOurs;
    });
    QHash<QString, Entry> known = entriesIn(group);
    const auto moved = announces ? followMoves(group, items, known) : QHash<QString, Entry>();
    // While a subfolder was read, an entry from `known` may already have moved into it.
    const auto isStillHere = [&](const Entry &entry) {
        const std::optional<Entry> now = find(tokenOf(entry));
        return now && now->parent == group;
    };
    std::vector<Entry> missing;
    // Groups come first. A file may have been moved into one, and a new file may have its old name.
    std::ranges::stable_partition(items, [](const auto &item) { return item.file.isFolder(); });
    for (const platform::FolderItem &item : items) {
        const QString name = entryName(item);
        const bool isGroup = item.file.isFolder();
        // Without a moved or known entry, the ID stays 0, which tells takeFile() that the item is
        // new. A folder that has replaced a file of the same name is new as well, and the file's
        // entry stays in `known`.
        Entry entry = {.parent = group, .isGroup = isGroup, .fileName = name};
        if (const auto here = moved.constFind(name); here != moved.constEnd())
            entry = *here;
        else if (const auto old = known.constFind(name);
                 old != known.constEnd() && old->isGroup == isGroup && isStillHere(*old))
            entry = known.take(name);
        takeFile(entry, item.file, announces);
        // Must come after takeFile(), which gives the group its ID and stores it; otherwise, its
        // path couldn't be found.
        if (isGroup)
            std::ranges::move(readFolder(entry.id, announces), std::back_inserter(missing));
    }
    // Can include entries that have moved elsewhere. refresh() sorts these out.
    missing.insert(missing.end(), known.cbegin(), known.cend());
    return missing;
}

// Gives the entry its new place.
FileTree::Entry FileTree::follow(Entry entry, const Entry &place)
{
    // If both the group and the name have changed, this counts as a move.
    const bool isRenamed = entry.parent == place.parent;
    entry.parent = place.parent;
    entry.fileName = place.fileName;
    // Stored before it's announced, so observers already find the new place.
    store(entry);
    announce(isRenamed ? Notify::ItemRenamed : Notify::ItemMoved, tokenOf(entry));
    return entry;
}

void FileTree::takeFile(Entry &entry, const platform::FileId &file, bool announces)
{
    // A new entry's file state is still empty, so a new file normally counts as changed and its
    // label is read. Groups never do.
    const bool isNew = entry.id == 0, hasChanged = !entry.isGroup && entry.file != file;
    const int labelBefore = entry.label;
    // An item that is back from the Trash gets its former ID; 0 means that there is none for this
    // path. Other new items get the next number, starting with 1, because 0 is the base folder.
    if (const quint32 formerID = isNew && !m_isBack.isEmpty() ? m_isBack.value(pathOf(entry)) : 0)
        entry.id = formerID;
    else if (isNew)
        entry.id = ++m_lastID;
    entry.file = file;
    // Unchanged files aren't opened, so a refresh without changes reads no contents.
    if (const std::optional<int> label = hasChanged ? readLabel(pathOf(entry)) : entry.label) {
        entry.label = *label;
    } else {
        entry.file = {}; // so that it's read again
        m_hasUnread = true;
    }
    // Must come before the calls below, so that subclasses and observers find the entry in the
    // table.
    store(entry);
    if (hasChanged)
        fileHasChanged(entry);
    if (announces && isNew)
        announce(Notify::ItemAdded, tokenOf(entry));
    else if (announces && entry.label != labelBefore)
        announce(Notify::LabelChanged, tokenOf(entry));
}

void FileTree::store(const Entry &entry)
{
    const std::lock_guard lock(m_mutex);
    m_entries.insert(entry.id, entry);
}

void FileTree::forget(const Entry &entry)
{
    // Collected before anything is removed, because below() finds the contents through the table.
    std::vector<Entry> entries = entry.isGroup ? below(entry.id) : std::vector<Entry>();
    entries.push_back(entry);
    {
        const std::lock_guard lock(m_mutex);
        for (const Entry &one : entries)
            m_entries.remove(one.id);
    }
    // Called without the lock. The mutex isn't recursive, so a subclass that looks something up
    // here would otherwise wait forever.
    for (const Entry &one : entries)
        wasForgotten(one);
}

pmrToken FileTree::tokenOf(const Entry &entry) const
{
    return {entry.isGroup ? m_kind.groupClass : m_kind.fileClass, entry.id, 0};
}

std::optional<FileTree::Entry> FileTree::find(const pmrToken &item) const
{
    const std::lock_guard lock(m_mutex);
    const auto entry = m_entries.constFind(item.catID);
    // Groups and files share one series of numbers, so the class must match too: a group's token
    // with the ID of a file finds nothing.
    if (entry == m_entries.constEnd() || tokenOf(*entry) != item)
        return {};
    return *entry;
}

QString FileTree::nameOf(const Entry &entry) const
{
    const QString &name = entry.fileName;
    // Cuts off only the last extension, so "Trip.old.ext" becomes "Trip.old". This needs a dot in
    // the name, which isOurFile() ensures for files found by readFolder().
    return feDisplayStringForColonName(entry.isGroup ? name : name.first(name.lastIndexOf('.')));
}

QString FileTree::name(const pmrToken &item) const
{
    const std::optional<Entry> entry = find(item);
    return entry ? nameOf(*entry) : QString();
}

QString FileTree::pathOfGroup(quint32 group) const
{
    return path(group ? pmrToken{m_kind.groupClass, group, 0} : pmrToken{m_kind.rootClass, 0, 0});
}

QString FileTree::pathOf(const Entry &entry) const
{
    // pathOfGroup(), path() and this function call each other up to group 0. A file "Trip.ext" in
    // the group "Summer" gives "/base/Summer/Trip.ext". If a group on the way is gone, the result
    // is null.
    const QString folder = pathOfGroup(entry.parent);
    return folder.isNull() ? QString() : folder + '/' + entry.fileName;
}

QString FileTree::path(const pmrToken &item) const
{
    if (item.theClass == m_kind.rootClass)
        return m_baseFolder;
    const std::optional<Entry> entry = find(item);
    return entry ? pathOf(*entry) : QString();
}

pmrToken FileTree::parent(const pmrToken &item) const
{
    const std::optional<Entry> entry = find(item);
    if (!entry)
        return {};
    return entry->parent ? pmrToken{m_kind.groupClass, entry->parent, 0} : pmrToken{m_kind.rootClass, 0, 0};
}

ItemList FileTree::children(const ItemRef &group) const
{
    std::vector<std::pair<QString, pmrToken>> children;
    for (const Entry &entry : entriesIn(group->itemID()))
        children.emplace_back(nameOf(entry), tokenOf(entry));
    // A group and a file can have the same display name. The ID then decides, because the order of
    // the hash isn't fixed.
    std::ranges::sort(children, [](const auto &a, const auto &b) {
        const int order = compareNaturalOrder(a.first, b.first);
        return order ? order < 0 : a.second.catID < b.second.catID;
    });
    ItemList items;
    for (const auto &[name, token] : children)
        items << VextalItem::itemWithPMRToken(token, group);
    return items;
}

std::vector<FileTree::Entry> FileTree::below(quint32 group) const
{
    std::vector<Entry> found;
    for (const Entry &entry : entriesIn(group)) {
        found.push_back(entry);
        if (entry.isGroup)
            std::ranges::move(below(entry.id), std::back_inserter(found));
    }
    return found;
}

quint32 FileTree::findFile(const QString &name) const
{
    const QStringList path = name.split('/');
    pmrToken at{m_kind.rootClass, 0, 0};
    // All parts except the last must be groups. For "Summer/Trip", this looks for the group
    // "Summer" at the top, then for the file "Trip" in it.
    for (qsizetype i = 0; i < path.size() && !at.isNull(); ++i)
        at = childNamed(feDisplayStringForColonName(path[i]), i + 1 < path.size(), at.catID);
    if (!at.isNull())
        return at.catID;
    // Now the whole text is taken as one name, and files at any depth count.
    const QString alone = feDisplayStringForColonName(name);
    quint32 found = 0; // if there are several, always return the same one
    const std::lock_guard lock(m_mutex);
    for (const Entry &entry : m_entries) {
        if (!entry.isGroup && (found == 0 || entry.id < found)
            && nameOf(entry).compare(alone, Qt::CaseInsensitive) == 0)
            found = entry.id;
    }
    return found;
}

QString FileTree::pathInside(const pmrToken &item) const
{
    const QString whole = path(item);
    // Skips the base folder and the slash after it: with "/base", "/base/Summer/Trip.ext" becomes
    // "Summer/Trip.ext". The item must not be the root, whose path ends before that slash.
    return whole.isNull() ? whole : whole.sliced(m_baseFolder.size() + 1);
}

quint32 FileTree::findPath(const QString &inside) const
{
    quint32 at = 0;
    for (const QString &name : inside.split('/')) {
        // Compares names as they are on disk, with case and extension, unlike findFile(). An
        // unknown name gives an empty entry, whose ID is 0.
        at = entriesIn(at).value(name).id;
        if (at == 0)
            return 0;
    }
    // The path may lead to a group, which doesn't count as a file.
    return find(tokenOfFile(at)) ? at : 0;
}

bool FileTree::isOurFile(const QString &path) const
{
    // There must be something before the dot: "/a/b.ext" is accepted, "/a/.ext" isn't. A name
    // without a folder works too, because lastIndexOf() then returns -1.
    return path.endsWith('.' + QLatin1StringView(m_kind.extension), Qt::CaseInsensitive)
        && path.lastIndexOf('/') + 1 < path.lastIndexOf('.');
}

// The label is near the beginning, so read only that part. Returns nothing if the server hangs.
std::optional<int> FileTree::readLabel(const QString &path) const
{
    constexpr quint64 headSize = 1 << 16;
    constexpr int lastLabel = 15;
    int file = -1;
    // Only a timeout returns nothing, which makes takeFile() try again later. Other errors count
    // as no label, so the file isn't read again until it changes.
    if (const int opening = feOpenExistingFilePath(path, &file, false))
        return opening == ETIMEDOUT ? std::nullopt : std::optional(0);
    QByteArray head(headSize, Qt::Uninitialized);
    quint64 size = 0;
    const int error = feReadFromFile(file, 0, headSize, head.data(), &size);
    feCloseFile(file);
    const int label =
        error ? 0 : m_kind.values.find(QByteArrayView(head).first(qsizetype(size)), labelTag).toInt();
    // Values outside 0 to 15 count as no label, so 15 is kept and 16 becomes 0.
    return label < 0 || label > lastLabel ? 0 : label;
}
