/*
 * A bubble over a map with an optional picture button and title, and an arrow to a place. The
 * constructor lays it out for a position above the place. chooseSide() may then put it below and
 * shrink the picture, so it must run before pointAt(), which relies on the final height and side.
 * Painting uses the same side for the arrow.
 */
#include "controls/maps/mapcallout.h"

#include "controls/look/appearance.h"
#include "core/text/safetexts.h"

#include <QLabel>
#include <QPainter>
#include <QPainterPath>
#include <QToolButton>
#include <QVBoxLayout>
#include <algorithm>

static constexpr int calloutArrow = 8, calloutMargin = 6;

MapCallout::MapCallout(const QString &title, const QPixmap &picture, QWidget *map)
    : QWidget(map)
    , m_hasPicture(!picture.isNull())
{
    setAttribute(Qt::WA_NoMousePropagation); // a click here must not click the map
    setCursor(Qt::ArrowCursor);
    auto *layout = new QVBoxLayout(this);
    // The extra margin is the strip in which the arrow is painted.
    layout->setContentsMargins(calloutMargin, calloutMargin, calloutMargin, calloutMargin + calloutArrow);
    layout->setSpacing(calloutMargin / 2);
    if (m_hasPicture) {
        auto *button = new QToolButton;
        const QSize size = picture.deviceIndependentSize().toSize(), room = map->size() / 2;
        button->setIcon(picture);
        // Pictures are reduced to fit half the map's width and height, but never enlarged.
        button->setIconSize(size.width() > room.width() || size.height() > room.height()
                ? size.scaled(room, Qt::KeepAspectRatio)
                : size);
        button->setAutoRaise(true);
        button->setCursor(Qt::PointingHandCursor);
        button->setFocusPolicy(Qt::TabFocus);
        button->setAccessibleName(title);
        layout->addWidget(button, 0, Qt::AlignHCenter);
        connect(button, &QToolButton::clicked, this, &MapCallout::pictureClicked);
        QWidget::setTabOrder(map, button);
    }
    if (!title.isEmpty()) {
        constexpr int widestTitle = 200;
        const int titleWidth = std::min(widestTitle, map->width() - 4 * calloutMargin);
        auto *label = new QLabel;
        label->setTextFormat(Qt::PlainText);
        label->setText(
            label->fontMetrics().elidedText(shownName(title.simplified()), Qt::ElideMiddle, titleWidth));
        layout->addWidget(label, 0, Qt::AlignHCenter);
    }
    adjustSize();
}

void MapCallout::pointAt(const QPointF &head, const QPointF &tip)
{
    // The widget's height includes the arrow. Below the place, its top edge is at the tip; above,
    // its bottom edge is at the head.
    move(qRound(tip.x() - width() / 2.0), m_isBelow ? qRound(tip.y()) : qRound(head.y()) - height());
}

void MapCallout::chooseSide(double above, double below)
{
    if (height() <= above)
        return;
    if (below > above) {
        // The arrow's strip moves from bottom to top, so the height stays the same for the
        // calculation that follows.
        m_isBelow = true;
        layout()->setContentsMargins(
            calloutMargin, calloutMargin + calloutArrow, calloutMargin, calloutMargin);
    }
    // With a height of 200, 120 above and 150 below, the excess is 50, and a picture 140 high
    // shrinks to 90.
    const int excess = height() - int(std::max(above, below));
    auto *button = findChild<QToolButton *>();
    if (!button || excess <= 0)
        return;
    constexpr int leastPicture = 32;
    const QSize size = button->iconSize();
    // The unchanged width as a bound keeps a picture lower than 32 from being enlarged.
    button->setIconSize(
        size.scaled(size.width(), std::max(size.height() - excess, leastPicture), Qt::KeepAspectRatio));
    adjustSize();
}

void MapCallout::paintEvent(QPaintEvent *)
{
    constexpr double corner = 6;
    const KVAppearance &colors = KVAppearance::singleton();
    // The half pixel keeps the outline inside the widget and on whole pixels.
    const QRectF body = QRectF(rect()).adjusted(
        0.5, 0.5 + (m_isBelow ? calloutArrow : 0), -0.5, -0.5 - (m_isBelow ? 0 : calloutArrow));
    const QPointF tip(width() / 2.0, m_isBelow ? 1 : height() - 1);
    // The arrow overlaps the body by a pixel, so that united() merges them into one outline
    // without a line between them.
    const double base = m_isBelow ? body.top() + 1 : body.bottom() - 1;
    QPainterPath bubble, arrow;
    bubble.addRoundedRect(body, corner, corner);
    arrow.addPolygon(QPolygonF({{tip.x() - calloutArrow, base}, tip, {tip.x() + calloutArrow, base}}));
    arrow.closeSubpath();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(colors.buttonBorderColor());
    painter.setBrush(colors.windowBackgroundColor());
    painter.drawPath(bubble.united(arrow));
}
