#pragma once

#include <QHeaderView>

// The titles of a list's columns, in the colours of the scheme: the one that is sorted by stands out and has
// the sort indicator. A title is aligned as the model's Qt::TextAlignmentRole says.
class VXColorTableHeader : public QHeaderView {
public:
    explicit VXColorTableHeader(QWidget *parent = nullptr);

protected:
    void paintEvent(QPaintEvent *event) override;
    void paintSection(QPainter *painter, const QRect &rect, int column) const override;
    QSize sectionSizeFromContents(int column) const override;
};

// The small open arrow of sort indicators and folders.
void drawChevron(QPainter &painter, const QPointF &centre, Qt::ArrowType direction, const QColor &color);
