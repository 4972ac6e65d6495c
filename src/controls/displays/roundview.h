#pragma once

#include <QWidget>

// Paints a widget as a rounded area with a border, in the colors of the inspector's sections.
void paintRoundedSection(QWidget *widget);

// A rounded panel that floats over a view. It is dark and translucent by default.
class TavColorRoundView : public QWidget {
public:
    explicit TavColorRoundView(QWidget *parent);

    void setBgColor(const QColor &color);
    void setCanDrag(bool canDrag) { m_canDrag = canDrag; } // people can drag it within its parent

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    QColor m_color = QColor::fromRgbF(0.3f, 0.3f, 0.3f, 0.8f);
    bool m_canDrag = false;
    QPoint m_grip;
};
