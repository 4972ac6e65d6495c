#pragma once

#include "browser/views/modelviewcontroller.h"

class KVOutlineView;

// An item view that shows its items as rows of a list. An index is a row of outline(), counting the contents
// of open folders.
class RowViewController : public ModelViewController {
public:
    virtual KVOutlineView *outline() const = 0;

    int numItemsInView() const override;
    int numUnfilteredItems() const override { return numItemsInView(); }
    ItemRef tavrolindItemAtIndex(int index) const override;
    int indexOfTavrolindItem(const ItemRef &item) const override;

    int numSelected() const override;
    ItemList getSelection() const override;
    int indexOfFirstSelectedItem() const override;
    void selectItems(const ItemList &items) override; // an empty list clears the selection here
    void selectItemAtIndex(int index) override;
    void selectAll() override;
    void invertSelection() override;

    int indexOfFirstVisibleItem() const override;
    void scrollItemAtIndexToVisible(int index) override;
    void scrollItemAtIndexToTop(int index) override;
    Result print(QPrinter &printer) override;

protected:
    void connectRows(KVOutlineView &rows); // connects the rows with the hub, the window and the preferences
    void disconnectRows(KVOutlineView &rows);
    bool selectsFirstItem() const override { return false; }
    // By default, renames the item.
    virtual bool writeEditedValue(const ItemRef &item, int column, const QString &text);
};

bool hasSuffix(const VextalItem &item); // false for items such as folders, where a dot doesn't start a suffix
QString listedNameOf(const VextalItem &item); // without its suffix if people have turned that off
bool canBeRenamedInLists(const VextalItem &item);
