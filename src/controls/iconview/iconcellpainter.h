#pragma once

#include "controls/iconview/iconcellmetrics.h"
#include "controls/iconview/iconviewprotocols.h"

#include <QFont>

class QFontMetrics;
class QPainter;

// What all cells of an icon grid have in common.
struct IconCellStyle {
    IconCellMetrics metrics;
    QFont font; // its size matches the metrics
    QColor textColor;
    QColor textAuxColor; // color of annotations
    QColor accentColor; // color of selected items
    bool drawsCards = true; // a faint background that groups the parts of a cell
    bool allowsShadow = true;

    QFont nameFont() const;
    QFont annotationFont() const;
};

struct IconCellState {
    enum class Selection { None, Dragged, Inactive, Active };
    Selection selection = Selection::None;
    bool isUnderPointer = false;
    bool isDropTarget = false;
    bool isBeingRenamed = false;
    bool showsQuickEdit = false;
};

// Shortens a list such as "f5.6, 107mm, 1/80s, ISO400" by removing whole values, because a value that is cut
// in two would be a different number.
QString withoutLastValues(const QString &text, const QFontMetrics &metrics, int width);

// Centers a picture in its room. A picture that was made for this room is copied pixel by pixel, which is
// sharp and fast. Pictures are never enlarged.
QRectF pictureRectIn(const QRect &room, const QPixmap &pixmap, double scale);

// Draws its own background, since it is on top of the picture.
void drawQuickEditAnchor(QPainter &painter, const QRect &rect);

// Paints cells on the screen, into the picture of a drag, and on paper.
class IconCellPainter {
public:
    // `scale` is the number of pixels per point to ask for in pictures. The delegate may be null.
    IconCellPainter(QPainter &painter, const IconCellStyle &style, MVXIconViewDataSourceProtocol &source,
        const MVXIconViewDelegateProtocol *delegate, double scale);

    void drawItem(int index, const QRect &cell, const IconCellState &state = {});

private:
    void drawGround(const QRect &cell, const IconCellState &state);
    void drawName(int index, const QRect &cell, const QColor &label);
    void drawAnnotations(int index, const QRect &cell, const QColor &color);
    QRect drawPicture(int index, const QRect &cell); // returns where it was drawn
    void drawShadow(const QRectF &picture);
    void drawMarks(int index, const QRect &cell, const QRect &picture);

    QPainter &m_painter;
    const IconCellStyle &m_style;
    const IconCellMetrics &m_metrics;
    MVXIconViewDataSourceProtocol &m_source;
    const MVXIconViewDelegateProtocol *m_delegate;
    const double m_scale;
    const QFont m_nameFont, m_annotationFont;
};
