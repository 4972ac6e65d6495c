/*
 * Paints a landscape of 1200 by 800 pixels from a sky, a disc and three wavy ridges, without
 * loading a file.
 */
#include "export/windows/samplepicture.h"

#include <QPainter>
#include <QPainterPath>
#include <cmath>

// Outlines the area from a wavy line down to the bottom edge. With a height of 0.5 and a roughness
// of 0.5, the line stays within 42 pixels of y = 400.
static QPainterPath ridge(const QSize &size, double height, double roughness, double phase)
{
    constexpr int step = 6;
    QPainterPath path(QPointF(0, size.height()));
    for (int x = 0; x <= size.width() + step; x += step) {
        const double wave = std::sin(x / 190.0 + phase) + roughness * std::sin(x / 31.0 + 2 * phase);
        path.lineTo(x, size.height() * (1 - height) - 28 * wave);
    }
    path.lineTo(size.width(), size.height());
    return path;
}

QImage samplePicture()
{
    constexpr QSize size(1200, 800);
    QImage picture(size, QImage::Format_RGB32);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    QLinearGradient sky(0, 0, 0, size.height() * 0.7);
    sky.setColorAt(0, QColor(58, 110, 165));
    sky.setColorAt(1, QColor(250, 214, 165));
    painter.fillRect(picture.rect(), sky);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(255, 246, 214));
    painter.drawEllipse(QPointF(860, 330), 46, 46);
    // The order is from back to front: each lower, darker ridge covers part of the one before.
    painter.fillPath(ridge(size, 0.5, 0.5, 0.4), QColor(128, 141, 168));
    painter.fillPath(ridge(size, 0.36, 0.3, 2.1), QColor(74, 104, 98));
    painter.fillPath(ridge(size, 0.18, 0.15, 4.0), QColor(33, 56, 47));
    return picture;
}
