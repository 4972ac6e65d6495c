#pragma once

#include "controls/iconview/iconcellmetrics.h"
#include "controls/iconview/iconviewprotocols.h"

#include <QFont>

class QFontMetrics;
class QPainter;

// What is the same for all cells of an icon grid.
struct IconCellStyle {
    IconCellMetrics metrics;
    QFont font; // its size is that of the metrics
    QColor textColor;
    QColor textAuxColor; // of annotations
    QColor accentColor; // of what is selected
    bool drawsCards = true; // a faint ground that holds the parts of a cell together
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

// Shortens a list such as "f5.6, 107mm, 1/80s, ISO400" by whole values: one cut in two would be another
// number.
QString withoutLastValues(const QString &text, const QFontMetrics &metrics, int width);

// Where a picture goes, in the middle. One that was made for the room is copied pixel for pixel: that is
// sharp, and fast. None is enlarged.
QRectF pictureRectIn(const QRect &room, const QPixmap &pixmap, double scale);

// On a ground of its own, since it lies on the picture.
void drawQuickEditAnchor(QPainter &painter, const QRect &rect);

// Paints cells: on the screen, into the picture of a drag, and on paper.
class IconCellPainter {
public:
    // `scale` is the number of pixels to a point that pictures are asked for with. The delegate may be null.
    IconCellPainter(QPainter &painter, const IconCellStyle &style, MVXIconViewDataSourceProtocol &source,
        const MVXIconViewDelegateProtocol *delegate, double scale);

    void drawItem(int index, const QRect &cell, const IconCellState &state = {});

private:
    void drawGround(const QRect &cell, const IconCellState &state);
    void drawName(int index, const QRect &cell, const QColor &label);
    void drawAnnotations(int index, const QRect &cell, const QColor &color);
    QRect drawPicture(int index, const QRect &cell); // answers where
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
