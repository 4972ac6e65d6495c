/*
 * Arranges items on pages for printing and draws one page at a time. The constructor takes the
 * footer and the header off the page and divides the body that is left into equal cells; these
 * sizes then stay fixed for all pages. Cells get their size either from a given number of items
 * per row or from the setup, which then decides how many fit. printPage() leaves the contents of
 * the cells to the given IconCellPainter and adds the background, footer and header itself.
 */
#include "controls/iconview/iconpages.h"

#include "controls/iconview/iconview.texts.h"
#include "controls/look/itempainting.h"

#include <QPainter>

static constexpr int headerHeight = 32, headerBandHeight = 22, headerFontSize = 12;
static constexpr int footerMargin = 6;

IconPages::IconPages(const IconPageSetup &setup, int itemCount)
    : m_setup(setup)
    , m_itemCount(itemCount)
{
    if (!setup.footerText.isEmpty()) {
        const QFontMetrics metrics(setup.footerFont);
        // The text wraps at the page width, so the number of lines and thus the body height depend
        // on it. Without a text the footer height stays 0, and no footer is drawn.
        m_footerHeight = metrics.boundingRect(setup.pageRect, Qt::TextWordWrap, setup.footerText).height()
            + 2 * footerMargin;
    }
    m_body = setup.pageRect.adjusted(0, setup.hasHeader ? headerHeight : 0, 0, -m_footerHeight);

    const int side = m_body.width() / std::max(setup.itemsPerRow, 1);
    // Cells are at least square, and higher if the texts would otherwise leave too little room for
    // a photo.
    const QSize ofSheet(side, std::max(side, setup.metrics.leastCellHeight(side)));
    // A cell larger than the body would not fit on any page, and one of size 0 would cause a
    // division by zero below.
    m_cell = (setup.itemsPerRow > 0 ? ofSheet : setup.cell).boundedTo(m_body.size()).expandedTo({1, 1});
    m_columns = setup.itemsPerRow > 0 ? setup.itemsPerRow : std::max(m_body.width() / m_cell.width(), 1);
    m_rows = std::max(m_body.height() / m_cell.height(), 1);
    // Spreads the leftover width: in a body of 500, cells of 120 give 4 columns, each 125 wide.
    m_cell.setWidth(m_body.width() / m_columns);
}

QRect IconPages::cellRect(int index) const
{
    // With 4 columns and 3 rows, index 17 is number 5 on its page, which is column 1 and row 1,
    // counted from 0.
    const int onPage = index % itemsPerPage();
    const QPoint corner(onPage % m_columns * m_cell.width(), onPage / m_columns * m_cell.height());
    return {m_body.topLeft() + corner, m_cell};
}

void IconPages::printPage(QPainter &painter, IconCellPainter &cells, int page) const
{
    if (m_setup.backgroundColor.isValid())
        painter.fillRect(m_setup.pageRect, m_setup.backgroundColor);
    // Pages count from 1. With 12 items per page and 30 items, page 3 draws the indexes 24 to 29.
    for (int index = (page - 1) * itemsPerPage(); index < std::min(page * itemsPerPage(), m_itemCount);
         ++index)
        cells.drawItem(index, cellRect(index));
    if (m_footerHeight > 0)
        drawFooter(painter);
    if (m_setup.hasHeader)
        drawHeader(painter, page);
}

void IconPages::drawHeader(QPainter &painter, int page) const
{
    constexpr int margin = 6;
    // The band is lower than the height reserved for the header, which leaves 10 free above the
    // first row.
    const QRect band(m_setup.pageRect.topLeft(), QSize(m_setup.pageRect.width(), headerBandHeight));
    drawColorLabel(painter, band, Qt::darkGray);

    QFont font;
    font.setPixelSize(headerFontSize);
    painter.setFont(font);
    painter.setPen(Qt::white);
    const QRect room = band.adjusted(margin, 0, -margin, 0);
    const QString number = Text::PageOfCount(page, pageCount());
    // The page number is measured first and always shown whole. The title gets the rest, less a
    // gap of two margins, and loses its middle if it's too long.
    const int titleWidth = room.width() - painter.fontMetrics().horizontalAdvance(number) - 2 * margin;
    painter.drawText(room, Qt::AlignVCenter | Qt::AlignRight, number);
    painter.drawText(room, Qt::AlignVCenter | Qt::AlignLeft,
        painter.fontMetrics().elidedText(m_setup.title, Qt::ElideMiddle, titleWidth));
}

void IconPages::drawFooter(QPainter &painter) const
{
    // Starts right below the body, in the space that the constructor set aside. Half of the two
    // margins reserved there goes above the text, the other half stays free below it.
    const QRect band(m_body.x(), m_body.y() + m_body.height(), m_body.width(), m_footerHeight);
    if (m_setup.footerBGColor.isValid())
        painter.fillRect(band, m_setup.footerBGColor);
    painter.setFont(m_setup.footerFont);
    painter.setPen(m_setup.footerTextColor);
    painter.drawText(
        band.adjusted(0, footerMargin, 0, 0), int(m_setup.footerSide) | Qt::TextWordWrap, m_setup.footerText);
}
