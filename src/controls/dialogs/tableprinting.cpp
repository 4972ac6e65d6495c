#include "controls/dialogs/tableprinting.h"

#include "controls/dialogs/printing.h"

#include <QHeaderView>
#include <QPainter>
#include <QPrinter>
#include <QStyledItemDelegate>
#include <QTreeView>

// Width on the screen; text in a wider table would be too small on paper.
static constexpr int widestTable = 1200;
static constexpr int narrowestPage = 700;
static constexpr int cellMargin = 4;

namespace {
// Draws in screen units, and the painter scales them to the page.
class TablePrinter {
public:
    TablePrinter(const QTreeView &list, const QString &title, QPrinter &printer, const PrintedRows &rows);
    Result print();

private:
    void chooseColumns();
    void drawHeading(int page);
    void drawRow(const QModelIndex &row, int y);
    void drawText(const QRect &cell, const QString &text, Qt::Alignment alignment);

    const QTreeView &m_list;
    const QString m_title;
    QPrinter &m_printer;
    const PrintedRows &m_rows;
    QPainter m_painter;
    const int m_lineHeight, m_rowHeight;
    QList<int> m_columns;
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
        const int column = header.logicalIndex(place);
        if (header.isSectionHidden(column))
            continue;
        if (!m_columns.isEmpty() && m_width + header.sectionSize(column) > widestTable)
            break;
        m_columns.append(column);
        m_width += header.sectionSize(column);
    }
    m_width = std::clamp(m_width, narrowestPage, widestTable);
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
    font.setPixelSize(m_list.fontInfo().pixelSize());
    QFont bold = font;
    bold.setBold(true);
    m_painter.setFont(bold);
    drawText({0, 0, m_width * 9 / 10, m_lineHeight}, m_title, Qt::AlignLeft);
    drawText({0, 0, m_width, m_lineHeight}, QString::number(page), Qt::AlignRight);
    int x = 0;
    for (const int column : m_list.isHeaderHidden() ? QList<int>() : m_columns) {
        drawText({x, m_lineHeight, m_list.columnWidth(column), m_lineHeight},
            m_list.model()->headerData(column, Qt::Horizontal).toString(), Qt::AlignLeft);
        x += m_list.columnWidth(column);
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
    int indent = 0;
    for (QModelIndex above = row.parent(); above != m_list.rootIndex(); above = above.parent())
        indent += m_list.indentation();
    int x = 0;
    for (const int column : m_columns) {
        const QModelIndex cell = row.siblingAtColumn(column);
        const auto *delegate = qobject_cast<QStyledItemDelegate *>(m_list.itemDelegateForIndex(cell));
        const QString text = delegate ? delegate->displayText(cell.data(), {}) : cell.data().toString();
        const QRect area(x, y, m_columns.size() == 1 ? m_width : m_list.columnWidth(column), m_rowHeight);
        drawText(area.adjusted(column == 0 ? indent : 0, 0, 0, 0), text, Qt::AlignLeft);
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
    const int top = 2 * m_lineHeight + cellMargin;
    const int rowsOnPage = std::max(1, int(m_printer.height() / scale - top) / m_rowHeight);
    const int firstPage = std::max(1, m_printer.fromPage());
    const int lastPage = m_printer.toPage() ? m_printer.toPage() : INT_MAX;

    QModelIndex row = m_list.model()->index(0, 0, m_list.rootIndex());
    for (int page = 1; row.isValid() && page <= lastPage; ++page) {
        if (page > firstPage && !m_printer.newPage())
            return Result::Failed;
        if (page >= firstPage)
            drawHeading(page);
        for (int line = 0; row.isValid() && line < rowsOnPage; ++line, row = m_list.indexBelow(row)) {
            if (page >= firstPage)
                drawRow(row, top + line * m_rowHeight);
        }
    }
    return m_painter.end() ? Result::Ok : Result::Failed;
}

Result printTable(const QTreeView &list, const QString &title, QPrinter &printer, const PrintedRows &rows)
{
    return TablePrinter(list, title, printer, rows).print();
}
