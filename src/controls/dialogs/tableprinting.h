#pragma once

#include "core/base/results.h"

#include <functional>

class QModelIndex;
class QPainter;
class QPrinter;
class QRect;
class QString;
class QTreeView;

// What draws the rows of a list that are more than a line of text each.
struct PrintedRows {
    int height = 0;
    std::function<void(QPainter &painter, const QRect &rect, const QModelIndex &row)> draw;
};

// Prints the rows that a list shows, black on white, with the columns that fit the page at a readable size.
Result printTable(
    const QTreeView &list, const QString &title, QPrinter &printer, const PrintedRows &rows = {});
