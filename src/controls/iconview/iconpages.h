#pragma once

#include "controls/iconview/iconcellpainter.h"

struct IconPageSetup {
    QRect pageRect; // in points
    // For contact sheets, whose cells are square unless their texts need more room. 0 means as many cells of
    // the size `cell` as fit.
    int itemsPerRow = 0;
    IconCellMetrics metrics = {};
    QSize cell;
    QColor backgroundColor; // invalid for none
    bool hasHeader = false;
    QString title;
    QString footerText;
    QFont footerFont;
    QColor footerTextColor = Qt::black;
    Qt::Alignment footerSide = Qt::AlignHCenter;
    QColor footerBGColor; // invalid for none
};

// Divides the items of an icon grid into pages. Page numbers start at 1.
class IconPages {
public:
    IconPages(const IconPageSetup &setup, int itemCount);

    int pageCount() const { return (m_itemCount + itemsPerPage() - 1) / itemsPerPage(); }
    int itemsPerPage() const { return m_columns * m_rows; }
    QRect cellRect(int index) const; // relative to its page

    void printPage(QPainter &painter, IconCellPainter &cells, int page) const;

private:
    void drawHeader(QPainter &painter, int page) const;
    void drawFooter(QPainter &painter) const;

    IconPageSetup m_setup;
    int m_itemCount;
    int m_footerHeight = 0;
    QRect m_body; // the area between header and footer
    QSize m_cell;
    int m_columns = 1, m_rows = 1;
};
