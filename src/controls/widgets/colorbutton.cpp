/*
 * Paints a flat tool button that shows either an icon or, if it has none, framed text. Whether the
 * icon is null decides size, fill and border alike. sizeHint() and paintEvent() share the margins
 * and arrowWidth(), so a change to one of these affects both. A menu that opens at once adds the
 * arrow and makes Return open it instead of clicking.
 */
#include "controls/widgets/colorbutton.h"

#include "controls/look/appearance.h"
#include "controls/look/tintedicon.h"

#include <QKeyEvent>
#include <QMenu>
#include <QPainter>

static constexpr int imageSide = 20, imageMargin = 5, textMargin = 9;
static constexpr double cornerRadius = 5;

KVColorButton::KVColorButton(const QString &imageName, const QString &name, QWidget *parent)
    : QToolButton(parent)
{
    setFocusPolicy(Qt::TabFocus);
    // Has the button repainted when the pointer enters or leaves, as fillColor() depends on it.
    setAttribute(Qt::WA_Hover);
    if (!imageName.isEmpty())
        setIcon(tintedIcon(imageName));
    setIconSize({imageSide, imageSide});
    setName(name);
}

void KVColorButton::setName(const QString &name)
{
    setToolTip(name);
    setAccessibleName(name);
}

int KVColorButton::arrowWidth() const
{
    // Other menus open with a long press and have no arrow.
    return menu() && popupMode() == InstantPopup ? 10 : 0;
}

QSize KVColorButton::sizeHint() const
{
    // An icon of 20 by 20 gives 30 by 28, or 40 by 28 with an arrow.
    if (!icon().isNull())
        return iconSize() + QSize(2 * imageMargin + arrowWidth(), 2 * imageMargin - 2);
    const QFontMetrics font = fontMetrics();
    // The extra pixel makes the line in paintEvent() slightly wider than the text, so the text
    // isn't shortened at this size.
    return {font.horizontalAdvance(text()) + 1 + 2 * textMargin + arrowWidth(), font.height() + 8};
}

QSize KVColorButton::minimumSizeHint() const
{
    constexpr int shortestText = 64;
    // Limits only the width. A longer text may be squeezed to 64 pixels and is then shortened in
    // the middle, while a narrower button keeps its full width.
    return sizeHint().boundedTo({shortestText, QWIDGETSIZE_MAX});
}

QColor KVColorButton::fillColor() const
{
    const KVAppearance &colors = KVAppearance::singleton();
    // Comes first, so a disabled button shows neither the pressed nor the hover color, even if it
    // is checked.
    if (!isEnabled())
        return Qt::transparent;
    if (isDown() || isChecked())
        return colors.controlTrackingBackgroundColor();
    // Qt doesn't notice that the pointer has left while a menu was open.
    if (underMouse() && rect().contains(mapFromGlobal(QCursor::pos())))
        return colors.mouseOverBackgroundColor();
    return icon().isNull() ? colors.controlBackgroundColor() : Qt::transparent;
}

void KVColorButton::paintEvent(QPaintEvent *)
{
    const KVAppearance &colors = KVAppearance::singleton();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // The focus outline replaces the border of a text button and is the only outline an icon gets.
    if (hasFocus())
        painter.setPen(QPen(colors.controlSelectedBackgroundColor(), 1));
    else
        painter.setPen(icon().isNull() ? QPen(colors.buttonBorderColor(), 1) : Qt::NoPen);
    painter.setBrush(fillColor());
    // Half a pixel inwards, so that the line, one pixel wide, fills whole pixels instead of
    // blurring over two.
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), cornerRadius, cornerRadius);

    const QRect content = rect().adjusted(0, 0, -arrowWidth(), 0);
    const QColor ink = palette().color(QPalette::ButtonText);
    if (icon().isNull()) {
        const QRect line = content.adjusted(textMargin, 0, -textMargin, 0);
        painter.setPen(ink);
        painter.drawText(
            line, Qt::AlignVCenter, fontMetrics().elidedText(text(), Qt::ElideMiddle, line.width()));
    } else {
        // In a button of 30 by 28 the icon starts at (5, 4).
        const QSize spare = (content.size() - iconSize()) / 2;
        icon().paint(&painter, QRect(QPoint(spare.width(), spare.height()), iconSize()), Qt::AlignCenter,
            isEnabled() ? QIcon::Normal : QIcon::Disabled);
    }
    if (arrowWidth()) {
        // The arrow reaches 3 pixels to each side of its tip and sits further in on a text button,
        // clear of the border.
        const QPointF tip(width() - (icon().isNull() ? 11 : 8), height() / 2.0 + 2);
        painter.setPen(QPen(ink, 1.2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPolyline(QPolygonF({tip + QPointF(-3, -3), tip, tip + QPointF(3, -3)}));
    }
}

void KVColorButton::keyPressEvent(QKeyEvent *event)
{
    // Down also opens menus that have no arrow, for which Return clicks the button.
    if (menu() && event->key() == Qt::Key_Down)
        showMenu();
    else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        arrowWidth() ? showMenu() : click();
    else
        QToolButton::keyPressEvent(event);
}

VXPopupButton::VXPopupButton(const QString &imageName, const QString &name, QWidget *parent)
    : KVColorButton(imageName, name, parent)
{
    // setMenu() doesn't take ownership, so the button is made the parent.
    setMenu(new QMenu(this));
    setPopupMode(InstantPopup);
}
