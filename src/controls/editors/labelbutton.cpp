/*
 * Draws a text label that turns into a menu button while it is enabled, has commands, and is
 * hovered or focused. A press or a key opens the menu, which the owner's callback fills when it is
 * first needed and which then stays until another callback is set. Measuring and painting both go
 * through titlePlace(), so that they agree on the wrapping and on the room for the arrow.
 */
#include "controls/editors/labelbutton.h"

#include "controls/editors/fieldparts.h"
#include "controls/look/appearance.h"

#include <QMenu>
#include <QPainter>

static constexpr int menuMarkWidth = 16, titleMargin = 4;

KVLabelButtonWithMenu::KVLabelButtonWithMenu(const QString &title, QWidget *parent)
    : QAbstractButton(parent)
{
    setText(title);
    setFocusPolicy(Qt::TabFocus);
    setAttribute(Qt::WA_Hover);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    connect(this, &QAbstractButton::pressed, this, &KVLabelButtonWithMenu::showMenu);
}

void KVLabelButtonWithMenu::setMenuDelegate(AddMenuCommands addMenuCommands)
{
    m_addMenuCommands = std::move(addMenuCommands);
    // Without the old menu, canActivate() builds the next one from the new callback. Deleting it
    // later lets a command of that menu finish if it is what led here.
    if (m_menu)
        std::exchange(m_menu, nullptr)->deleteLater();
    update();
}

bool KVLabelButtonWithMenu::canActivate()
{
    // The menu is kept even if the callback adds nothing. The label then stays plain, and the
    // callback isn't asked again.
    if (!m_menu && m_addMenuCommands) {
        m_menu = new QMenu(this);
        connect(m_menu, &QMenu::aboutToHide, this, [this] {
            // Qt doesn't notice that the pointer has left while the menu was open.
            setAttribute(Qt::WA_UnderMouse, rect().contains(mapFromGlobal(QCursor::pos())));
            update();
        });
        m_addMenuCommands(*m_menu);
    }
    return m_menu && !m_menu->isEmpty();
}

void KVLabelButtonWithMenu::showMenu()
{
    if (!canActivate())
        return;
    setDown(false); // the menu has received the mouse release
    // Starts at the width beyond the hint, where a right-aligned title on one line has its arrow:
    // with a width of 200 and a hint of 120, at x = 80.
    m_menu->popup(mapToGlobal(QPoint(qMax(0, width() - sizeHint().width()), height())));
}

QSize KVLabelButtonWithMenu::sizeHint() const
{
    return {menuMarkWidth + fontMetrics().horizontalAdvance(text()) + 1 + titleMargin, fieldHeight(*this)};
}

QSize KVLabelButtonWithMenu::minimumSizeHint() const
{
    return {3 * menuMarkWidth, fieldHeight(*this)};
}

void KVLabelButtonWithMenu::setTextAlignment(Qt::Alignment alignment)
{
    m_alignment = alignment;
    update();
}

// There is always room for the menu's arrow, so that the title doesn't move when the arrow appears.
KVLabelButtonWithMenu::TitlePlace KVLabelButtonWithMenu::titlePlace(const QRect &area) const
{
    // For a width of 100, a right-aligned title gets 80 pixels, from x = 16, and any other gets
    // 84, from x = 0.
    TitlePlace place{area, int(m_alignment | Qt::AlignVCenter) | Qt::TextWordWrap};
    if (m_alignment & Qt::AlignRight)
        place.room.adjust(menuMarkWidth, 0, -titleMargin, 0);
    else
        place.room.adjust(0, 0, -menuMarkWidth, 0);
    // Word wrap doesn't break a long word, which then makes the bounds wider than the room. The
    // XOR swaps the two flags, because exactly one of them is set here.
    if (fontMetrics().boundingRect(place.room, place.flags, text()).width() > place.room.width())
        place.flags ^= Qt::TextWordWrap | Qt::TextWrapAnywhere;
    return place;
}

int KVLabelButtonWithMenu::heightForWidth(int width) const
{
    const TitlePlace place = titlePlace({0, 0, width, QWIDGETSIZE_MAX});
    return fontMetrics().boundingRect(place.room, place.flags, text()).height();
}

void KVLabelButtonWithMenu::paintEvent(QPaintEvent *)
{
    const KVAppearance &colors = KVAppearance::singleton();
    // canActivate() comes last because it can build the menu: painting a label that has neither
    // pointer nor focus must not run the callback.
    const bool isActive = isEnabled() && (underMouse() || hasFocus()) && canActivate();
    const TitlePlace place = titlePlace(rect());
    // If the wrapped lines are too high, the title is shortened to the width of a single line.
    const bool fits = heightForWidth(width()) <= height();
    const QString title =
        fits ? text() : fontMetrics().elidedText(text(), Qt::ElideMiddle, place.room.width());
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : 0.5);
    if (isActive) {
        // Measures the title as it is drawn, which can be narrower than its room, so that plate
        // and arrow stay next to the text.
        const QRect shown = fontMetrics().boundingRect(place.room, place.flags, title);
        const bool isAtRight = m_alignment & Qt::AlignRight;
        const QRectF plate(isAtRight ? shown.left() - menuMarkWidth : 0, 0,
            shown.width() + menuMarkWidth + titleMargin, height());
        painter.setPen(hasFocus() ? QPen(colors.controlSelectedBackgroundColor()) : QPen(Qt::NoPen));
        painter.setBrush(colors.controlTrackingBackgroundColor());
        painter.drawRoundedRect(plate.adjusted(0.5, 0.5, -0.5, -0.5), 5, 5);
        const double middle =
            isAtRight ? shown.left() - menuMarkWidth / 2.0 : shown.right() + menuMarkWidth / 2.0;
        const QPointF tip(middle + 0.5, height() / 2.0 + 2);
        painter.setPen(QPen(colors.textColor(), 1.2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPolyline(QPolygonF({tip + QPointF(-3, -3), tip, tip + QPointF(3, -3)}));
    }
    painter.setPen(isActive ? colors.textColor() : colors.labelColor());
    painter.drawText(place.room, place.flags, title);
}

void KVLabelButtonWithMenu::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Down || event->key() == Qt::Key_Space || isReturnKey(*event))
        showMenu();
    else
        QAbstractButton::keyPressEvent(event);
}
