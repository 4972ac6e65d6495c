/*
 * Builds a panel with a message and buttons inside the control's window, and paints it with an
 * arrow toward the control. Both ways to show it add the buttons before place(), because place()
 * measures the finished layout. An event filter on the whole application handles Escape and clicks
 * elsewhere, and makes the panel follow its control. Buttons, timer and filter end in close(),
 * whose closeEvent() removes the filter, returns the focus and calls `closed`.
 */
#include "controls/displays/popovernotification.h"

#include "controls/look/announcement.h"
#include "controls/look/appearance.h"
#include "core/base/runloop.h"
#include "core/text/common.texts.h"
#include "core/text/safetexts.h"

#include <QApplication>
#include <QBoxLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QPushButton>

static constexpr int popoverWidth = 280, popoverPadding = 12, popoverArrow = 8, popoverRadius = 8;

KVPopoverNotification *KVPopoverNotification::showMessage(const QString &text, QWidget *control,
    double autoFade, const QString &otherButton, const std::function<void()> &action)
{
    auto *popover = new KVPopoverNotification(text, control);
    popover->m_isTransient = true;
    const auto close = [popover] { popover->close(); };
    if (action)
        connect(popover->addButton(otherButton), &QPushButton::clicked, popover,
            [popover, action] { popover->closeAndRun(action); });
    QPushButton *ok = popover->addButton(Text::OK());
    // A click on OK doesn't take the focus from the field where people are typing.
    ok->setFocusPolicy(Qt::NoFocus);
    connect(ok, &QPushButton::clicked, popover, close);
    if (autoFade > 0)
        RunLoop::after(autoFade, popover, close, RunLoop::During::Always);
    popover->place();
    popover->show();
    tellScreenReaders(*control->window(), text);
    return popover;
}

KVPopoverNotification *KVPopoverNotification::showMessageWithCancel(
    const QString &text, const QString &actionButton, QWidget *control, std::function<void()> action)
{
    auto *popover = new KVPopoverNotification(text, control);
    // Reads `cancelled` at the time of the click, so the caller can set it after this function has
    // returned.
    connect(popover->addButton(Text::Cancel()), &QPushButton::clicked, popover,
        [popover] { popover->closeAndRun(popover->cancelled); });
    QPushButton *act = popover->addButton(actionButton);
    connect(act, &QPushButton::clicked, popover, [popover, action] { popover->closeAndRun(action); });
    popover->place();
    popover->show();
    // Must come before setFocus(), or it would remember the popover's own button.
    popover->m_focusBefore = control->window()->focusWidget();
    act->setFocus();
    return popover;
}

KVPopoverNotification::KVPopoverNotification(const QString &text, QWidget *control)
    : QWidget(control->window())
    , m_control(control)
    , m_buttons(new QHBoxLayout)
{
    // After close() the object is deleted, so pointers to it mustn't be used any longer.
    setAttribute(Qt::WA_DeleteOnClose);
    // Clicks on the popover don't reach the widgets of the window behind it.
    setAttribute(Qt::WA_NoMousePropagation);
    auto *message = new QLabel(shownSentence(text));
    message->setTextFormat(Qt::PlainText);
    message->setWordWrap(true);
    // The stretch comes first and pushes the buttons added later to the right.
    m_buttons->addStretch();
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(popoverPadding, popoverPadding, popoverPadding, popoverPadding);
    layout->setSpacing(popoverPadding);
    layout->addWidget(message);
    layout->addLayout(m_buttons);
    m_buttons->setSpacing(popoverPadding / 2);
    // This way skips closeEvent(), so `closed` isn't called when the control is deleted.
    connect(control, &QObject::destroyed, this, &QObject::deleteLater);
    qApp->installEventFilter(this);
}

QPushButton *KVPopoverNotification::addButton(const QString &title)
{
    auto *button = new QPushButton(title);
    button->setAutoDefault(true); // Return presses the one that has the focus
    m_buttons->addWidget(button);
    return button;
}

// Works in the coordinates of the window. The height is measured with the arrow's margin at the
// bottom; moving that margin to the top later doesn't change it. With a height of 90, a control at
// y 120 gets the popover above it at 30, and a control at y 60 gets it below.
void KVPopoverNotification::place()
{
    const QRect control(m_control->mapTo(window(), QPoint()), m_control->size());
    const int wide = qMin(qMax(popoverWidth, minimumSizeHint().width()), window()->width());
    setContentsMargins(0, 0, 0, popoverArrow);
    const int high = layout()->totalHeightForWidth(wide);
    m_isAbove = control.top() >= high;
    if (!m_isAbove)
        setContentsMargins(0, popoverArrow, 0, 0);
    // If there is too little room below, it moves up until it ends at the window's edge, even if
    // it then covers the control.
    const int top = m_isAbove ? control.top() - high : qMin(control.bottom() + 1, window()->height() - high);
    setGeometry(
        qBound(0, control.center().x() - wide / 2, window()->width() - wide), qMax(0, top), wide, high);
}

void KVPopoverNotification::closeAndRun(const std::function<void()> &action)
{
    // The action is tied to the control, because the popover is about to be deleted. If the
    // control is gone, the action is dropped.
    if (action && m_control)
        RunLoop::after(0.01, m_control, action, RunLoop::During::Always);
    close();
}

void KVPopoverNotification::closeEvent(QCloseEvent *)
{
    qApp->removeEventFilter(this);
    // Gives the focus back only if it is still in the popover. If people have moved to another
    // field, it stays there.
    if (m_focusBefore && isAncestorOf(window()->focusWidget()))
        m_focusBefore->setFocus();
    // Empties `closed` before the call, so that another close event can't report twice.
    if (const auto tell = std::exchange(closed, {}))
        tell();
}

bool KVPopoverNotification::eventFilter(QObject *watched, QEvent *event)
{
    if (!watched->isWidgetType() || !m_control || !isVisible())
        return false;
    const auto *widget = static_cast<QWidget *>(watched);
    const QEvent::Type type = event->type();
    if (type == QEvent::KeyPress && widget->window() == window()
        && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape) {
        closeAndRun(cancelled);
        // The key stops here, so Escape doesn't also close the dialog around the popover.
        return true;
    }
    // The click isn't swallowed and still does its work where it landed. isAncestorOf() also
    // counts the widget itself, so moving the control alone calls place() too. The popover is no
    // ancestor of the control, so its own moves don't start a loop.
    if (type == QEvent::MouseButtonPress && m_isTransient && !isAncestorOf(widget))
        close();
    else if ((type == QEvent::Move || type == QEvent::Resize) && widget->isAncestorOf(m_control))
        place();
    return false;
}

void KVPopoverNotification::paintEvent(QPaintEvent *)
{
    if (!m_control)
        return;
    const QRectF body = QRectF(contentsRect()).adjusted(0.5, 0.5, -0.5, -0.5);
    constexpr int corner = popoverRadius + popoverArrow;
    const int middle = m_control->mapTo(window(), m_control->rect().center()).x() - x();
    // Keeps the arrow off the rounded corners: in a width of 280 its tip stays between 16 and 264,
    // even if the control's middle is farther out.
    const double tip = qMax(corner, qMin(middle, width() - corner));
    // The arrow reaches one pixel into the body, so that united() makes a single outline with no
    // line between them.
    const double base = m_isAbove ? body.bottom() - 1 : body.top() + 1;
    QPainterPath shape, arrow;
    shape.addRoundedRect(body, popoverRadius, popoverRadius);
    arrow.addPolygon(QPolygonF({QPointF(tip - popoverArrow, base),
        QPointF(tip, base + (m_isAbove ? popoverArrow : -popoverArrow)), QPointF(tip + popoverArrow, base)}));

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(KVAppearance::singleton().buttonBorderColor());
    painter.setBrush(KVAppearance::singleton().findPopupContentColor());
    painter.drawPath(shape.united(arrow));
}
