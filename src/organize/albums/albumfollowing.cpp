// Keeps albums up to date when their items change.
#include "organize/albums/albumsmanager.h"

#include "catalog/items/vextalitem.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "organize/albums/albums.texts.h"
#include "platform/files/hangingservers.h"

#include <optional>

void VXAlbumsManager::observeItems()
{
    const auto observe = [this](const Notification<pmrToken> &name,
                             const std::function<void(const pmrToken &)> &react) {
        Notifications::center().observe(name, this, react);
    };
    const auto note = [this](QSet<quint32> ItemsFollowed::*what) {
        return [this, what](const pmrToken &item) {
            if (item.theClass == ItemClass::Item) {
                (m_followed[item.catID].*what).insert(item.catItemID);
                catchUpSoon();
            } else if (item.theClass == ItemClass::Album || item.theClass == ItemClass::AlbumGroup) {
                rememberTarget();
            }
        };
    };
    observe(Notify::ItemRenamed, note(&ItemsFollowed::changed));
    observe(Notify::ItemMoved, note(&ItemsFollowed::changed));
    observe(Notify::ItemDeleted, note(&ItemsFollowed::deleted));
    Notifications::center().observe(Notify::ItemsRenumbered, this, [this](const RenumberedItems &items) {
        m_followed[items.catalog].renumbered.insert(items.newIDs);
        catchUpSoon();
    });

    const auto ofCatalog = [this](void (VXAlbumsManager::*react)(quint32)) {
        return [this, react](const pmrToken &item) {
            if (item.theClass == ItemClass::Catalog)
                (this->*react)(item.catID);
        };
    };
    observe(Notify::ItemAdded, [this](const pmrToken &item) {
        if (item == tokenOfFile(m_target)) // it's back from the Trash
            rememberTarget();
    });
    observe(Notify::ItemAdded, ofCatalog(&VXAlbumsManager::catalogHasComeOrGone));
    observe(Notify::ItemDeleted, ofCatalog(&VXAlbumsManager::catalogHasComeOrGone));
    observe(Notify::CatalogWillUpdate, ofCatalog(&VXAlbumsManager::catalogWillUpdate));
    observe(Notify::CatalogUpdated, ofCatalog(&VXAlbumsManager::catalogUpdated));
    observe(Notify::CatalogUpdateFailed, ofCatalog(&VXAlbumsManager::catalogUpdateFailed));
}

// Looks up the items only once per turn of the event loop, because a job may rename thousands.
void VXAlbumsManager::itemsWillChange(quint32 catalog)
{
    if (m_followed.contains(catalog))
        return;
    finishChange();
    refresh(); // other computers may have added albums that have to follow, too
    findItemsOf(catalog);
    m_followed.insert(catalog, {});
    catchUpSoon();
}

Albums::References VXAlbumsManager::referencesTo(quint32 catalog, const QSet<quint32> &items)
{
    References references;
    findItemsOf(catalog);
    for (const AlbumContent &album : std::as_const(m_contents))
        album.addReferences(catalog, items, &references);
    return references;
}

QSet<quint32> VXAlbumsManager::catalogsToFollow()
{
    catchUp();
    QSet<quint32> catalogs;
    for (const quint32 album : std::as_const(m_unsaved))
        catalogs.unite(content(album).catalogsToFollow());
    return catalogs;
}

// Albums that were shown already have looked for names that the catalog doesn't have.
void VXAlbumsManager::readAgain(quint32 catalog)
{
    const QByteArray uuid = dbGetCatalogUUID(catalog).toUtf8();
    m_contents.removeIf(
        [&](const auto &album) { return !m_unsaved.contains(album.key()) && album.value().refersTo(uuid); });
}

void VXAlbumsManager::itemsWillMerge(quint32 catalog, const References &references)
{
    finishChange();
    if (!references.isEmpty()) {
        catchUp();
        readAgain(catalog);
        editAlbumsWith(catalog,
            [&](AlbumContent &album) { return album.findReferences(CatalogSnapshot(catalog), references); });
    }
    itemsWillChange(catalog);
}

void VXAlbumsManager::itemsHaveMerged(quint32 catalog)
{
    m_followed[catalog].mayHaveNew = true;
    catchUpSoon();
}

void VXAlbumsManager::filesAreGone(quint32 catalog, const QSet<quint32> &items)
{
    findItemsOf(catalog);
    editAlbumsWith(catalog, [&](AlbumContent &album) { return album.lose(catalog, items); });
}

void VXAlbumsManager::filesAreBack(quint32 formerCatalog, quint32 catalog, const References &references)
{
    findItemsOf(catalog);
    editAlbumsWith(formerCatalog, [&](AlbumContent &album) { return album.findLost(catalog, references); });
}

void VXAlbumsManager::addToAlbumGroups(quint32 catalog, quint32 item, const QStringList &albums)
{
    followFinishedUpdates(); // the ID already belongs to the updated catalog
    for (const QString &album : albums)
        m_arrived[album] << VextalItem::itemWithCatItem(catalog, item);
    catchUpSoon();
}

void VXAlbumsManager::catchUpSoon()
{
    if (std::exchange(m_willCatchUp, true))
        return;
    RunLoop::after(0, this, [this] {
        m_willCatchUp = false;
        catchUp();
    });
}

// Windows can ask for the items of an album after the new version was saved, but before everybody has been
// told. By then, the old IDs belong to other items.
void VXAlbumsManager::followFinishedUpdates()
{
    finishChange();
    std::vector<quint32> saving;
    for (const auto &[catalog, _] : m_former)
        saving.push_back(catalog);
    for (const quint32 catalog : saving) {
        if (m_former.contains(catalog))
            catalogUpdated(catalog);
    }
}

void VXAlbumsManager::catchUp()
{
    // If the server begins to hang while a large album is being written, don't wait for it: people may be
    // quitting, and their edits have to be kept on this computer first.
    if (m_finishChange && !platform::mayAskFor(fileSystemPath(CatalogFolders::singleton().databasePath())))
        return;
    followFinishedUpdates();
    const auto followed = std::exchange(m_followed, {});
    for (auto items = followed.begin(); items != followed.end(); ++items)
        editAlbumsWith(
            items.key(), [&](AlbumContent &album) { return album.follow(items.key(), items.value()); });

    if (const auto arrived = std::exchange(m_arrived, {}); !arrived.isEmpty()) {
        const UndoScope noStep(UndoScope::Of::Script);
        addToAlbums(arrived);
    }
}

void VXAlbumsManager::addToAlbums(const QMap<QString, ItemList> &items)
{
    QString failed;
    Result failure;
    for (auto album = items.begin(); album != items.end(); ++album) {
        if (const Result error = addToAlbumAt(album.key(), album.value())) {
            failure = error;
            failed = album.key();
        }
    }
    if (failure)
        ioErrorNameRef(Text::ToChangeAlbum, failure, failed);
}

// If another computer goes to sleep while it's changing an album, waiting for it at each edit would make this
// program unusable. So until a turn is free again, only the first one waits.
Result VXAlbumsManager::takeTurn(OwnTurn &turn)
{
    using namespace std::chrono_literals;
    const Result error = turn.take(m_hasWaited ? 0ms : 2000ms);
    m_hasWaited = error == Result::Busy;
    return error;
}

// If the album's file can't be read or saved, the album in memory is still correct, and is saved when the
// server answers. Tells others only when all albums are done, because they may look at any of them.
void VXAlbumsManager::editAlbumsWith(quint32 catalog, const Edit &edit)
{
    const QByteArray uuid = dbGetCatalogUUID(catalog).toUtf8();
    std::vector<pmrToken> changed;
    std::optional<OwnTurn> turn(std::in_place, *this);
    for (const Entry &entry : below(0)) {
        const pmrToken album = tokenOf(entry);
        if (entry.isGroup || !content(entry.id).refersTo(uuid))
            continue;
        const Result unread = lookAgain(album);
        const std::vector<pmrToken> shown = content(entry.id).tokens();
        if (edit(content(entry.id)) && content(entry.id).isWhole()) {
            Result error = unread ? unread : takeTurn(*turn);
            if (!error && hasLostItsName(album)) { // another computer has changed it until now
                error = lookAgain(album);
                edit(content(entry.id));
            }
            if (!error)
                error = save(entry.id);
            error.logFailure("saving an album whose items have moved");
            if (error)
                m_unsaved.insert(entry.id);
        }
        if (content(entry.id).tokens() != shown)
            changed.push_back(album);
    }
    turn.reset();
    for (const pmrToken &album : changed)
        announce(Notify::AlbumItemsChanged, album);
}

void VXAlbumsManager::saveUnsaved()
{
    OwnTurn turn(*this);
    for (const quint32 album : std::exchange(m_unsaved, {})) {
        Result error = takeTurn(turn);
        if (!error)
            error = lookAgain(tokenOfFile(album)); // if others have changed the file, theirs counts
        if (!error && content(album).isWhole())
            error = save(album);
        error.logFailure("saving an album whose items have moved");
        if (error && find(tokenOfFile(album))) // otherwise, the album was deleted
            m_unsaved.insert(album);
    }
}

void VXAlbumsManager::saveNow()
{
    catchUp();
    saveUnsaved();
}

// Looks up the items while their IDs are still valid.
bool VXAlbumsManager::findItemsOf(quint32 catalog)
{
    catchUp();
    bool isReferredTo = false;
    editAlbumsWith(catalog, [&](AlbumContent &album) {
        isReferredTo = true;
        album.findItemsLike({dbGetCatalogToken(catalog)});
        return false;
    });
    return isReferredTo;
}

void VXAlbumsManager::catalogWillUpdate(quint32 catalog)
{
    finishChange(); // catchUp() may leave that for later
    catchUp();
    refresh();
    const CatalogSnapshot former(catalog);
    if (former.result())
        return;
    m_former.insert_or_assign(catalog, FormerVersion::of(former));
    if (!findItemsOf(catalog))
        m_former.erase(catalog);
}

// Also called for updates that other computers have made. Their former version is unknown.
void VXAlbumsManager::catalogUpdated(quint32 catalog)
{
    finishChange();
    const auto known = m_former.find(catalog);
    if (known == m_former.end()) { // then load the catalog only if an album refers to it
        editAlbumsWith(
            catalog, [=](AlbumContent &album) { return album.findItemsIn(CatalogSnapshot(catalog)); });
        return;
    }
    const std::shared_ptr<FormerVersion> former = known->second;
    const CatalogSnapshot now(catalog);
    if (now.result() || UpdateMark::of(now.contents()) == UpdateMark::of(former->catalog.contents()))
        return; // our own update isn't saved yet
    editAlbumsWith(catalog, [&](AlbumContent &album) { return album.followUpdate(*former, now); });
    m_former.erase(catalog);
}

void VXAlbumsManager::catalogWasReplaced(FormerVersion &former, quint32 catalog)
{
    const CatalogSnapshot now(catalog);
    if (former.catalog.result() || now.result())
        return;
    finishChange(); // catchUp() may leave that for later
    catchUp();
    refresh();
    readAgain(catalog);
    editAlbumsWith(catalog, [&](AlbumContent &album) { return album.followUpdate(former, now); });
}

void VXAlbumsManager::catalogUpdateFailed(quint32 catalog)
{
    followFinishedUpdates(); // the reason may be that another computer has updated it
    m_former.erase(catalog);
}

void VXAlbumsManager::catalogHasComeOrGone(quint32 catalog)
{
    finishChange();
    for (auto album = m_contents.begin(); album != m_contents.end(); ++album) {
        const int before = album->count();
        album->lookAgainIn(catalog);
        if (album->count() != before)
            announce(Notify::AlbumItemsChanged, tokenOfFile(album.key()));
    }
}

// `albumPath` comes from the metadata of a file, so it can contain anything.
Result VXAlbumsManager::addToAlbumAt(const QString &albumPath, const ItemList &items)
{
    constexpr qsizetype deepest = 16;
    const QStringList names = albumPath.split('|', Qt::SkipEmptyParts);
    if (names.isEmpty() || names.size() > deepest)
        return Result::Ok;
    quint32 group = 0;
    for (const QString &name : names) {
        const bool isGroup = &name != &names.last();
        pmrToken found = childNamed(name, isGroup, group);
        if (found.isNull()) {
            const Result error = isGroup ? addGroup(name, group, &found) : newAlbum(name, group, {}, &found);
            if (error)
                return error;
        }
        group = found.catID;
    }
    return add(items, group, nullptr, Panel::Never); // other albums may follow
}
