#include "controls/widgets/splitview.h"

#include "controls/look/appearance.h"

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
