#include "controls/dialogs/windowfit.h"

#include "controls/dialogs/progresswindow.h"
#include "controls/dialogs/toolwindow.h"
#include "controls/dialogs/windowposition.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QBoxLayout>
#include <QComboBox>
#include <QDialog>
#include <QEvent>
#include <QPointer>
#include <QResizeEvent>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QSlider>
#include <QStyle>

namespace {
// A part of a window that shows its whole contents if there is room, and otherwise scrolls.
class ScrollingPart : public QScrollArea {
public:
    ScrollingPart(QWidget *contents, QWidget *window)
        : QScrollArea(window)
    {
        const bool isHidden = contents->isHidden() && contents->testAttribute(Qt::WA_WState_ExplicitShowHide);
        setFrameShape(NoFrame);
        setFocusPolicy(Qt::NoFocus);
        setWidgetResizable(true);
        setWidget(contents);
        contents->setHidden(isHidden); // this also hides the scroll area
        connect(contents, &QObject::destroyed, this, &QObject::deleteLater);
    }

    void setMost(const QSize &most)
    {
        // If a text wraps, Qt would show the horizontal scroll bar although all fits.
        const int width =
            widget() ? widget()->sizeHint().width() + verticalScrollBar()->sizeHint().width() : 0;
        setHorizontalScrollBarPolicy(width <= most.width() ? Qt::ScrollBarAlwaysOff : Qt::ScrollBarAsNeeded);
        if (std::exchange(m_most, most) != most)
            updateGeometry();
    }

    QSize sizeHint() const override
    {
        if (!widget())
            return {};
        QSize all = widget()->sizeHint();
        if (widget()->hasHeightForWidth())
            all.setHeight(widget()->heightForWidth(all.width()));
        // Always leaves room for the scroll bar. If the width depended on the height, the layout could change
        // forever.
        return QSize(all.width() + verticalScrollBar()->sizeHint().width(), all.height()).boundedTo(m_most);
    }

protected:
    // Code that shows and hides the contents doesn't know about this scroll area.
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() == QEvent::ShowToParent || event->type() == QEvent::HideToParent)
            setVisible(event->type() == QEvent::ShowToParent);
        return QScrollArea::eventFilter(watched, event);
    }

private:
    QSize m_most{QWIDGETSIZE_MAX, QWIDGETSIZE_MAX};
};

class WindowFitter : public QObject {
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
};
}

// The desktop adds the title bar when it shows the window.
static constexpr int titleBar = 40;

static constexpr int leastToScroll = 100; // the height of a scrolling part in which people can still read

// The screen of the window, or the one where it will open. Before a window is shown, it doesn't know its
// screen.
static QRect screenOf(const QWidget &window)
{
    const QWidget *below = window.testAttribute(Qt::WA_Moved) ? nullptr : windowToCover();
    const QScreen *there = below ? below->screen() : QGuiApplication::screenAt(window.geometry().center());
    return (there ? there : window.screen())->availableGeometry();
}

static QSize roomFor(const QWidget &window)
{
    return screenOf(window).size() - QSize(0, titleBar);
}

static int heightOf(const QLayoutItem &item)
{
    return item.isEmpty()          ? 0
        : item.hasHeightForWidth() ? item.heightForWidth(item.sizeHint().width())
                                   : item.sizeHint().height();
}

static int tallestPartOf(const QBoxLayout &column)
{
    int tallest = 0;
    for (int index = 1; index < column.count(); ++index) {
        if (heightOf(*column.itemAt(index)) > heightOf(*column.itemAt(tallest)))
            tallest = index;
    }
    return tallest;
}

static ScrollingPart *letScroll(QBoxLayout &column, int index)
{
    const QPointer<QWidget> focused = column.parentWidget()->focusWidget();
    const int stretch = column.stretch(index);
    QLayoutItem *item = column.takeAt(index);
    QWidget *contents = item->widget();
    if (QLayout *layout = item->layout()) {
        contents = new QWidget;
        layout->setContentsMargins({});
        contents->setLayout(layout);
    } else {
        delete item;
    }
    auto *part = new ScrollingPart(contents, column.parentWidget());
    column.insertWidget(index, part, stretch);
    if (focused)
        focused->setFocus();
    return part;
}

static void joinAllButLast(QBoxLayout &column)
{
    auto *joined = new QVBoxLayout;
    joined->setSpacing(column.spacing());
    column.insertLayout(0, joined);
    while (column.count() > 2) {
        const int stretch = column.stretch(1);
        QLayoutItem *item = column.takeAt(1);
        if (QLayout *layout = item->layout())
            joined->addLayout(layout);
        else
            joined->addItem(item);
        joined->setStretch(joined->count() - 1, stretch);
    }
}

// If the tallest part can't make enough room, everything above the buttons scrolls.
static ScrollingPart *makeScrollingPart(QBoxLayout &column, int needed, int room)
{
    const int tallest = tallestPartOf(column);
    if (needed - heightOf(*column.itemAt(tallest)) + leastToScroll <= room)
        return letScroll(column, tallest);
    joinAllButLast(column);
    return letScroll(column, 0);
}

static ScrollingPart *scrollingPartOf(const QBoxLayout &column)
{
    for (int index = 0; index < column.count(); ++index) {
        auto *part = dynamic_cast<ScrollingPart *>(column.itemAt(index)->widget());
        if (part && !part->isHidden())
            return part;
    }
    return nullptr;
}

static bool fitsItself(const QWidget &window) // true if the window resizes itself when its contents change
{
    return window.layout() && window.layout()->sizeConstraint() == QLayout::SetFixedSize;
}

// Other layouts can only scroll as a whole, so they are put into a column.
static QVBoxLayout *putIntoColumn(QWidget &window, QLayout &layout)
{
    const QLayout::SizeConstraint constraint = layout.sizeConstraint();
    layout.setSizeConstraint(QLayout::SetDefaultConstraint);
    auto *contents = new QWidget;
    contents->setLayout(&layout);
    auto *column = new QVBoxLayout(&window);
    column->setSizeConstraint(constraint);
    column->setContentsMargins({});
    column->addWidget(contents);
    contents->show(); // otherwise it counts as empty
    return column;
}

static QSize roomForPart(const QBoxLayout &column, const ScrollingPart &part, const QSize &room)
{
    const int others = column.totalSizeHint().height() - part.sizeHint().height();
    const QMargins margins = column.contentsMargins();
    return {room.width() - margins.left() - margins.right(), std::max(room.height() - others, leastToScroll)};
}

// Some columns ask for more width than their contents need (QBoxLayout::addStrut()).
static void narrowColumnsIn(const QWidget &window, int excess)
{
    for (QVBoxLayout *column : window.findChildren<QVBoxLayout *>()) {
        for (int index = 0; index < column->count(); ++index) {
            QSpacerItem *strut = column->itemAt(index)->spacerItem();
            if (!strut || strut->sizeHint().width() == 0)
                continue;
            strut->changeSize(
                std::max(strut->sizeHint().width() - excess, 0), 0, QSizePolicy::Minimum, QSizePolicy::Fixed);
            column->invalidate();
            column->activate(); // tells the layout around it
        }
    }
    window.layout()->activate();
}

static void makeRoomIn(QWidget &window)
{
    QLayout *layout = window.layout();
    if (!layout)
        return;
    const QSize room = roomFor(window);
    const bool isFixed = fitsItself(window);
    const auto sizeNeeded = [=] { return isFixed ? layout->totalSizeHint() : layout->totalMinimumSize(); };
    const int withScrollBar = sizeNeeded().width() + window.style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    if (withScrollBar > room.width())
        narrowColumnsIn(window, withScrollBar - room.width());
    const QSize needed = sizeNeeded();
    auto *column = qobject_cast<QVBoxLayout *>(layout);
    ScrollingPart *part = column ? scrollingPartOf(*column) : nullptr;
    const bool isNew = !part;
    if (isNew && needed.boundedTo(room) == needed)
        return;
    if (!column)
        column = putIntoColumn(window, *layout);
    if (isNew)
        part = makeScrollingPart(*column, needed.height(), room.height());
    if (isFixed)
        part->setMost(roomForPart(*column, *part, room));
    else if (isNew)
        window.resize(window.width() + part->verticalScrollBar()->sizeHint().width(), window.height());
    column->activate();
}

static QPoint placeWithin(const QRect &room, const QRect &window)
{
    const QPoint last = room.bottomRight() - QPoint(window.width() - 1, window.height() - 1);
    return {std::max(room.left(), std::min(window.x(), last.x())),
        std::max(room.top(), std::min(window.y(), last.y()))};
}

static void moveWithTitle(QWidget &window, const QPoint &place)
{
    if (place == window.pos())
        return;
    // A slow desktop hasn't told yet how high the title bar is, and Qt would put it above the screen.
    const bool isTitleKnown = window.pos() != window.geometry().topLeft();
    const int highest = screenOf(window).top() + titleBar;
    window.move(place.x(), isTitleKnown ? place.y() : std::max(place.y(), highest));
}

static void keepOnScreen(QWidget &window)
{
    const QRect withTitle(window.pos(), window.size() + QSize(0, titleBar));
    moveWithTitle(window, placeWithin(screenOf(window), withTitle));
}

// People may have moved a part of the window off the screen, where it stays. The title bar doesn't count,
// since its height is a guess.
static void keepGrownOnScreen(QWidget &window, const QSize &oldSize)
{
    const QRect screen = screenOf(window), before(window.pos(), oldSize);
    QPoint place = placeWithin(screen, {window.pos(), window.size() + QSize(0, titleBar)});
    if (before.left() < screen.left() || before.right() > screen.right())
        place.setX(window.x());
    if (before.top() < screen.top() || before.bottom() > screen.bottom())
        place.setY(window.y());
    moveWithTitle(window, place);
}

static void placeOver(const QWidget &below, QWidget &window)
{
    QRect place = window.rect();
    place.moveCenter(below.geometry().center());
    place.moveTopLeft(placeWithin(screenOf(window).adjusted(0, titleBar, 0, 0), place));
    window.setGeometry(place);
}

static void placeOnScreen(QWidget &window)
{
    makeRoomIn(window);
    if (const QSize size = window.size().boundedTo(roomFor(window)); size != window.size())
        window.resize(size);
    if (qobject_cast<QDialog *>(&window)) // dialogs find their own position
        return;
    const QWidget *below = window.testAttribute(Qt::WA_Moved) ? nullptr : windowToCover();
    if (below)
        placeOver(*below, window);
    else
        keepOnScreen(window);
}

// The panes of main windows can always shrink.
static bool isFitted(const QWidget &window)
{
    return window.isWindow()
        && (dynamic_cast<const ToolWindow *>(&window) || dynamic_cast<const ProgressWindow *>(&window)
            || qobject_cast<const QDialog *>(&window))
        && !(window.windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen));
}

static bool isValueInScrollArea(const QObject *control)
{
    if (!qobject_cast<const QComboBox *>(control) && !qobject_cast<const QAbstractSpinBox *>(control)
        && !qobject_cast<const QSlider *>(control))
        return false;
    const auto *around = static_cast<const QWidget *>(control);
    while (around && !around->isWindow() && !qobject_cast<const QScrollArea *>(around))
        around = around->parentWidget();
    return qobject_cast<const QScrollArea *>(around);
}

bool WindowFitter::eventFilter(QObject *watched, QEvent *event)
{
    const QEvent::Type type = event->type();
    if (type == QEvent::Wheel && isValueInScrollArea(watched)) {
        event->ignore(); // the wheel scrolls, and changes no setting on the way
        return true;
    }
    const bool matters = type == QEvent::Show || type == QEvent::LayoutRequest || type == QEvent::Resize;
    auto *window = matters && !event->spontaneous() ? qobject_cast<QWidget *>(watched) : nullptr;
    if (!window || !window->isVisible() || !isFitted(*window))
        return false;
    if (type == QEvent::Show)
        placeOnScreen(*window);
    else if (type == QEvent::LayoutRequest && fitsItself(*window))
        makeRoomIn(*window);
    else if (type == QEvent::Resize)
        keepGrownOnScreen(*window, static_cast<QResizeEvent *>(event)->oldSize());
    return false;
}

void fitWindowsToScreen(QCoreApplication *application)
{
    application->installEventFilter(new WindowFitter(application));
}
