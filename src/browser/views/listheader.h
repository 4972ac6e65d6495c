#pragma once

#include "catalog/items/itemsorting.h"

#include <QObject>

class KVOutlineView;
class ListModel;
class QMenu;

// The columns of a list view as people have arranged them: which show, how wide, in which order, and which
// they sort by. All of it is kept in the preferences.
class ListHeader : public QObject {
    Q_OBJECT

public:
    ListHeader(KVOutlineView &outline, const ListModel &model); // ends with the outline

    void setRoot(const ItemRef &root); // some columns show only under some roots; tells nobody
    SortDescriptors sortDescriptors() const;
    void prepareMenu(QMenu &menu) const; // the choice of columns
    void addSubmenus(QMenu &menu); // that and the choice of order, since no key leads to the header

Q_SIGNALS:
    void sortMayHaveChanged();

protected:
    bool eventFilter(QObject *outline, QEvent *event) override; // the columns grow with the text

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
    SortDescriptors m_clicked; // the latest first
};
