// What the source list stores in the preferences: open folders and the selection.
#include "browser/sourcelist/sourceviewcontroller.h"

#include "browser/navigation/browserprefs.h"
#include "browser/sourcelist/sourcemodel.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderdata.h"
#include "catalog/storage/catalogfolders.h"
#include "controls/lists/outlineview.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"

// The headings of the list.
static const struct Heading {
    // The functions below find an entry by this class. Top-level rows of other classes are neither
    // remembered nor restored.
    quint32 itemClass;
    // 1 means open, which is also the default, so a heading is open until people close it.
    Pref<int> wasOpen;
} headings[] = {
    {ItemClass::CatalogFolder, Pref<int>("LibraryWasOpen", 1)},
    {ItemClass::SmartFoldersRoot, Pref<int>("SmartFolderWasOpen", 1)},
    {ItemClass::AlbumsRoot, Pref<int>("VextalAlbumsWasOpen", 1)},
};
static const Pref<QVariantList> lastSourceSelection{"sourceSelection"};

static QString databasePrefix()
{
    // The slash at the end makes the prefix match whole folder names only. Paths are stored
    // without the prefix: with a database in /a/Lib, the folder /a/Lib/Work is stored as Work.
    return CatalogFolders::singleton().databasePath() + '/';
}

void VXSourceViewController::rememberLibraryState(const QModelIndex &toggled)
{
    // Rows that the program opens or closes itself don't count as people's choice, and rows below
    // the headings are stored by saveOpenFolderPaths() instead.
    if (!m_canEdit || m_isArranging || toggled.parent().isValid())
        return;
    const auto heading =
        std::ranges::find(headings, m_model->itemAt(toggled)->itemClass(), &Heading::itemClass);
    if (heading != std::end(headings))
        heading->wasOpen.set(m_view->isExpanded(toggled));
}

void VXSourceViewController::restoreLibraryState()
{
    for (int row = 0; row < m_model->rowCount(); ++row) {
        const QModelIndex index = m_model->index(row, 0);
        const auto heading =
            std::ranges::find(headings, m_model->itemAt(index)->itemClass(), &Heading::itemClass);
        // A list that can't be edited doesn't remember this state, so its headings are always
        // opened.
        if (heading != std::end(headings))
            setExpanded(index, !m_canEdit || heading->wasOpen.get() == 1);
    }
}

ItemList VXSourceViewController::expandedItems() const
{
    ItemList items;
    // Goes through the rows from top to bottom, so a folder comes before the open folders inside
    // it.
    for (int row = 0; row < m_view->numberOfRows(); ++row) {
        if (m_view->isExpanded(m_view->indexAtRow(row)))
            items << m_view->itemAtRow(row);
    }
    return items;
}

bool VXSourceViewController::remembersSelection() const
{
    return m_canEdit && Prefs::rememberSelection.get();
}

void VXSourceViewController::saveOpenFolderPaths()
{
    // If there are no rows to check, keep what is stored.
    if (m_model->isLoading() || !m_view->isExpanded(m_model->libraryIndex()))
        return;
    const QString prefix = databasePrefix();
    QVariantList paths;
    for (const ItemRef &item : expandedItems()) {
        // Anything but a catalog folder gets an empty path and fails the next test.
        const QString path = item->isCatalogFolder() ? item->currentPath(false) : QString();
        // A path equal to the prefix would be stored as an empty string, so it is left out.
        if (path.startsWith(prefix) && path != prefix)
            paths << path.sliced(prefix.size());
    }
    m_openFolders.set(paths);

    // Open folders can have a key of their own in each list, but the selection has one shared key,
    // so only a list that can be edited writes it.
    if (!remembersSelection())
        return;
    QVariantList ids;
    for (const ItemRef &item : getSelection()) {
        if (const QString id = item->persistentID(); !id.isEmpty())
            ids << id;
    }
    lastSourceSelection.set(ids);
}

void VXSourceViewController::openPreviouslyOpenFolders()
{
    for (const QVariant &path : m_openFolders.get()) {
        // A stored folder that can't be found any more is skipped.
        if (const quint32 folder = dbFindCatFolderFromFullPath(databasePrefix() + path.toString());
            folder != noID)
            setExpanded(m_model->find(*VextalItem::itemWithCatalogFolder(folder)), true);
    }
}

void VXSourceViewController::restoreSelection()
{
    // If people left the library closed, it stays closed and nothing is selected.
    if (!remembersSelection() || !m_view->isExpanded(m_model->libraryIndex()))
        return;
    const ItemRef library = m_model->itemAt(m_model->libraryIndex());
    ItemList items;
    for (const QVariant &id : lastSourceSelection.get()) {
        ItemRef item = VextalItem::itemWithPersistentID(id.toString());
        // The lookup may find nothing for the library, so its ID is compared directly.
        if (!item && id == library->persistentID())
            item = library;
        // Items that are gone or have no row now are dropped from the selection.
        if (const QModelIndex row = item ? m_model->find(*item) : QModelIndex(); row.isValid()) {
            reveal(row);
            items << item;
        }
    }
    // Selects all items in one call, after each of their rows has been revealed.
    selectItems(items);
    scrollItemAtIndexToVisible(indexOfFirstSelectedItem());
    // The selection is reported first, and only then are the observers told that it is restored.
    reportSelection();
    Notifications::center().post(Notify::SourceSelectionRestored);
}
