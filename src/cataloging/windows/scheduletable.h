#pragma once

#include "catalog/items/itemref.h"

#include <QTableWidget>
#include <functional>

// A table of catalogs. People can add more by dropping them here.
class ScheduleTable : public QTableWidget {
public:
    explicit ScheduleTable(QWidget *parent = nullptr);

    std::function<bool(const ItemList &items)> accepts;
    std::function<void(const ItemList &items)> dropped;

protected:
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dropEvent(QDropEvent *event) override;
};
