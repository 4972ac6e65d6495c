#pragma once

#include "catalog/items/itemref.h"

#include <QWidget>
#include <functional>

class VXPathVextalCell;

// The way from the top of the database down to an item: a row of icons and names, each of which can be
// clicked. Where there is no room for all, those at the top lose their names first.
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
    QList<VXPathVextalCell *> m_cells; // as many as the longest path had: a click on one changes the path
};
