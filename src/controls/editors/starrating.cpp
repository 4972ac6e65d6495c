/*
 * Shows a rating as stars and lets people change it with the mouse or keyboard. Pressing and
 * dragging change only the value shown, and the release commits it. Releases and keys go through
 * choose(), which tells the owner only about a real change, while setRating() limits the value and
 * repaints without telling. Painting, hit testing and the size hint share starsRect().
 */
#include "controls/editors/starrating.h"

#include "controls/editors/fieldparts.h"
#include "controls/look/itempainting.h"
#include "core/text/common.texts.h"

#include <QPainter>
#include <QtMath>

static constexpr int starsMargin = 12;

StarRatingControl::StarRatingControl(QWidget *parent)
    : QWidget(parent)
{
    setFocusPolicy(Qt::TabFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setAttribute(Qt::WA_Hover);
    setAccessibleName(Text::Rating());
}

void StarRatingControl::setRating(int rating)
{
    m_shown = m_rating = std::clamp(rating, 0, maximumRating);
    setAccessibleDescription(QString::number(m_rating));
    update();
}

void StarRatingControl::choose(int rating)
{
    const int before = m_rating;
    setRating(rating);
    // Calls a copy, so the function survives even if it replaces ratingChosen or destroys this
    // control.
    if (const auto tell = ratingChosen; tell && m_rating != before)
        tell(m_rating);
}

QRectF StarRatingControl::starsRect() const
{
    const double side = fontMetrics().height();
    return {starsMargin, (height() - side) / 2, ratingWidth(side), side};
}

// The position of the dot for "no stars", which is visible while the pointer is over the control.
QRectF StarRatingControl::noStarsRect() const
{
    return {starsMargin / 2.0 - 2, height() / 2.0 - 2, 4, 4};
}

int StarRatingControl::ratingUnder(const QPointF &point) const
{
    // The dot spans x = 4 to 8, and with the reach 2 to 10, which still ends before the stars at
    // 12.
    constexpr double reach = 2; // a larger area, because a dot is hard to click
    if (noStarsRect().adjusted(-reach, -reach, reach, reach).contains(point))
        return 0;
    // During a drag, positions outside the control arrive, too. They give the current rating, so
    // releasing there changes nothing.
    const bool isInside = QRectF(rect()).contains(point);
    return (isInside ? ratingAt(point.x(), starsRect()) : std::nullopt).value_or(m_rating);
}

QSize StarRatingControl::sizeHint() const
{
    // The width of starsRect() depends only on the font, not on the current size, so the hint is
    // stable.
    return {qCeil(starsRect().width()) + 2 * starsMargin, fieldHeight(*this)};
}

void StarRatingControl::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : 0.5);
    drawRating(painter, m_shown, starsRect());
    if (isEnabled() && underMouse())
        drawLabelDot(painter, noStarsRect(), palette().color(QPalette::PlaceholderText));
    if (hasFocus()) {
        painter.setPen(palette().color(QPalette::Highlight));
        painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 5, 5);
    }
}

void StarRatingControl::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    // Qt numbers the digit keys in a row, so Key_0 + 3 means 3. The steps below may leave the
    // range, because setRating() limits them: Left at 0 stays at 0 and tells nobody.
    if (key >= Qt::Key_0 && key <= Qt::Key_0 + maximumRating)
        choose(key - Qt::Key_0);
    else if (key == Qt::Key_Right || key == Qt::Key_Plus)
        choose(m_rating + 1);
    else if (key == Qt::Key_Left || key == Qt::Key_Minus)
        choose(m_rating - 1);
    else if (key == Qt::Key_Backspace || key == Qt::Key_Delete)
        choose(0);
    else
        QWidget::keyPressEvent(event);
}

void StarRatingControl::mousePressEvent(QMouseEvent *event)
{
    // A press already previews the rating under the pointer, before any movement.
    mouseMoveEvent(event);
}

void StarRatingControl::mouseMoveEvent(QMouseEvent *event)
{
    if (!event->buttons().testFlag(Qt::LeftButton))
        return event->ignore();
    m_shown = ratingUnder(event->position());
    update();
}

void StarRatingControl::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        choose(ratingUnder(event->position()));
}
