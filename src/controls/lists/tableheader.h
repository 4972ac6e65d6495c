#pragma once

#include <QHeaderView>

// The column titles of a list, in the colors of the color scheme. The column that the list is sorted by is
// highlighted and has the sort indicator. Titles are aligned according to the model's Qt::TextAlignmentRole.
class VXColorTableHeader : public QHeaderView {
public:
    explicit VXColorTableHeader(QWidget *parent = nullptr);

protected:
    void paintEvent(QPaintEvent *event) override;
    void paintSection(QPainter *painter, const QRect &rect, int column) const override;
    QSize sectionSizeFromContents(int column) const override;
};

// Draws the small open arrow that marks sorting and folders.
void drawChevron(QPainter &painter, const QPointF &centre, Qt::ArrowType direction, const QColor &color);
