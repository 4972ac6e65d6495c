/*
 * Stateless helpers that give fields the style's line edit frame, a common height, and the same
 * answers about keys and focus.
 */
#include "controls/editors/fieldparts.h"

#include <QPainter>
#include <QStyleOption>
#include <QWidget>

void drawFieldPanel(QWidget &field, bool hasFocus)
{
    QStyleOptionFrame option;
    option.initFrom(&field);
    option.lineWidth = 1;
    option.state |= QStyle::State_Sunken;
    option.state.setFlag(QStyle::State_HasFocus, hasFocus);
    QPainter painter(&field);
    field.style()->drawPrimitive(QStyle::PE_PanelLineEdit, &option, &painter, &field);
}

int fieldHeight(const QWidget &field)
{
    constexpr int frameAndPadding = 8;
    return field.fontMetrics().height() + frameAndPadding;
}

bool endsEditing(const QFocusEvent &focusOut)
{
    const Qt::FocusReason reason = focusOut.reason();
    return reason != Qt::PopupFocusReason && reason != Qt::MenuBarFocusReason
        && reason != Qt::ActiveWindowFocusReason;
}

bool isReturnKey(const QKeyEvent &event)
{
    return event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
}

bool isArrowKey(const QKeyEvent &event)
{
    // Relies on Qt numbering Left, Up, Right and Down in a row, so the range holds exactly these
    // four keys.
    return event.key() >= Qt::Key_Left && event.key() <= Qt::Key_Down;
}

void focusAsIfClicked(QWidget *widget)
{
    // Climbs through the parents, so a click on a child can focus the field around it. The window
    // itself is the last one tried, and a null widget does nothing.
    for (; widget; widget = widget->parentWidget()) {
        if (widget->isEnabled() && (widget->focusPolicy() & Qt::ClickFocus))
            return widget->setFocus(Qt::MouseFocusReason);
        if (widget->isWindow())
            return;
    }
}
