/*
 * Keeps the items of albums in memory, in step with one file per album. content() reads an album
 * when it is first needed and caches it in m_contents under its ID, and lists, badges and marks
 * are answered from there. Edits of items go through change(), which takes a turn and edits a
 * copy. carryOut() writes that copy and take() puts it in the cache, so a failed edit leaves the
 * old content. A large edit runs behind a panel, and finishChange() must then come before other
 * changes to the cache.
 */
#include "organize/albums/albumsmanager.h"

#include "catalog/changes/itemchange.h"
#include "catalog/database/database.h"
#include "catalog/items/realitem.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/panelprogress.h"
#include "core/files/fileengine.h"
#include "core/preferences/pref.h"
#include "organize/albums/albums.texts.h"

#include <cerrno>
#include <future>

namespace {

constexpr char sortKeyTag[] = "sortKey", sortBackwardsTag[] = "sortBackwards";

// Stored as a path, because IDs change when the program restarts.
const Pref<QString> targetAlbumPath{"targetAlbumPath"};

const FileTreeKind albumKind = {.rootClass = ItemClass::AlbumsRoot,
    .groupClass = ItemClass::AlbumGroup,
    .fileClass = ItemClass::Album,
    .extension = "album",
    .values = {.rootTag = "VextalAlbum", .contentTag = "item"},
    .groupIcon = "AlbumGroupFolder",
    .fileIcon = "Album",
    .newFile = Text::NewAlbum,
    .filesExpand = true};

VXAlbumsManager *&current()
{
    static VXAlbumsManager *manager = nullptr;
    return manager;
}

}

VXAlbumsManager::VXAlbumsManager()
    : FileTree(albumKind)
{
    current() = this;
    observeItems();
    // Albums that couldn't be read while their server was hanging are read again.
    Notifications::center().observe(Notify::MountsChanged, this, [this] {
        // Ends a change that is still running behind a panel, which would otherwise put its copy
        // over the contents read below.
        finishChange();
        // The IDs are collected first, because removing and reading albums alters m_contents and
        // would upset the iteration.
        std::vector<quint32> unread;
        for (auto album = m_contents.cbegin(); album != m_contents.cend(); ++album) {
            if (!album->isWhole())
                unread.push_back(album.key());
        }
        for (const quint32 album : unread) {
            m_contents.remove(album);
            // The entry has just been removed, so content() reads the file again. An album that
            // still isn't whole stays silent.
            if (content(album).isWhole())
                announce(Notify::AlbumItemsChanged, tokenOfFile(album));
        }
        saveUnsaved();
    });
}

VXAlbumsManager::~VXAlbumsManager()
{
    current() = nullptr;
}

VXAlbumsManager *VXAlbumsManager::sharedManager()
{
    return current();
}

QString VXAlbumsManager::baseFolder(bool create)
{
    VXCoreDatabase *database = VXCoreDatabase::instance();
    if (!database)
        return {};
    return create ? database->sharedDatabaseInfoSubFolder("Albums")
                  : database->sharedDatabaseInfoFolder(false) + "/Albums";
}

void VXAlbumsManager::willLoad()
{
    // This must come before the clearing, because it waits for a running change and stores that
    // album in m_contents under its old ID.
    finishChange();
    m_contents.clear();
    m_unsaved.clear();
    m_followed.clear();
    m_arrived.clear();
    m_former.clear();
    // hasLoaded() finds the target again by its path, because the ID doesn't outlast the loading.
    m_target = 0;
}

void VXAlbumsManager::hasLoaded()
{
    m_target = findPath(targetAlbumPath.get());
}

void VXAlbumsManager::wasForgotten(const Entry &entry)
{
    m_contents.remove(entry.id);
}

// Announces a change only if the items differ. Often, only a label or the order was saved.
void VXAlbumsManager::fileHasChanged(const Entry &entry)
{
    finishChange();
    if (!m_contents.contains(entry.id))
        return;
    const AlbumContent::Items before = m_contents.take(entry.id).items();
    const auto &now = content(entry.id).items();
    // The sequence counts: if A, B has become B, A, this is announced. A new sort key in the head
    // leaves the references equal, and nothing is announced.
    if (!std::ranges::equal(before, now, {}, &AlbumContent::Item::reference, &AlbumContent::Item::reference))
        announce(Notify::AlbumItemsChanged, tokenOf(entry));
}

bool VXAlbumsManager::isVersionOf(quint32 album, const QString &path) const
{
    // Only an album that is already in memory can be compared, so an unread one gives false, as
    // does a file that can't be loaded.
    const auto known = m_contents.constFind(album);
    QByteArray text;
    return known != m_contents.constEnd() && !feLoadFile(path, &text, largestFile)
        && AlbumContent::decode(text).isVersionOf(*known);
}

// The reference points into m_contents, so it must not be kept across calls that may add or remove
// albums. What decode() returns is cached even if loading fails, so callers that need everything
// check isWhole().
AlbumContent &VXAlbumsManager::content(quint32 album)
{
    const auto known = m_contents.find(album);
    if (known != m_contents.end())
        return *known;
    // If somebody has exchanged two albums, this reads the other one, so the entry must know.
    lookAgain(tokenOfFile(album)).ignore("the file can't be read either");
    QByteArray text;
    feLoadFile(path(tokenOfFile(album)), &text, largestFile);
    return *m_contents.emplace(album, AlbumContent::decode(text, &m_former));
}

// Reads the file again if necessary, because its network share may have been offline the first time.
Result VXAlbumsManager::readUnlessWhole(quint32 album)
{
    if (content(album).isWhole())
        return Result::Ok;
    if (const Result error = lookAgain(tokenOfFile(album)))
        return error;
    QByteArray text;
    if (const int error = feLoadFile(path(tokenOfFile(album)), &text, largestFile))
        return error;
    // QHash::emplace replaces an existing entry, unlike std::map, so the incomplete content is
    // gone. A file that loads but can't be decoded in full gives EndOfFile.
    return m_contents.emplace(album, AlbumContent::decode(text, &m_former))->isWhole() ? Result::Ok
                                                                                       : Result::EndOfFile;
}

Result VXAlbumsManager::save(quint32 album)
{
    const Result error = replaceFile(tokenOfFile(album), content(album).encode());
    if (!error)
        content(album).wasSaved();
    return error;
}

// Another computer's update may have been loaded a moment ago, before windows hear of it. Then the IDs of the
// items that people have chosen belong to other items.
static bool haveOutdatedIDs(const std::vector<pmrToken> &items)
{
    QSet<quint32> catalogs;
    for (const pmrToken &item : items)
        catalogs.insert(item.catID);
    return std::ranges::any_of(catalogs, CatalogStorage::hasUntoldUpdate);
}

// Edits a copy, so windows can still show the album if this takes long.
struct VXAlbumsManager::Change {
    quint32 album;
    QString path;
    AlbumContent content;
    bool hasChanged = false;
    Result result = {};
    platform::FileId file = {};
};

// Static, and works on the given Change alone, so the cache isn't touched while windows read from
// it. If the IDs are outdated, nothing is written.
Result VXAlbumsManager::carryOut(Change &change, const Edit &edit, const std::vector<pmrToken> &chosen)
{
    change.hasChanged = edit(change.content);
    if (haveOutdatedIDs(chosen)) // only now is it certain which version the items were found in
        change.result = Result::UpdateOvertaken;
    else if (change.hasChanged)
        change.result = writeFile(change.path, change.content.encode(), &change.file);
    return change.result;
}

void VXAlbumsManager::take(Change &change)
{
    // The album in the cache still has its old content, so leaving here is all it takes to revert
    // a failed edit.
    if (change.result)
        return;
    if (change.hasChanged) {
        change.content.wasSaved();
        noteWritten(tokenOfFile(change.album), change.file);
    }
    m_contents.emplace(change.album, std::move(change.content));
}

// While a panel is open, updates can end, and people can quit. So whoever changes albums or m_former, or
// saves them, calls this first.
void VXAlbumsManager::finishChange()
{
    // The member is emptied before the call, so a second call does nothing and the same change is
    // never taken over twice.
    if (const auto finish = std::exchange(m_finishChange, nullptr))
        finish();
}

// Runs an edit on the newest version of an album. The order matters: collected changes and renamed
// or exchanged files are dealt with before the path and content are copied, or the edit would
// start from old references or an old path.
Result VXAlbumsManager::change(
    quint32 album, const Edit &edit, const std::vector<pmrToken> &chosen, Panel panel)
{
    OwnTurn turn(*this);
    if (const Result error = turn.take())
        return error;
    catchUp();
    if (hasLostItsName(tokenOfFile(album))) // somebody has renamed or deleted it a moment ago
        refresh();
    if (const Result error = lookAgain(tokenOfFile(album)))
        return error;
    if (const Result error = readUnlessWhole(album))
        return error;
    constexpr qsizetype alwaysQuick = 50'000;
    Change change = {album, path(tokenOfFile(album)), content(album)};
    Result result;
    // With 49,990 items in the album, adding 10 gives 50,000 and runs directly, while adding 11
    // opens the panel. Panel::Never runs directly at any size.
    if (panel == Panel::Never || change.content.items().size() + qsizetype(chosen.size()) <= alwaysQuick) {
        result = carryOut(change, edit, chosen);
        take(change);
    } else {
        std::promise<void> end;
        // Refers to local variables, so it must be cleared before this function returns. The
        // future is shared because std::function only holds what can be copied.
        m_finishChange = [&, ended = end.get_future().share()] {
            ended.wait();
            take(change);
        };
        const auto work = [&] {
            const Result done = carryOut(change, edit, chosen);
            // Comes after carryOut() has stored its result, so whoever waits sees the finished
            // Change.
            end.set_value();
            return int(done);
        };
        result = runBehindPanel(Text::ChangingAlbum, work);
        // Takes over the result, unless an event handler already did so while the panel was open.
        finishChange();
        catchUpSoon(); // if the server was hanging, this has waited
    }
    if (!result && change.hasChanged)
        announce(Notify::AlbumItemsChanged, tokenOfFile(album));
    return result;
}

bool VXAlbumsManager::canHold(const VextalItem &item)
{
    return RealItem(item).isItem();
}

// Creates the file first and adds the items as a second change. If only that fails, the album
// stays and the error is returned. With items, added must not be null, because the new ID is read
// from it.
Result VXAlbumsManager::newAlbum(const QString &name, quint32 group, const ItemList &items, pmrToken *added)
{
    OwnTurn turn(*this);
    Result error = awaitTurn(turn, items, Panel::IfLong);
    if (!error)
        error = addFile(name, AlbumContent::emptyFile(), group, added);
    return error || items.isEmpty() ? error : addItems(items, added->catID);
}

Result VXAlbumsManager::albumAtTop(const QString &name, quint32 *album)
{
    pmrToken found = childNamed(name, false, 0);
    const Result error = found.catID ? Result() : newAlbum(name, 0, {}, &found);
    *album = found.catID;
    return error;
}

Result VXAlbumsManager::addToAlbum(quint32 album, quint32 catalog, const std::vector<quint32> &items)
{
    ItemList added;
    for (const quint32 item : items)
        added << VextalItem::itemWithCatItem(catalog, item);
    const UndoScope noStep(UndoScope::Of::Script);
    return add(added, album, nullptr, Panel::Never);
}

bool VXAlbumsManager::isReadable(const QByteArray &text) const
{
    return AlbumContent::decode(text).isWhole();
}

ItemList VXAlbumsManager::completeAlbumList()
{
    ItemList albums;
    for (const Entry &entry : below(0)) {
        if (!entry.isGroup)
            albums << VextalItem::itemWithPMRToken(tokenOf(entry));
    }
    return albums;
}

ItemList VXAlbumsManager::itemsIn(const ItemRef &album)
{
    catchUp();
    const pmrToken token = album->token();
    readUnlessWhole(token.catID).ignore("what can be read is shown");
    AlbumContent &opened = content(token.catID);
    // Runs in a later turn of the event loop, so the list doesn't wait for another look at the
    // file. The count is noted before findItems() below: if 12 has become 10 by then, this is
    // announced.
    RunLoop::after(0, this, [this, token, counted = opened.count()] {
        if (!lookAgain(token) && content(token.catID).count() != counted)
            // Some items are missing, and the library shows their number.
            announce(Notify::AlbumItemsChanged, token);
    });
    opened.findItems();
    return opened.itemsThere(album);
}

std::optional<int> VXAlbumsManager::badge(const pmrToken &item)
{
    if (item.theClass == ItemClass::Album)
        return content(item.catID).count();
    if (item.theClass != ItemClass::AlbumGroup)
        return {};
    // Groups themselves count as 0, so a group that holds albums of 3 and 5 items shows 8. Albums
    // that weren't read yet are read here.
    int count = 0;
    for (const Entry &entry : below(item.catID))
        count += entry.isGroup ? 0 : content(entry.id).count();
    return count;
}

QString VXAlbumsManager::mark(const pmrToken &item)
{
    const QString target = m_target != 0 && item == tokenOfFile(m_target) ? " +" : QString();
    return isIncomplete(item) ? target + ' ' + Text::IncompleteAlbum() : target;
}

bool VXAlbumsManager::isIncomplete(const pmrToken &item)
{
    return item.theClass == ItemClass::Album && !content(item.catID).isWhole();
}

quint64 VXAlbumsManager::missingItems(const pmrToken &item)
{
    if (item.theClass != ItemClass::Album)
        return 0;
    const AlbumContent &album = content(item.catID);
    const auto lost = std::ranges::count_if(album.items(), &AlbumContent::Item::isLost);
    // Of 10 items with 1 lost and 7 counted, 2 are missing.
    return quint64(album.items().size() - lost - album.count());
}

void VXAlbumsManager::setTargetAlbum(quint32 album)
{
    const quint32 before = targetAlbum();
    m_target = album;
    rememberTarget();
    // Both albums are announced after m_target has changed, because the former target loses its
    // plus sign and the new one gains it.
    for (const quint32 changed : {before, album}) {
        if (changed != 0)
            announce(Notify::AlbumItemsChanged, tokenOfFile(changed));
    }
}

void VXAlbumsManager::rememberTarget()
{
    targetAlbumPath.set(pathInside(tokenOfFile(m_target)));
}

Result VXAlbumsManager::addItemsToTargetAlbum(const ItemList &items)
{
    const quint32 target = targetAlbum();
    return target ? addItems(items, target) : Result(Result::Failed);
}

Albums::Sort VXAlbumsManager::storedSort(quint32 album)
{
    const QByteArray &head = content(album).head();
    return {QString::fromUtf8(kind().values.find(head, sortKeyTag)),
        kind().values.find(head, sortBackwardsTag) == "1"};
}

void VXAlbumsManager::storeSort(quint32 album, const Sort &sort)
{
    catchUp();
    // The direction is kept only together with a key: if the key is empty, no "1" is stored, even
    // if backwards is set.
    const Result error = setValues(tokenOfFile(album),
        {{sortKeyTag, sort.key.toUtf8()},
            {sortBackwardsTag, sort.key.isEmpty() || !sort.backwards ? "" : "1"}});
    if (error)
        ioErrorNameRef(Text::ToChangeAlbum, error, name(tokenOfFile(album)));
}

Result VXAlbumsManager::writeAlbumList(const QStringList &albums, VextalItem &item)
{
    ItemChange change;
    change.albums = {.replaces = true, .add = albums};
    return changeItem(item, change);
}
