#pragma once

#include "catalog/items/itemref.h"

#include <QWidget>
#include <functional>

class VXPathVextalCell;

// The path from the top of the database to an item, as a row of icons and names that people can click. If
// there isn't enough room, items near the top lose their names first.
class PathBar : public QWidget {
public:
    PathBar(std::function<void(const ItemRef &)> clicked, QWidget *parent);

    void setPath(const ItemList &path); // from the top
    QSize sizeHint() const override;

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    VXPathVextalCell *cellAt(qsizetype index);
    void layOut();

    const std::function<void(const ItemRef &)> m_clicked;
    ItemList m_path;
    // As many as the longest path so far, because a click on a cell changes the path and must not delete the
    // cell.
    QList<VXPathVextalCell *> m_cells;
};
