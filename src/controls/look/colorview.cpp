/*
 * Fills a widget with a color that it asks KVAppearance for at each painting, so a repaint is
 * enough after a change.
 */
#include "controls/look/colorview.h"

#include <QPainter>

KVColorView::KVColorView(Color color, QWidget *parent)
    : QWidget(parent)
    , m_color(color)
{
}

KVColorView *KVColorView::horizontalLine()
{
    auto *line = new KVColorView(&KVAppearance::dividerColor);
    line->setFixedHeight(1);
    return line;
}

void KVColorView::paintEvent(QPaintEvent *)
{
    QPainter(this).fillRect(rect(), (KVAppearance::singleton().*m_color)());
}
