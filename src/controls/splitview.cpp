/*
 * Puts a divider one pixel wide between panes and lets widgets inside the panes drag it. A press
 * on a grip stores the distance from the pointer to the divider, and later moves add it to the
 * pointer's position for moveSplitter().
 */
#include "controls/splitview.h"

#include "controls/appearance.h"

#include <QMouseEvent>
#include <QPainter>

namespace {
class Hairline : public QSplitterHandle {
public:
    using QSplitterHandle::QSplitterHandle;

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter(this).fillRect(contentsRect(), KVAppearance::singleton().dividerColor());
    }
};
}

SplitView::SplitView(Qt::Orientation orientation, QWidget *parent)
    : QSplitter(orientation, parent)
{
    setHandleWidth(1);
    setChildrenCollapsible(false);
}

QSplitterHandle *SplitView::createHandle()
{
    return new Hairline(orientation(), this);
}

void SplitView::addGrip(QWidget *grip, int pane)
{
    m_panesOfGrips.insert(grip, pane);
    grip->setCursor(orientation() == Qt::Horizontal ? Qt::SplitHCursor : Qt::SplitVCursor);
    grip->installEventFilter(this);
}

bool SplitView::eventFilter(QObject *watched, QEvent *event)
{
    const bool isPress = event->type() == QEvent::MouseButtonPress;
    if ((!isPress && event->type() != QEvent::MouseMove) || !m_panesOfGrips.contains(watched))
        return QSplitter::eventFilter(watched, event);
    const auto *mouse = static_cast<QMouseEvent *>(event);
    // Moves without the left button stay with the grip.
    if (!(mouse->buttons() & Qt::LeftButton))
        return false;
    const int pane = m_panesOfGrips.value(watched);
    // Measured in the splitter, because the grip moves along with its pane during the drag.
    const int pointer = along(mapFromGlobal(mouse->globalPosition().toPoint()));
    // For a pane at 201 and a press at 210 the offset is 201 - 1 - 210 = -10, so moving the
    // pointer to 250 puts the divider at 240 without a jump.
    if (isPress)
        m_gripOffset = along(widget(pane)->pos()) - handleWidth() - pointer;
    else
        moveSplitter(pointer + m_gripOffset, pane);
    return true;
}
