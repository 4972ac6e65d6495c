// Keeps albums up to date when their items change.
#include "organize/albums/albumsmanager.h"

#include "catalog/items/vextalitem.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "organize/albums/albums.texts.h"

#include <cerrno>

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

    const auto ofCatalog = [this](void (VXAlbumsManager::*react)(quint32)) {
        return [this, react](const pmrToken &item) {
            if (item.theClass == ItemClass::Catalog)
                (this->*react)(item.catID);
        };
    };
    observe(Notify::ItemAdded, ofCatalog(&VXAlbumsManager::catalogHasComeOrGone));
    observe(Notify::ItemDeleted, ofCatalog(&VXAlbumsManager::catalogHasComeOrGone));
    observe(Notify::CatalogWillUpdate, ofCatalog(&VXAlbumsManager::catalogWillUpdate));
    observe(Notify::CatalogUpdated, ofCatalog(&VXAlbumsManager::catalogUpdated));
    Notifications::center().observe(Notify::Quitting, this, [this] { catchUp(); });
    Notifications::center().observe(Notify::MountsChanged, this, [this] {
        for (const quint32 album : std::exchange(m_unsaved, {})) {
            const Result error = lookAgain(tokenOfFile(album));
            if (!error)
                saveFollowed(album);
            else if (error == ETIMEDOUT)
                m_unsaved.insert(album);
        }
    });
}

// Looks up the items only once per turn of the event loop, because a job may rename thousands.
void VXAlbumsManager::itemsWillChange(quint32 catalog)
{
    if (m_followed.contains(catalog))
        return;
    findItemsOf(catalog);
    m_followed.insert(catalog, {});
    catchUpSoon();
}

void VXAlbumsManager::itemRenumbered(quint32 catalog, quint32 oldID, quint32 newID)
{
    m_followed[catalog].renumbered.insert(oldID, newID);
    catchUpSoon();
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
    for (const quint32 catalog : m_beforeUpdate.keys()) {
        const CatalogRef updated = CatalogList::singleton().find(catalog);
        if (updated && UpdateMark::of(updated->contents()) != m_beforeUpdate.value(catalog).mark)
            catalogUpdated(catalog);
    }
}

void VXAlbumsManager::catchUp()
{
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

// If saving fails, the album in memory is still correct, and is saved once its server answers. Tells others
// only when all albums are done, because they may look at any of them.
void VXAlbumsManager::editAlbumsWith(quint32 catalog, const Edit &edit)
{
    const QByteArray uuid = dbGetCatalogUUID(catalog).toUtf8();
    std::vector<pmrToken> changed;
    for (const Entry &entry : below(0)) {
        const pmrToken album = tokenOf(entry);
        if (entry.isGroup || !content(entry.id).refersTo(uuid))
            continue;
        if (const Result error = lookAgain(album); error && error != ETIMEDOUT)
            continue;
        AlbumContent &edited = content(entry.id);
        const std::vector<pmrToken> shown = edited.tokens();
        if (edit(edited) && edited.isWhole())
            saveFollowed(entry.id);
        if (edited.tokens() != shown)
            changed.push_back(album);
    }
    for (const pmrToken &album : changed)
        announce(Notify::AlbumItemsChanged, album);
}

void VXAlbumsManager::saveFollowed(quint32 album)
{
    const Result error = save(album);
    error.logFailure("saving an album whose items have moved");
    if (error == ETIMEDOUT)
        m_unsaved.insert(album);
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
    const CatalogRef updated = CatalogList::singleton().find(catalog);
    if (findItemsOf(catalog) && updated)
        m_beforeUpdate.insert(
            catalog, {UpdateMark::of(updated->contents()), CatalogSnapshot(catalog).data()});
}

void VXAlbumsManager::catalogUpdated(quint32 catalog)
{
    std::optional<MovedItems> moved; // if this program made the update
    if (const auto before = m_beforeUpdate.constFind(catalog); before != m_beforeUpdate.constEnd()) {
        moved.emplace(before->data, CatalogSnapshot(catalog).data());
        m_beforeUpdate.remove(catalog);
    }
    editAlbumsWith(
        catalog, [&](AlbumContent &album) { return album.followUpdate(catalog, moved ? &*moved : nullptr); });
}

void VXAlbumsManager::catalogHasComeOrGone(quint32 catalog)
{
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
    return addItems(items, group);
}
