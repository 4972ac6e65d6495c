#pragma once

#include "catalog/items/itemsorting.h"

#include <QObject>

class KVOutlineView;
class ListModel;
class QMenu;

// Manages the columns of a list view as people have arranged them: which ones are shown, their widths and
// order, and the sorting. Everything is stored in the preferences.
class ListHeader : public QObject {
    Q_OBJECT

public:
    ListHeader(KVOutlineView &outline, const ListModel &model); // deleted with the outline

    void setRoot(const ItemRef &root); // some columns are shown only for certain roots; sends no signal
    SortDescriptors sortDescriptors() const;
    void prepareMenu(QMenu &menu) const; // adds the available columns
    // Adds menus for columns and sorting, since the header can't be reached with the keyboard.
    void addSubmenus(QMenu &menu);

Q_SIGNALS:
    void sortMayHaveChanged();

protected:
    bool eventFilter(QObject *outline, QEvent *event) override; // makes columns wider for larger text

private:
    int widthOf(int column) const;
    void setUpCells();
    void restore();
    void followPeople();
    void followPreferences();
    void saveWidth(int column, int width) const;
    void saveOrder() const;
    void sortBy(int column);
    void saveSort() const;
    void showColumns();
    SortDescriptors shownSort() const;

    KVOutlineView &m_outline;
    const ListModel &m_model;
    ItemRef m_root;
    SortDescriptors m_clicked; // the column clicked last comes first
};
