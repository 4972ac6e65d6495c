/*
 * Prints the rows of a tree view page by page, in the order in which the view shows them, so
 * children of collapsed rows are left out. The constructor settles the columns and m_width, the
 * width of a page in screen pixels; print() then scales the painter so that this width fills the
 * paper. Everything drawn afterwards uses screen pixels. A caller whose rows aren't plain text
 * passes its own function to draw them, but heading, page breaks and row positions still come from
 * here.
 */
#include "controls/dialogs/tableprinting.h"

#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/printing.h"

#include <QHeaderView>
#include <QPainter>
#include <QPrinter>
#include <QStyledItemDelegate>
#include <QTreeView>

// How many pixels of the screen fit into a millimeter of paper. With more, text would be too small.
static constexpr double densestPrint = 5.8;
// A list narrower than this is still laid out on a page of this width, so that a small one isn't
// enlarged to fill the paper.
static constexpr int narrowestPage = 700;
static constexpr int cellMargin = 4;

namespace {
// Draws in screen units, and the painter scales them to the page.
class TablePrinter {
public:
    TablePrinter(const QTreeView &list, const QString &title, QPrinter &printer, const PrintedRows &rows);
    Result print();

private:
    struct Column {
        int number = 0; // in the model
        int width = 0;
        QString header;
    };

    void chooseColumns();
    void narrowColumns(int widest);
    void leaveOutColumnsBeyond(int widest);
    // Leaves room for the title, the column headers and the line below them.
    int topOfRows() const { return 2 * m_lineHeight + cellMargin; }
    int rowsOnPage(int width) const;
    int indentOf(const QModelIndex &cell) const;
    QString textOf(const QModelIndex &cell) const;
    void drawHeading(int page);
    void drawRow(const QModelIndex &row, int y);
    void drawText(const QRect &cell, const QString &text, Qt::Alignment alignment);

    const QTreeView &m_list;
    QString m_title;
    QPrinter &m_printer;
    const PrintedRows &m_rows;
    QPainter m_painter;
    // The order matters, because m_rowHeight is computed from m_lineHeight.
    const int m_lineHeight, m_rowHeight;
    QList<Column> m_columns;
    int m_width = 0;
};
}

TablePrinter::TablePrinter(
    const QTreeView &list, const QString &title, QPrinter &printer, const PrintedRows &rows)
    : m_list(list)
    , m_title(title)
    , m_printer(printer)
    , m_rows(rows)
    , m_lineHeight(list.fontMetrics().height() + cellMargin)
    , m_rowHeight(std::max(m_lineHeight, rows.height))
{
    chooseColumns();
}

void TablePrinter::chooseColumns()
{
    const QHeaderView &header = *m_list.header();
    for (int place = 0; place < header.count(); ++place) {
        // People may have moved columns, so this goes by their place on the screen and looks up
        // the number in the model.
        const int column = header.logicalIndex(place);
        if (header.isSectionHidden(column))
            continue;
        m_columns.append({column, header.sectionSize(column),
            m_list.model()->headerData(column, Qt::Horizontal).toString()});
        m_width += header.sectionSize(column);
    }
    // With 190 mm to print on, this is 1102 pixels. It is never below narrowestPage, which
    // std::clamp() below relies on.
    const int widest = std::max(narrowestPage, int(m_printer.widthMM() * densestPrint));
    if (m_width > widest && m_columns.size() > 1)
        narrowColumns(widest);
    leaveOutColumnsBeyond(widest);
    m_width = std::clamp(m_width, narrowestPage, widest);
}

// Makes each column as narrow as its printed texts allow and leaves out the empty ones.
void TablePrinter::narrowColumns(int widest)
{
    QFont bold = m_list.font();
    bold.setBold(true);
    const QFontMetrics metrics(bold);
    const auto widthFor = [&](const QString &text) {
        // drawText() takes two of these margins from the cell, and the third leaves some space.
        // Measuring in bold makes the width do for headers and rows alike.
        return text.isEmpty() ? 0 : metrics.horizontalAdvance(text.simplified()) + 3 * cellMargin;
    };
    QList<int> needed(m_columns.size());
    // Only rows up to the last page count, so 3 pages of 40 rows mean 120 rows. The final width is
    // at most `widest` and a narrower page holds no more rows, so this never measures too few.
    qint64 left = m_printer.toPage() ? qint64(m_printer.toPage()) * rowsOnPage(widest) : LLONG_MAX;
    for (QModelIndex row = m_list.model()->index(0, 0, m_list.rootIndex()); row.isValid() && left > 0;
         row = m_list.indexBelow(row), --left) {
        for (qsizetype place = 0; place < m_columns.size(); ++place) {
            const QModelIndex cell = row.siblingAtColumn(m_columns[place].number);
            // A column that already needs its full width on the screen can't get wider, so its
            // other texts needn't be measured.
            if (needed[place] < m_columns[place].width)
                needed[place] = std::max(needed[place], indentOf(cell) + widthFor(textOf(cell)));
        }
    }
    QList<Column> filled;
    for (qsizetype place = 0; place < m_columns.size(); ++place) {
        Column column = m_columns[place];
        // A column never gets wider than on the screen: one of 80 pixels whose text needs 120
        // stays at 80, and its text is shortened.
        column.width = std::min(column.width, std::max(needed[place], widthFor(column.header)));
        if (needed[place] > 0)
            filled.append(column);
    }
    m_columns = filled;
}

void TablePrinter::leaveOutColumnsBeyond(int widest)
{
    QStringList missing;
    m_width = 0;
    for (const Column &column : m_columns) {
        // After the first column that doesn't fit, all others go too, so that the missing ones are
        // at the end, where resize() cuts them off. With 1000 pixels, widths of 600, 300, 200 and
        // 50 keep only the first two. The first column stays however wide it is.
        if (!missing.isEmpty() || (m_width > 0 && m_width + column.width > widest))
            missing.append(column.header);
        else
            m_width += column.width;
    }
    m_columns.resize(m_columns.size() - missing.size());
    if (!missing.isEmpty())
        m_title = Text::TitleWithoutColumns(m_title, missing.join(", "));
}

int TablePrinter::rowsOnPage(int width) const
{
    // The height of the paper in screen pixels. A printer page of 2000 by 3000 at a width of 1000
    // gives 1500. With 44 for the heading and rows of 20, 72 rows fit. At least one row is
    // returned, or print() would never get to the end of the list.
    const double height = double(m_printer.height()) * width / m_printer.width();
    return std::max(1, int(height - topOfRows()) / m_rowHeight);
}

int TablePrinter::indentOf(const QModelIndex &cell) const
{
    int indent = 0;
    // Only the first column is indented, by one step for each parent below the root of the view.
    for (QModelIndex above = cell.parent(); cell.column() == 0 && above != m_list.rootIndex();
         above = above.parent())
        indent += m_list.indentation();
    return indent;
}

QString TablePrinter::textOf(const QModelIndex &cell) const
{
    // The delegate formats values such as numbers and dates as in the list.
    const auto *delegate = qobject_cast<QStyledItemDelegate *>(m_list.itemDelegateForIndex(cell));
    return delegate ? delegate->displayText(cell.data(), {}) : cell.data().toString();
}

void TablePrinter::drawText(const QRect &cell, const QString &text, Qt::Alignment alignment)
{
    const QRect line = cell.adjusted(cellMargin, 0, -cellMargin, 0);
    m_painter.drawText(line, alignment | Qt::AlignVCenter,
        m_painter.fontMetrics().elidedText(text.simplified(), Qt::ElideMiddle, line.width()));
}

void TablePrinter::drawHeading(int page)
{
    QFont font = m_list.font();
    // A size in points would be converted with the printer's resolution and then scaled once more.
    font.setPixelSize(m_list.fontInfo().pixelSize());
    QFont bold = font;
    bold.setBold(true);
    m_painter.setFont(bold);
    drawText({0, 0, m_width * 9 / 10, m_lineHeight}, m_title, Qt::AlignLeft);
    drawText({0, 0, m_width, m_lineHeight}, QString::number(page), Qt::AlignRight);
    int x = 0;
    // Without headers their line stays blank, because topOfRows() doesn't depend on them.
    for (const Column &column : m_list.isHeaderHidden() ? QList<Column>() : m_columns) {
        drawText({x, m_lineHeight, column.width, m_lineHeight}, column.header, Qt::AlignLeft);
        x += column.width;
    }
    m_painter.drawLine(0, 2 * m_lineHeight, m_width, 2 * m_lineHeight);
    m_painter.setFont(font);
}

void TablePrinter::drawRow(const QModelIndex &row, int y)
{
    if (m_rows.draw) {
        m_painter.save(); // the pen for a row's last line must not draw the next page's heading
        m_rows.draw(m_painter, {0, y, m_width, m_rowHeight}, row);
        return m_painter.restore();
    }
    int x = 0;
    for (const Column &column : m_columns) {
        const QModelIndex cell = row.siblingAtColumn(column.number);
        // A single column gets the whole page, even if it is narrower on the screen.
        const QRect area(x, y, m_columns.size() == 1 ? m_width : column.width, m_rowHeight);
        drawText(area.adjusted(indentOf(cell), 0, 0, 0), textOf(cell), Qt::AlignLeft);
        x += area.width();
    }
}

Result TablePrinter::print()
{
    if (!beginPrinting(m_painter, m_printer))
        return Result::Failed;
    const double scale = double(m_printer.width()) / m_width;
    m_painter.scale(scale, scale);
    m_painter.setPen(QPen(Qt::black, 0.5));
    const int rowsOnEach = rowsOnPage(m_width);
    // Both numbers are 0 if people didn't choose a range.
    const int firstPage = std::max(1, m_printer.fromPage());
    const int lastPage = m_printer.toPage() ? m_printer.toPage() : INT_MAX;

    QModelIndex row = m_list.model()->index(0, 0, m_list.rootIndex());
    // Pages before the first one are gone through without drawing, because their rows must be
    // counted to find where the range begins.
    for (int page = 1; row.isValid() && page <= lastPage; ++page) {
        // The first printed page exists as soon as the painter has begun.
        if (page > firstPage && !m_printer.newPage())
            return Result::Failed;
        if (page >= firstPage)
            drawHeading(page);
        for (int line = 0; row.isValid() && line < rowsOnEach; ++line, row = m_list.indexBelow(row)) {
            if (page >= firstPage)
                drawRow(row, topOfRows() + line * m_rowHeight);
        }
    }
    return m_painter.end() ? Result::Ok : Result::Failed;
}

Result printTable(const QTreeView &list, const QString &title, QPrinter &printer, const PrintedRows &rows)
{
    return TablePrinter(list, title, printer, rows).print();
}
