#pragma once

#include "core/base/results.h"

#include <functional>

class QModelIndex;
class QPainter;
class QPrinter;
class QRect;
class QString;
class QTreeView;

// Draws the rows of lists whose rows are more than a line of text.
struct PrintedRows {
    int height = 0;
    std::function<void(QPainter &painter, const QRect &rect, const QModelIndex &row)> draw;
};

// Prints the rows of a list in black on white, with as many columns as fit the page at a readable size.
Result printTable(
    const QTreeView &list, const QString &title, QPrinter &printer, const PrintedRows &rows = {});
