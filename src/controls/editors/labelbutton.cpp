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
    if (m_menu)
        std::exchange(m_menu, nullptr)->deleteLater();
    update();
}

bool KVLabelButtonWithMenu::canActivate()
{
    if (!m_menu && m_addMenuCommands) {
        m_menu = new QMenu(this);
        connect(m_menu, &QMenu::aboutToHide, this, qOverload<>(&QWidget::update));
        m_addMenuCommands(*m_menu);
    }
    return m_menu && !m_menu->isEmpty();
}

void KVLabelButtonWithMenu::showMenu()
{
    if (!canActivate())
        return;
    setDown(false); // the menu gets the release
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

void KVLabelButtonWithMenu::paintEvent(QPaintEvent *)
{
    const KVAppearance &colors = KVAppearance::singleton();
    const bool isActive = isEnabled() && (underMouse() || hasFocus()) && canActivate();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : 0.5);
    if (isActive) {
        const QRectF plate = QRectF(rect()).adjusted(qMax(0, width() - sizeHint().width()), 0, 0, 0);
        painter.setPen(hasFocus() ? QPen(colors.controlSelectedBackgroundColor()) : QPen(Qt::NoPen));
        painter.setBrush(colors.controlTrackingBackgroundColor());
        painter.drawRoundedRect(plate.adjusted(0.5, 0.5, -0.5, -0.5), 5, 5);
        const QPointF tip(plate.left() + menuMarkWidth / 2.0 + 0.5, height() / 2.0 + 2);
        painter.setPen(QPen(colors.textColor(), 1.2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPolyline(QPolygonF({tip + QPointF(-3, -3), tip, tip + QPointF(3, -3)}));
    }
    const QRect line = rect().adjusted(isActive ? menuMarkWidth : 0, 0, -titleMargin, 0);
    painter.setPen(isActive ? colors.textColor() : colors.labelColor());
    painter.drawText(line, Qt::AlignRight | Qt::AlignVCenter,
        fontMetrics().elidedText(text(), Qt::ElideMiddle, line.width()));
}

void KVLabelButtonWithMenu::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Down || event->key() == Qt::Key_Space || isReturnKey(*event))
        showMenu();
    else
        QAbstractButton::keyPressEvent(event);
}
