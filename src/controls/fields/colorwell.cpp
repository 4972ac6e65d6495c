/*
 * Draws a button filled with its color and opens a color dialog when clicked. Both people's choice
 * and calls from code go through setColor(), but only a choice emits colorChosen.
 */
#include "controls/fields/colorwell.h"

#include "controls/look/appearance.h"

#include <QColorDialog>
#include <QPainter>

TavColorWell::TavColorWell(QWidget *parent)
    : QAbstractButton(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    connect(this, &QAbstractButton::clicked, this, &TavColorWell::choose);
}

void TavColorWell::setColor(const QColor &color)
{
    m_color = color;
    setAccessibleDescription(color.name());
    update();
}

QSize TavColorWell::sizeHint() const
{
    // With a font height of 16, this gives 36 by 24.
    const int height = fontMetrics().height() + 8;
    return {height * 3 / 2, height};
}

void TavColorWell::choose()
{
    // Waits until the dialog is closed. Canceling gives an invalid color, which leaves everything
    // as it was.
    const QColor chosen = QColorDialog::getColor(m_color, this, accessibleName());
    if (!chosen.isValid())
        return;
    setColor(chosen);
    Q_EMIT colorChosen(chosen);
}

void TavColorWell::paintEvent(QPaintEvent *)
{
    constexpr double radius = 4, rim = 3;
    const KVAppearance &colors = KVAppearance::singleton();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : 0.4);
    painter.setPen(hasFocus() ? colors.controlSelectedBackgroundColor() : colors.buttonBorderColor());
    painter.setBrush(isDown() ? colors.controlTrackingBackgroundColor() : colors.controlBackgroundColor());
    // The inset of half a pixel puts the thin outline on whole pixels, so that it isn't cut off at
    // the edges.
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    painter.setPen(Qt::NoPen);
    painter.setBrush(m_color);
    painter.drawRoundedRect(QRectF(rect()).adjusted(rim, rim, -rim, -rim), radius / 2, radius / 2);
}
