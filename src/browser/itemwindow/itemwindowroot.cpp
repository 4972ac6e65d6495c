// The window's root: changing it, and reacting to its changes in the database.
#include "browser/itemwindow/itemwindowcontroller.h"
#include "browser/itemwindow/viewstyles.h"
#include "browser/itemwindow/windowbars.h"
#include "browser/navigation/history.h"
#include "browser/navigation/navigationbar.h"
#include "browser/viewer/tavquicklook.h"
#include "browser/views/itemviewcontroller.h"
#include "catalog/filetrees/filetree.h"
#include "catalog/items/clouditems.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/snapshot.h"
#include "cataloging/cataloging.h"
#include "controls/lists/inlineeditor.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/segmentedcontrol.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "inspector/commands/vextaldelegate.h"

// A found catalog is looked up again by the token of the real catalog, so its result doesn't come
// from the hit itself.
ItemRef ItemWindowController::itemBehind(const ItemRef &hit)
{
    return hit->isFoundCatalog() ? VextalItem::itemWithPMRToken(hit->realToken()) : hit->realCatItem();
}

// Sets the root and what depends on it: the path, the navigation bar and the usable style buttons.
// A null item leaves the window without a root. The view isn't touched, so callers must call
// reloadData() afterwards.
void ItemWindowController::takeRoot(const ItemRef &item)
{
    m_root = item ? item->copyWithParent(nullptr) : nullptr;
    notePathToRoot();
    // The index of a segment is the index of the style in viewStyles(); loadView() relies on the
    // same order when it checks a segment.
    for (size_t index = 0; index < viewStyles().size(); ++index)
        m_toolbar->viewStyles->segment(int(index))->setEnabled(viewStyles()[index].suits(m_root.get()));
}

// Stores everything that must be known about the root before it changes in the database. It runs
// again when an item on the path is renamed or moved, because its tokens or parents may then
// differ.
void ItemWindowController::notePathToRoot()
{
    m_pathToRoot.clear();
    if (m_root) {
        // The root comes last. Without a root the list stays empty, so isOnPathToRoot() is false
        // for every item.
        for (const ItemRef &step : m_root->parents() + ItemList{m_root})
            m_pathToRoot.append(step->token());
    }
    m_rememberedRoot = RememberedItems(m_root ? ItemList{m_root} : ItemList());
    m_navBar->setNewItem(m_root);
}

bool ItemWindowController::isOnPathToRoot(const pmrToken &item) const
{
    return std::ranges::any_of(m_pathToRoot, [&](const pmrToken &step) { return sameToken(step, item); });
}

void ItemWindowController::setNewRootItem(const ItemRef &item)
{
    // Two existing roots are compared as items, because m_root is a copy and its pointer differs
    // from the one passed in. If either is null, the pointers are compared: null after null
    // returns here, but null after a folder goes on.
    if (item && m_root ? item->sameItem(*m_root) : item == m_root)
        return;
    if (m_view->isFirstResponder())
        m_view->makeFirstResponder(); // accepts a name that is being typed
    // The history needs the old root with its selection and scroll position, so this must come
    // before takeRoot() and before the view is reloaded.
    m_history->newRootItem(item, m_root, contentSelection(), indexOfFirstVisibleItem());
    const bool takesItsSettings = takesViewSettingsOfNewRoot();
    takeRoot(item);
    // This may replace m_view by a new, empty one, so the items are loaded only afterwards.
    applyViewSettings(takesItsSettings);
    m_view->reloadData();
    showStatus();
}

// If the item already is the root, the first call returns early and only the selection and
// position change. Scrolling comes after selecting, so that firstVisibleItem decides the final
// position.
void ItemWindowController::setNewRootItem(
    const ItemRef &item, const ItemList &selection, int firstVisibleItem)
{
    setNewRootItem(item);
    m_view->selectItems(selection);
    m_view->scrollItemAtIndexToTop(firstVisibleItem);
    m_view->makeFirstResponder();
}

void ItemWindowController::enter(const ItemRef &container)
{
    setNewRootItem(container);
    selectSourceItemFor(container, false);
}

// Opens files and enters a container, which can both happen at once. With two folders and a file,
// the second folder becomes the root and the file is opened. Files that are in the cloud are
// skipped.
void ItemWindowController::contentViewItemsDoubleClicked(const ItemList &items)
{
    ItemRef container;
    ItemList files;
    for (const ItemRef &item : items) {
        const ItemRef real = itemBehind(item);
        // A loose file may also count as a folder, but it is opened like a file.
        if ((real->isFolder() && !real->isLooseFile()) || real->isCatalog() || real->isCatalogFolder()
            || FileTree::of(real->itemClass()))
            container = real;
        else if (!isInCloud(*real))
            files.append(real);
    }
    if (container)
        enter(container);
    if (!files.isEmpty())
        VXVextalDelegate::sharedDelegate().openItems(files);
}

void ItemWindowController::showTavQuickLookForContentView(const ItemRef &container)
{
    enter(container);
    m_view->makeFirstResponder();
    TavQuickLook::singleton().showItem(container, this);
}

bool ItemWindowController::canGoOneLevelUp() const
{
    return m_root && m_root->parentInScope();
}

void ItemWindowController::goOneLevelUp()
{
    if (!canGoOneLevelUp())
        return;
    // Keeps the old root alive, since enter() replaces m_root and the item must still be selected
    // in its parent.
    const ItemRef left = m_root;
    enter(left->parentInScope());
    m_view->revealAndSelectItem(left);
}

void ItemWindowController::observeModel()
{
    Notifications &center = Notifications::center();
    const auto follow = [&](const Notification<pmrToken> &name, auto react) {
        // Messages are dropped while there is no root. The handlers below rely on this and use
        // m_root without checking it.
        center.observe(name, this, [this, react](const pmrToken &item) {
            if (m_root)
                (this->*react)(item);
        });
    };
    follow(Notify::ItemDeleted, &ItemWindowController::itemWasDeleted);
    follow(Notify::ItemRenamed, &ItemWindowController::itemWasChanged);
    follow(Notify::ItemMoved, &ItemWindowController::itemWasChanged);
    follow(Notify::CatalogDataChanged, &ItemWindowController::itemWasChanged);
    follow(Notify::AlbumItemsChanged, &ItemWindowController::albumWasChanged);
    follow(Notify::AlbumItemsAdded, &ItemWindowController::albumGotItems);
    follow(Notify::CatalogWillUpdate, &ItemWindowController::catalogWillBeUpdated);
    // An update from elsewhere also stores the place in the view, because it is needed again in
    // catalogWasUpdated().
    follow(Notify::CatalogUpdatedElsewhere, &ItemWindowController::catalogWillBeUpdated);
    follow(Notify::CatalogUpdated, &ItemWindowController::catalogWasUpdated);
    follow(Notify::CatalogFileReturned, &ItemWindowController::catalogFileReturned);
    center.observe(Notify::DatabaseCleared, this, [this] { dropRoot(); });
    center.observe(Notify::BulkChangeDone, this, [this] {
        if (m_root && m_root->isCatalogItem() && !ItemReader(m_root->itemID(), m_root->itemSubID()))
            dropRoot(); // bulk changes don't report which items were deleted
    });
    center.observe({Notify::ItemCountShown, Notify::DatabaseLoaded}, this, [this] { showStatus(); });
}

// The history isn't told, because people can't go back to a deleted root.
void ItemWindowController::dropRoot()
{
    // This also empties the path and m_root, so observeModel() passes on no more item messages
    // until a new root is set.
    takeRoot(nullptr);
    m_view->reloadData();
    showStatus();
}

// True for files that were collected from several catalogs. Only the window tells such a root what happens to
// its files.
static bool isCollection(const VextalItem &root)
{
    return root.token().isNull();
}

// Deleting a parent of the root drops the root too: for a folder in a catalog, the token of the
// deleted catalog is found on the path.
void ItemWindowController::itemWasDeleted(const pmrToken &item)
{
    if (isOnPathToRoot(item))
        dropRoot();
    else if (isCollection(*m_root) && item.theClass == ItemClass::Catalog)
        m_view->reloadChildren();
}

void ItemWindowController::itemWasChanged(const pmrToken &item)
{
    // After another computer's update, the IDs belong to other items until catalogWasUpdated().
    if (!isOnPathToRoot(item) || CatalogStorage::hasUntoldUpdate(item.catID))
        return;
    // The old path has told whether the change matters here; now it is read again, as a move may
    // have given the root other parents.
    notePathToRoot();
    if (m_root->isAudioCD()) // the track names are stored in the catalog
        m_view->reloadChildren();
    showStatus();
}

void ItemWindowController::albumWasChanged(const pmrToken &album)
{
    if (!sameToken(m_root->token(), album))
        return;
    m_view->reloadChildren();
    showStatus();
}

// Only in an unsorted album are the new files at the end. With 12 items, this scrolls to index 11.
void ItemWindowController::albumGotItems(const pmrToken &album)
{
    if (sameToken(m_root->token(), album) && m_navBar->isUnsorted())
        m_view->scrollItemAtIndexToVisible(m_view->numItemsInView() - 1);
}

void ItemWindowController::catalogWillBeUpdated(const pmrToken &catalog)
{
    // Each catalog has its own entry, so updates that overlap don't mix up their places. A second
    // message for the same catalog replaces the first place.
    m_placesDuringUpdates.insert(catalog.catID, PlaceInView(*m_view));
}

// Its items are missing here if it couldn't be read.
void ItemWindowController::catalogFileReturned(const pmrToken & /*catalog*/)
{
    // An album may already show files of other catalogs, so it is reloaded even if it isn't empty.
    if (m_view->numItemsInView() == 0 || m_root->isAlbum())
        m_view->reloadChildren();
    showStatus();
}

static bool isAlbumWithFilesOf(quint32 catalog, VextalItem &root)
{
    return root.isAlbum() && std::ranges::any_of(root.subNodes(), [catalog](const ItemRef &file) {
        return file->catalogID() == catalog;
    });
}

void ItemWindowController::catalogWasUpdated(const pmrToken &catalog)
{
    // Removes the entry as well. If none was stored, the place is empty and nothing will be
    // selected.
    const PlaceInView place = m_placesDuringUpdates.take(catalog.catID);
    if (m_root->isCatalogItem() && m_root->itemID() == catalog.catID) {
        // The folder may have been deleted. It is shown again only if people are typing about one of its
        // files, or don't wait for the update.
        const bool stays = isTypingAboutItem(*this) || !isUpdateAwaited(catalog.catID);
        // If the update is awaited and nobody is typing, the catalog itself becomes the root.
        // Otherwise the folder is looked up again, and the catalog is used only if the folder is
        // gone.
        const ItemRef folder = stays ? m_rememberedRoot.find().value(0) : nullptr;
        takeRoot(folder ? folder : VextalItem::itemWithPMRToken(catalog));
        m_view->reloadData();
        // The stored place belongs to the folder, so it isn't applied when the catalog is shown
        // instead.
        if (folder) {
            m_view->replaceSelection(place.selection());
            m_view->scrollItemAtIndexToTop(m_view->indexOfTavrolindItem(place.firstVisibleItem()));
        }
    } else if (m_root->isCatalogFolder() || isAlbumWithFilesOf(catalog.catID, *m_root)
        || isCollection(*m_root) || sameToken(m_root->token(), catalog)) {
        // These roots remain valid and only their children may have changed, so the root is kept.
        // Reloading comes first, as the selection and the index must refer to the new rows.
        m_view->reloadChildren();
        m_view->replaceSelection(place.selection());
        m_view->scrollItemAtIndexToTop(m_view->indexOfTavrolindItem(place.firstVisibleItem()));
    }
    showStatus();
}
