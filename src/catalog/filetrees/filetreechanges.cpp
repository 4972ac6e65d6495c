// The functions of FileTree that change files and groups.
#include "catalog/filetrees/filetree.h"
#include "catalog/filetrees/filetrees.texts.h"

#include "catalog/database/database.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/files/trash.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"
#include "platform/files/hangingservers.h"

#include <QDir>
#include <QFileInfo>
#include <cerrno>

// Names can come from people, files or the metadata of photos. Make sure that the file isn't hidden, stays in
// its folder, and has room for a number after its name.
QString FileTree::diskName(const QString &name, bool isGroup) const
{
    constexpr qsizetype longestFileName = 255, longestNumber = 5;
    // The limit counts bytes of UTF-8, not characters. An extension of 10 bytes leaves 255 - 5 -
    // 10 - 1 = 239 bytes for the name. Groups get the same limit, although they have no extension.
    const qsizetype room = longestFileName - longestNumber - qsizetype(strlen(m_kind.extension)) - 1;
    QString safe = name;
    safe.removeIf([](QChar c) { return c.category() == QChar::Other_Control; });
    // Each ':' is replaced before feColonNameForString() runs, so a ':' in its result stays.
    // Trimming comes before the check for a leading dot: " .Trip" becomes ".Trip" and then
    // "-Trip".
    safe = feColonNameForString(safe.replace(':', ';')).trimmed();
    safe = QString::fromUtf8(cutUtf8(safe.toUtf8(), room));
    if (safe.startsWith('.'))
        safe.front() = '-';
    // The parentheses choose a function, which is then called. A name made only of spaces or
    // control characters ends up here.
    return safe.isEmpty() ? (isGroup ? Text::NewGroup : m_kind.newFile)() : safe;
}

// The last step of addGroup() and addFile(). A Result is true if it holds an error, so the file ID
// is only read if the item could be made.
Result FileTree::finishAdding(Result result, const QString &path, Entry entry, pmrToken *added)
{
    platform::FileId file;
    if (!result)
        result = fileResult(platform::fileId(fileSystemPath(path), &file));
    if (result)
        return result;
    // The name comes from the path, because the unique name on disk can differ from the one that
    // was asked for.
    entry.fileName = path.sliced(path.lastIndexOf('/') + 1);
    takeFile(entry, file, true);
    *added = tokenOf(entry);
    return Result::Ok;
}

// Shared by take() and await(), which differ only in how they get the lock. If the tree has a turn
// already, a nested one doesn't ask for the lock again.
Result FileTree::OwnTurn::start(const std::function<Result(const QByteArray &lock)> &take)
{
    const QByteArray folder = fileSystemPath(m_tree.baseFolder(false));
    // If the lock can't be made, the folder is missing or write-protected, and nobody else changes it either.
    if (!m_isTaken && m_tree.m_turns == 0 && !folder.isNull()
        && take(folder + "/.tavrolind.lock") == Result::Busy)
        return Result::Busy;
    // std::exchange() returns the former value, so this adds 1 at the first start and 0 later. One
    // OwnTurn is counted once, however often it is started.
    m_tree.m_turns += !std::exchange(m_isTaken, true);
    return Result::Ok;
}

Result FileTree::OwnTurn::take(std::chrono::milliseconds patience)
{
    return start([&](const QByteArray &lock) { return m_turn.take(lock, patience); });
}

Result FileTree::OwnTurn::await()
{
    const QString folder = m_tree.baseFolder(false), database = CatalogFolders::singleton().databasePath();
    // The added '/' keeps "/Data2/Albums" from counting as a folder inside "/Data".
    const bool isInDatabase = !database.isNull() && folder.startsWith(database + '/');
    // This must come before start(), which uses a lock file on the same server.
    if (!awaitHangingServer(isInDatabase ? database : folder)) // the panel names the one that people chose
        return ETIMEDOUT;
    return start([&](const QByteArray &lock) { return m_turn.await(lock); });
}

// Returns null if the base folder is missing and can't be made. Its disk may come back, so the tree keeps it.
QString FileTree::folderForAdding(quint32 group)
{
    const QString folder = baseFolder(true);
    if (folder.isNull())
        return {};
    m_baseFolder = folder;
    return pathOfGroup(group);
}

Result FileTree::addGroup(const QString &name, quint32 group, pmrToken *added)
{
    OwnTurn turn(*this);
    if (const Result error = turn.await())
        return error;
    const QString folder = folderForAdding(group);
    if (folder.isNull())
        return VXCoreDatabase::whyNoInfoFolder();
    // The name is chosen during the turn, so that others who respect the lock can't take it before
    // the folder exists.
    const QString path = folder + '/' + feGetUniqueFolderName(folder, diskName(name, true));
    // mkdir() only tells whether it worked, so each failure is reported as a missing permission. A
    // volume that may not be changed now counts as a timeout, and mkdir() isn't tried.
    const Result result = !platform::mayChange(fileSystemPath(path)) ? Result(ETIMEDOUT)
        : QDir().mkdir(path)                                         ? Result(Result::Ok)
                                                                     : Result(Result::WritePermission);
    return finishAdding(result, path, {.parent = group, .isGroup = true}, added);
}

Result FileTree::addFile(const QString &name, QByteArrayView content, quint32 group, pmrToken *added)
{
    OwnTurn turn(*this);
    if (const Result error = turn.await())
        return error;
    const QString folder = folderForAdding(group);
    if (folder.isNull())
        return VXCoreDatabase::whyNoInfoFolder();
    const QString path = folder + '/' + feGetUniqueFileName(folder, diskName(name, false), m_kind.extension);
    return finishAdding(feSaveFileItself(path, content, false), path, {.parent = group}, added);
}

bool FileTree::isReadable(const QByteArray &text) const
{
    // Removes the label on trial and drops the result. It is null only if the root tag is missing
    // before the contents.
    return !m_kind.values.replaced(text, labelTag, {}).isNull();
}

Result FileTree::addCopy(const QString &file, quint32 group, pmrToken *added)
{
    const QString inside = m_baseFolder + '/';
    if (!m_baseFolder.isEmpty() && file.startsWith(inside)) {
        // A file that the tree knows already isn't copied; the caller gets its existing token.
        // With the base folder "/A", the path "/A/B/c.x" is looked up as "B/c.x", and 0 means
        // unknown.
        if (const quint32 known = findPath(file.sliced(inside.size()))) {
            *added = tokenOfFile(known);
            return Result::Ok;
        }
    }
    QByteArray text;
    if (const int error = feLoadFile(file, &text, largestFile))
        return error;
    // The text is checked before anything is written, so unreadable files don't enter the tree.
    // This needs no turn, because addFile() takes one.
    return isReadable(text) ? addFile(QFileInfo(file).completeBaseName(), text, group, added)
                            : Result(Result::BadParameter);
}

pmrToken FileTree::childNamed(const QString &name, bool isGroup, quint32 group) const
{
    // Names are compared in the form they have on disk, so searching for ".Trip" finds "-Trip".
    const QString wanted = diskName(name, isGroup);
    for (const Entry &entry : entriesIn(group)) {
        if (entry.isGroup != isGroup)
            continue;
        const QString &fileName = entry.fileName;
        // Only the last dot starts the extension: "a.b.x" is compared as "a.b". File names in the
        // tree must contain a dot, because first() doesn't accept -1.
        const QString itsName = isGroup ? fileName : fileName.first(fileName.lastIndexOf('.'));
        if (itsName.compare(wanted, Qt::CaseInsensitive) == 0)
            return tokenOf(entry);
    }
    return {};
}

Result FileTree::rename(const pmrToken &item, const QString &newName)
{
    OwnTurn turn(*this);
    if (const Result error = turn.await())
        return error;
    std::optional<Entry> entry = find(item);
    if (!entry)
        return Result::Failed;
    const QString path = pathOf(*entry), oldName = entry->fileName;
    // The new name comes without an extension, so the old one is kept: "Trip.x" renamed to "Rome"
    // becomes "Rome.x".
    const QString extension = entry->isGroup ? QString() : oldName.sliced(oldName.lastIndexOf('.'));
    entry->fileName = diskName(newName, entry->isGroup) + extension;
    if (entry->fileName == oldName)
        return Result::Ok;
    // `entry` is a copy with the new name, while `path` was taken before the change. The tree is
    // only updated after the move has worked, so an error leaves it as it was.
    if (const Result error = feMoveItem(path, pathOf(*entry)))
        return error;
    store(*entry);
    announce(Notify::ItemRenamed, item);
    return Result::Ok;
}

bool FileTree::canMove(const pmrToken &item, quint32 group) const
{
    const std::optional<Entry> entry = find(item);
    if (!entry || entry->parent == group || pathOfGroup(group).isNull())
        return false;
    // Walks from the target up to the root, so that a group can't be moved into itself. If group 3
    // is to move into 7, whose parent is 3, the second step finds it. Files skip the loop.
    for (quint32 at = group; entry->isGroup && at != 0; at = parent({m_kind.groupClass, at, 0}).catID) {
        if (at == entry->id)
            return false;
    }
    return true;
}

Result FileTree::move(const pmrToken &item, quint32 group)
{
    OwnTurn turn(*this);
    if (const Result error = turn.await())
        return error;
    // Checked once the turn has begun, as the wait can be long. It also ensures that find() below
    // returns an entry.
    if (!canMove(item, group))
        return Result::BadParameter;
    Entry entry = *find(item);
    const QString path = pathOf(entry);
    entry.parent = group;
    if (const Result error = feMoveItem(path, pathOf(entry)))
        return error;
    store(entry);
    announce(Notify::ItemMoved, item);
    return Result::Ok;
}

Result FileTree::remove(const pmrToken &item, TrashedItem *trashed)
{
    OwnTurn turn(*this);
    if (const Result error = turn.await())
        return error;
    const std::optional<Entry> entry = find(item);
    if (!entry)
        return Result::Failed;
    // The paths must be collected before forget() drops the entry. They let expect() give
    // everything inside a restored group its former ID.
    QHash<QString, quint32> inside;
    for (const Entry &one : entry->isGroup ? below(entry->id) : std::vector<Entry>())
        inside.insert(pathOf(one), one.id);
    if (const Result error = moveToTrash(pathOf(*entry), trashed))
        return error;
    m_removed.insert(entry->id, inside);
    forget(*entry);
    announce(Notify::ItemDeleted, item);
    return Result::Ok;
}

// Call this before takeIn() when an item returns from the trash. It notes which former ID belongs
// to which path, for the item and what was inside. take() also ends the record in `m_removed`.
void FileTree::expect(const QString &path, quint32 formerID)
{
    m_isBack.insert(m_removed.take(formerID));
    m_isBack.insert(path, formerID);
}

pmrToken FileTree::takeIn(const QString &path)
{
    refresh();
    // The expected paths only count for this one refresh; a later file at the same path must not
    // get an old ID.
    m_isBack.clear();
    for (const Entry &entry : below(0)) {
        if (pathOf(entry) == path)
            return tokenOf(entry);
    }
    return {};
}

Result FileTree::setLabel(const pmrToken &file, int label)
{
    // 0 means no label and gives an empty value, which removes the element.
    return setValues(file, {{labelTag, label ? QByteArray::number(label) : QByteArray()}});
}

Result FileTree::setValues(const pmrToken &file, const Values &values)
{
    OwnTurn turn(*this);
    if (const Result error = turn.await())
        return error;
    std::optional<Entry> entry = find(file);
    if (!entry || entry->isGroup)
        return Result::Failed;
    QByteArray before;
    if (const int error = feLoadFile(pathOf(*entry), &before, largestFile))
        return error;
    // All values are changed in memory first, so if one fails, the file stays untouched.
    QByteArray text = before;
    for (const auto &[tag, value] : values) {
        // A missing value is null, which equals an empty one, so removing what isn't there changes
        // nothing.
        if (m_kind.values.find(text, tag) != value)
            text = m_kind.values.replaced(text, tag, value);
        if (text.isNull())
            return Result::BadParameter; // leave unknown contents alone
    }
    if (text == before)
        return Result::Ok;
    if (const Result error = replaceFile(file, text))
        return error;
    // replaceFile() has stored a new file ID. Storing the older copy would bring back the former
    // one.
    entry = find(file);
    entry->label = readLabel(pathOf(*entry)).value_or(entry->label);
    store(*entry);
    fileHasChanged(*entry);
    return Result::Ok;
}

// Takes no turn itself; setValues() calls it during its own.
Result FileTree::replaceFile(const pmrToken &file, QByteArrayView content)
{
    const std::optional<Entry> entry = find(file);
    if (!entry || entry->isGroup)
        return Result::Failed;
    platform::FileId written;
    const Result error = writeFile(pathOf(*entry), content, &written);
    // Without the new ID, lookAgain() would see the tree's own writing as a change and take the
    // file in again.
    if (!error)
        noteWritten(file, written);
    return error;
}

Result FileTree::writeFile(const QString &path, QByteArrayView content, platform::FileId *written)
{
    const Result error = feSaveFileItself(path, content, true);
    if (!error)
        platform::fileId(fileSystemPath(path), written);
    return error;
}

void FileTree::noteWritten(const pmrToken &file, const platform::FileId &written)
{
    if (std::optional<Entry> entry = find(file)) {
        entry->file = written;
        store(*entry);
    }
}

bool FileTree::hasLostItsName(const pmrToken &file) const
{
    const std::optional<Entry> entry = find(file);
    platform::FileId now;
    const int error = entry ? platform::currentFileId(fileSystemPath(pathOf(*entry)), &now) : 0;
    // Only ENOENT proves that the name is gone. Other errors, and tokens without an entry, give
    // false. If the file can be reached, a different ID means that another file has the name.
    return error ? error == ENOENT : entry && now != entry->file;
}

Result FileTree::lookAgain(const pmrToken &file)
{
    std::optional<Entry> entry = find(file);
    platform::FileId now;
    if (!entry)
        return Result::DeletedMeanwhile;
    if (const int error = platform::currentFileId(fileSystemPath(pathOf(*entry)), &now))
        return fileResult(error);
    if (now != entry->file)
        takeFile(*entry, now, true);
    return Result::Ok;
}
