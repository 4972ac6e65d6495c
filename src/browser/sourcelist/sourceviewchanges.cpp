// How the source list reacts to changes in the database.
#include "browser/sourcelist/sourceviewcontroller.h"

#include "browser/sourcelist/sourcemodel.h"
#include "catalog/database/database.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/catalogstorage.h"
#include "cataloging/cataloging.h"
#include "controls/lists/inlineeditor.h"
#include "controls/lists/outlineview.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "importers/importmanager.h"

void VXSourceViewController::observeDatabase()
{
    const auto observe = [this](const Notification<> &name, void (VXSourceViewController::*react)()) {
        Notifications::center().observe(name, this, [this, react] { (this->*react)(); });
    };
    observe(Notify::Quitting, &VXSourceViewController::saveOpenFolderPaths);
    // Saves while the folders still have rows; databaseCleared() replaces them with the
    // placeholder.
    observe(Notify::DatabaseWillLoad, &VXSourceViewController::saveOpenFolderPaths);
    observe(Notify::DatabaseCleared, &VXSourceViewController::databaseCleared);
    observe(Notify::DatabaseLoaded, &VXSourceViewController::databaseLoaded);

    const auto observeItem = [this](const Notification<pmrToken> &name, auto react) {
        Notifications::center().observe(
            name, this, [this, react](const pmrToken &item) { (this->*react)(item); });
    };
    observeItem(Notify::CatalogCreated, &VXSourceViewController::catalogCreated);
    observeItem(Notify::CatalogWillUpdate, &VXSourceViewController::catalogWillUpdate);
    // An update from elsewhere needs the same preparation, because catalogUpdated() takes what was
    // remembered here.
    observeItem(Notify::CatalogUpdatedElsewhere, &VXSourceViewController::catalogWillUpdate);
    observeItem(Notify::CatalogUpdated, &VXSourceViewController::catalogUpdated);
    observeItem(Notify::CatalogTextChanged, &VXSourceViewController::valuesChanged);
    observeItem(Notify::AlbumItemsChanged, &VXSourceViewController::albumChanged);
    observeItem(Notify::RevealInLibrary, &VXSourceViewController::selectItemByToken);
    observeItem(Notify::OpenInLibrary, &VXSourceViewController::expandTheFolder);
}

void VXSourceViewController::readItems()
{
    m_model->reload();
}

void VXSourceViewController::reloadData()
{
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    // If the database is still loading, nothing is read now. The DatabaseLoaded notification
    // brings the rows later.
    if (!m_model->isLoading())
        readItems();
    else if (database && database->doneLoading()) // the database was loaded before the list was created
        databaseLoaded();
}

void VXSourceViewController::databaseCleared()
{
    // Replacing this object destroys the old one, and with it ends whatever is bound to its
    // lifetime.
    m_database = std::make_unique<QObject>();
    selectNone();
    m_beforeUpdates.clear();
    m_model->setLoading(true);
    // Calls the base class directly, because reloadData() of this class doesn't read items while
    // the model is loading, and setLoading() shows its effect only after a reload.
    ItemViewController::reloadData(); // the remembered selections are no longer valid
    restoreLibraryState();
}

void VXSourceViewController::databaseLoaded()
{
    // Must come before readItems(), or childrenOf() would return the placeholder again.
    m_model->setLoading(false);
    readItems();
    restoreLibraryState(); // items without rows couldn't be opened before
    openPreviouslyOpenFolders();
    // Comes after the library's state is restored, because it does nothing while the library is
    // closed.
    restoreSelection();

    const VXCoreDatabase *database = VXCoreDatabase::instance();
    const bool hasOnlyOneCatalog =
        database && database->numCatalogs() == 1 && database->numCatalogFolders() == 0;
    // With one catalog and no folders, the catalog is the first row below the library. It is
    // selected only if no earlier selection came back.
    if (m_canEdit && hasOnlyOneCatalog && numSelected() == 0)
        revealAndSelect(m_model->index(0, 0, m_model->libraryIndex()));
}

void VXSourceViewController::itemAdded(const pmrToken &token)
{
    const ItemRef item = VextalItem::itemWithPMRToken(token);
    if (m_model->isListed(*item))
        m_model->addItem(*item);
    // The library's badge and the placeholder show this number, so it is refreshed even if the new
    // item has no row.
    m_model->catalogCountChanged();
    repaint(); // its folder may need an arrow now
}

void VXSourceViewController::itemDeleted(const pmrToken &item)
{
    m_model->removeItem(item);
    m_model->catalogCountChanged();
    repaint(); // a closed folder may have lost its last subfolder, and with it the arrow
}

void VXSourceViewController::itemMoved(const pmrToken &token)
{
    const ItemRef item = VextalItem::itemWithPMRToken(token);
    if (!m_model->isListed(*item))
        return;
    // Moving a row can make the view forget what was open or selected in it. Items are kept
    // instead of indexes, because they can be looked up again at their new place.
    const ItemList selection = getSelection(), open = expandedItems();
    m_model->moveItem(*item);
    for (const ItemRef &folder : open)
        setExpanded(m_model->find(*folder), true);
    // If as many items are selected as before, the move has cost no selection and nothing needs to
    // be revealed.
    if (numSelected() == selection.size())
        return;
    // Selected items stay selected, even if they move into a closed folder.
    for (const ItemRef &selected : selection)
        reveal(m_model->find(*selected));
    selectItems(selection);
}

void VXSourceViewController::itemChanged(const pmrToken &item, Change change)
{
    const QModelIndex row = m_model->indexOf(item);
    if (!row.isValid())
        return;
    // Another computer may have saved the catalog with different folders. After its update, they have new
    // IDs, and catalogUpdated() follows.
    if (change == Change::CatalogData && item.theClass == ItemClass::Catalog
        && !CatalogStorage::hasUntoldUpdate(item.catID))
        m_model->reload(row);
    valuesChanged(item);
    // Read after valuesChanged(), since a new name can move the row. The list scrolls only if the
    // renamed item is the first selected one, so renaming another item doesn't make it jump.
    const int selected = indexOfFirstSelectedItem();
    if (change == Change::Name && m_view->rowForIndex(m_model->indexOf(item)) == selected)
        scrollItemAtIndexToVisible(selected); // in its new position
}

void VXSourceViewController::valuesChanged(const pmrToken &item)
{
    // The changed value may be the one the list is sorted by, so the row gets its place before it
    // is redrawn.
    m_model->placeAgain({item});
    m_model->itemChanged(item);
}

void VXSourceViewController::albumChanged(const pmrToken &album)
{
    const ItemRef item = VextalItem::itemWithPMRToken(album);
    // The parents are redrawn too, because their badges may depend on this album. The model asks
    // for badges each time, so no count has to be updated here.
    for (const ItemRef &counted : item->parents() + ItemList{item})
        m_model->itemChanged(counted->token());
}

void VXSourceViewController::catalogCreated(const pmrToken &catalog)
{
    const auto select = [this, catalog] {
        // Tested when the delayed call runs, not when the catalog is created, so typing that has
        // begun in between is respected.
        if (!isTypingAboutItem(*m_view->window()))
            selectItemByToken(catalog);
    };
    if (m_canEdit)
        RunLoop::after(0, m_view, select);
}

void VXSourceViewController::expandTheFolder(const pmrToken &folder)
{
    setExpanded(m_model->find(*VextalItem::itemWithPMRToken(folder)), true);
}

void VXSourceViewController::catalogWillUpdate(const pmrToken &catalog)
{
    ItemList open = expandedItems();
    // Keeps the open folders inside this catalog only. The catalog's own row isn't among them;
    // catalogUpdated() handles it separately. The selection is stored as a whole, including items
    // elsewhere.
    open.removeIf(
        [&](const ItemRef &item) { return !item->isCatalogItem() || item->itemID() != catalog.catID; });
    m_beforeUpdates[catalog.catID] = {RememberedItems(getSelection()), RememberedItems(open)};
}

void VXSourceViewController::catalogUpdated(const pmrToken &catalog)
{
    // Removes the entry as well. If the update wasn't announced, take() returns an empty one and
    // there is nothing to reopen.
    const BeforeUpdate before = m_beforeUpdates.take(catalog.catID);
    // Looks the folders up in the updated catalog. Those that no longer exist are null in the
    // result, so both lists must be checked before use.
    const ItemList open = before.openFolders.find();
    // Must be persistent, because valuesChanged() can move the row before it is used again.
    const QPersistentModelIndex row = m_model->indexOf(catalog);
    if (!row.isValid())
        return;
    // Counted before the rows of the catalog go away, to notice below whether a selected folder
    // went with them.
    const int selectedBefore = numSelected();
    const bool wasExpanded = m_view->isExpanded(row);
    setExpanded(row, false);
    // Drops the old child rows, so that the folders are read again when the catalog is next
    // opened.
    m_model->close(row);
    valuesChanged(catalog);
    setExpanded(row, wasExpanded);
    const bool hasLostFolder = numSelected() < selectedBefore;
    // The catalog stands in for its lost folder. If one folder in it was the whole selection, the
    // number falls from 1 to 0 and the catalog's row gets selected.
    if (hasLostFolder)
        selectItems(getSelection() << m_model->itemAt(row));
    for (const ItemRef &folder : open) {
        if (folder)
            setExpanded(m_model->find(*folder), true);
    }
    ItemList selected = before.selected.find();
    selected.removeAll(nullptr);
    // The window shows the folder again in the same cases.
    const bool stays = isTypingAboutItem(*m_view->window()) || !isUpdateAwaited(catalog.catID);
    // If this doesn't apply, the catalog's row selected above stays selected.
    if (hasLostFolder && stays && !selected.isEmpty())
        revealAndSelectItems(selected);
}
