#pragma once

#include "browser/views/itemviewcontroller.h"
#include "catalog/changes/remembereditems.h"
#include "core/preferences/pref.h"

#include <QHash>
#include <QStringList>
#include <memory>

class KVOutlineView;
class QModelIndex;
class RowSelection;
class SourceModel;

// The library on the left of the main window, with catalog folders, catalogs and, if people want, the folders
// inside catalogs. What people select here becomes the root of the item view. It updates when the database
// changes, and remembers what was open and selected after a restart.
//
// The window must implement rootSourceItem(). Its sourceSelectionHasChanged() is called once per turn of the
// event loop. The call is forced after people have clicked a row, even the selected one, and after
// revealAndSelect...
class VXSourceViewController : public ItemViewController {
public:
    VXSourceViewController();
    ~VXSourceViewController() override;

    // You can call these before or after loading. The setCanSelect...() options are on at first, all others
    // are off.
    void setShowFoldersInCatalogs(bool show);
    void setShowFileTrees(bool show); // albums, smart folders and so on
    // Allows renaming and drag and drop, selects new items, and remembers the selection and whether the
    // library is open.
    void setCanEdit(bool can);
    void setHasContextMenus(bool has) { m_hasContextMenus = has; }
    void setCanSelectCatFolders(bool can) { m_canSelectCatFolders = can; } // if false, only catalogs
    void setCanSelectMultipleItems(bool can) { m_canSelectMultipleItems = can; }
    void setOpenFolderListPrefsKey(const QString &key) { m_openFolders = Pref<QVariantList>(key); }
    bool showFoldersInCatalogs() const;
    // Codes: 0 name, 1 size, 3 modification date, 8 label, 64 free space, 65 volume size, 66 volume date, 67
    // serial number. Other codes change nothing.
    void setupNewSortOrder(int code);

    void selectNone();
    void unselectItem(const ItemRef &item);
    // Opens the folders above the item. If the item isn't listed, it selects its nearest listed parent.
    void revealAndSelectItem(const ItemRef &item) override;
    void showAsSelected(const ItemRef &item); // the same, but for a window that has already changed its root
    void revealAndSelectItems(const ItemList &items); // selects those that have a row
    bool revealAndSelectItemByName(const QString &name); // see selectItemByName()
    void selectAndStartEditingNameOfItem(const ItemRef &item);
    void nameNewItem(const ItemRef &item); // the same; people can undo the creation and the name as one step
    void expandOneItem(const ItemRef &item);
    void openLIBRARY(); // also opens all catalog folders
    void showHideLIBRARY();
    void saveOpenFolderPaths(); // also happens automatically when the program quits or the database reloads
    ItemList copySelectedCatalogAndCatFolders() const; // for a folder inside a catalog, returns the catalog
    int numberOfSelectedCatalogs() const;

    void loadVXViewIntoView(QWidget *container, VextalWindowControllerProtocol *window) override;
    QWidget *actualView() const override;
    void reloadData() override; // keeps open folders and the selection
    int numItemsInView() const override;
    int numUnfilteredItems() const override { return numItemsInView(); }
    QString nameOfRootItem() const override; // "Catalogs", whatever people have selected
    int numSelected() const override;
    ItemList getSelection() const override;
    int indexOfFirstSelectedItem() const override;
    void selectItems(const ItemList &items) override;
    void selectItemAtIndex(int index) override;
    void selectAll() override;
    void scrollItemAtIndexToVisible(int index) override;
    void scrollItemAtIndexToTop(int index) override;
    void openItems() override;
    void deleteSelectedItems() override;
    // Never deletes files; does the same as deleteSelectedItems().
    int deleteSelectedItemsANDOriginalFiles() override;

    // These aren't used, because people can't step through the library and the navigation bar doesn't sort or
    // filter it.
    ItemRef tavrolindItemAtIndex(int) const override { return nullptr; }
    int indexOfTavrolindItem(const ItemRef &) const override { return noItem; }
    int indexOfFirstVisibleItem() const override { return 0; }
    bool showSortOrderMenu() const override { return false; }
    void updateSortOrder() override { }
    void displayFilterValuesChanged() override { }
    void appendItems(bool) override { }
    void invertSelection() override { }

protected:
    QWidget *makeView() override;
    void dropItems() override;
    void readItems() override;
    bool selectsFirstItem() const override { return false; }
    void reportSelection() override;
    void itemAdded(const pmrToken &item) override;
    void itemDeleted(const pmrToken &item) override;
    void itemMoved(const pmrToken &item) override;
    void itemChanged(const pmrToken &item, Change change) override;
    void bulkChangeDone() override { readItems(); }

private:
    void connectCommands();
    void connectDragAndDrop();
    void applyFontSize();
    void adjustSelection(RowSelection &proposed);
    // Opens or closes a row without counting it as people's choice.
    void setExpanded(const QModelIndex &index, bool expanded);
    void reportChoice();
    void reveal(const QModelIndex &index);
    void revealAndSelect(const QModelIndex &index);

    void observeDatabase();
    void databaseCleared();
    void databaseLoaded();
    void valuesChanged(const pmrToken &item);
    void albumChanged(const pmrToken &album);
    void catalogCreated(const pmrToken &catalog);
    void expandTheFolder(const pmrToken &folder);
    void catalogWillUpdate(const pmrToken &catalog);
    void catalogUpdated(const pmrToken &catalog);

    void rememberLibraryState(const QModelIndex &toggled);
    void restoreLibraryState();
    void openPreviouslyOpenFolders();
    bool remembersSelection() const;
    void restoreSelection();
    ItemList expandedItems() const;

    const std::unique_ptr<SourceModel> m_model;
    QPointer<KVOutlineView> m_view;
    Pref<QVariantList> m_openFolders{"srcViewOpenFolderPathsArray"};
    struct BeforeUpdate {
        RememberedItems selected, openFolders;
    };
    QHash<quint32, BeforeUpdate> m_beforeUpdates; // by catalog
    ItemRef m_unnamed; // people are typing the first name of this item
    std::unique_ptr<QObject> m_database = std::make_unique<QObject>(); // exists until another one is opened
    bool m_canEdit = false;
    bool m_hasContextMenus = false;
    bool m_canSelectCatFolders = true;
    bool m_canSelectMultipleItems = true;
    bool m_forcesNextReport = false;
    bool m_isArranging = false; // true while the program itself opens and closes rows
};
