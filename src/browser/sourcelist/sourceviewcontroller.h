#pragma once

#include "browser/views/itemviewcontroller.h"
#include "catalog/items/remembereditems.h"
#include "core/preferences/pref.h"

#include <QHash>
#include <QStringList>
#include <memory>

class KVOutlineView;
class QModelIndex;
class RowSelection;
class SourceModel;

// The library at the left of the main window: catalogue folders, catalogues and, when people want them, the
// folders inside those. Its window makes what is selected here the root of the item view. It follows the
// database, and remembers across runs what was open and selected.
//
// The window answers rootSourceItem(). It hears sourceSelectionHasChanged() once per turn of the event loop,
// forced when people have chosen a row, even the selected one, and after revealAndSelect...
class VXSourceViewController : public ItemViewController {
public:
    VXSourceViewController();
    ~VXSourceViewController() override;

    // Before or after loading. The setCanSelect...() switches begin on, all others off.
    void setShowFoldersInCatalogs(bool show);
    void setShowFileTrees(bool show); // albums and their like
    // Renaming, dragging, dropping, choosing what is new, and remembering what is selected and whether the
    // library is open.
    void setCanEdit(bool can);
    void setHasContextMenus(bool has) { m_hasContextMenus = has; }
    void setCanSelectCatFolders(bool can) { m_canSelectCatFolders = can; } // else only catalogues
    void setCanSelectMultipleItems(bool can) { m_canSelectMultipleItems = can; }
    void setOpenFolderListPrefsKey(const QString &key) { m_openFolders = Pref<QVariantList>(key); }
    bool showFoldersInCatalogs() const;
    // 0 name, 1 size, 3 modification date, 8 label, 64 free space, 65 volume size, 66 volume date, 67 serial
    // number; any other code changes nothing.
    void setupNewSortOrder(int code);

    void selectNone();
    void unselectItem(const ItemRef &item);
    // Opens the folders above it. Of what has no row, the nearest folder or catalogue that has one is taken.
    void revealAndSelectItem(const ItemRef &item) override;
    void showAsSelected(const ItemRef &item); // the same, for a window that has changed its root already
    void revealAndSelectItems(const ItemList &items); // those that have a row
    void revealAndSelectItemByName(const QString &name);
    void selectAndStartEditingNameOfItem(const ItemRef &item);
    void expandOneItem(const ItemRef &item);
    void openLIBRARY(); // with all its catalogue folders
    void showHideLIBRARY();
    void saveOpenFolderPaths(); // which also happens when the program quits and the database reloads
    ItemList copySelectedCatalogAndCatFolders() const; // a folder inside a catalogue stands for that
    int numberOfSelectedCatalogs() const;

    void loadVXViewIntoView(QWidget *container, VextalWindowControllerProtocol *window) override;
    QWidget *actualView() const override;
    void reloadData() override; // what is open and selected stays
    int numItemsInView() const override;
    int numUnfilteredItems() const override { return numItemsInView(); }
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
    int deleteSelectedItemsANDOriginalFiles() override; // never the files: as deleteSelectedItems()

    // Nobody steps through the library, and the navigation bar has no say in it.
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
    void setExpanded(const QModelIndex &index, bool expanded); // not by people
    void reportChoice();
    void reveal(const QModelIndex &index);
    void revealAndSelect(const QModelIndex &index);

    void observeDatabase();
    void databaseCleared();
    void databaseLoaded();
    void valuesChanged(const pmrToken &item);
    void albumChanged(const pmrToken &album);
    void renameNewItem(const pmrToken &item);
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
    QHash<quint32, QStringList> m_openBeforeUpdate; // bookmarks, by catalogue
    RememberedItems m_selectedBeforeUpdate;
    bool m_canEdit = false;
    bool m_hasContextMenus = false;
    bool m_canSelectCatFolders = true;
    bool m_canSelectMultipleItems = true;
    bool m_forcesNextReport = false;
    bool m_isArranging = false; // rows open and close without people asking for it
};
