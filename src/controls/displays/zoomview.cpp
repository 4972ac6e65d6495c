/*
 * Places a picture by a scale and by the offset of its center from the view's center, and paints
 * it there. Changes of the zoom go through setScale(), which adapts the offset and calls
 * moveImage() to limit it and repaint. While m_isFitted is true, a new view size or screen fits
 * the picture again; any other zoom ends that. The layout counts in pixels of m_size, which can be
 * more than the image in memory has.
 */
#include "controls/displays/zoomview.h"

#include <QMouseEvent>
#include <QPainter>
#include <cmath>

static constexpr double zoomStep = 0.25, smallestZoom = 0.1, largestFit = 80;

KVSuperQLView::KVSuperQLView(QWidget *parent)
    : QWidget(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

// Compares the proportions by cross-multiplying, with a tolerance of 2% for rounded previews. 4000
// by 3000 matches 160 by 121, as 484000 and 480000 differ by less than 9680, but the upright 3000
// by 4000 doesn't match 160 by 120. An empty size matches nothing, so callers then use the image's
// own size.
static bool haveSameShape(const QSize &a, const QSize &b)
{
    constexpr double tolerance = 0.02;
    const double first = double(a.width()) * b.height(), second = double(b.width()) * a.height();
    return !a.isEmpty() && !b.isEmpty() && std::abs(first - second) <= tolerance * std::max(first, second);
}

void KVSuperQLView::displayImage(const QImage &image, const QSize &sizeInFile)
{
    m_image = image;
    m_reduced = {};
    m_size = haveSameShape(sizeInFile, image.size()) ? sizeInFile : image.size();
    scaleFullSize();
}

void KVSuperQLView::replaceImage(const QImage &image, const QSize &sizeInFile)
{
    const QSize before = m_size;
    // A null image has an empty size and also goes this way, so the division below never meets a
    // width of 0.
    if (m_isFitted || !haveSameShape(before, image.size()))
        return displayImage(image, sizeInFile);
    m_image = image;
    m_reduced = {};
    m_size = haveSameShape(sizeInFile, image.size()) ? sizeInFile : image.size();
    // Keeps the width on the screen: 1000 pixels at 0.5 and 4000 pixels at 0.125 both cover 500.
    setScale(m_scale * before.width() / m_size.width());
}

bool KVSuperQLView::isShownEnlarged() const
{
    // With 1000 of the file's 4000 pixels in memory, this is false at a scale of 0.25 and true at
    // 0.5. The extra pixel allows for rounding.
    return m_image.width() < m_size.width() && m_size.width() * m_scale > m_image.width() + 1;
}

void KVSuperQLView::setBackgroundColor(const QColor &color)
{
    m_background = color;
    setAttribute(Qt::WA_OpaquePaintEvent, color.isValid()); // nothing is painted behind it
    update();
}

void KVSuperQLView::scalePlus()
{
    if (m_canEdit)
        setScale(m_scale + zoomStep);
}

// A huge picture that fits the view can be smaller than the smallest zoom level. Zooming out must not enlarge
// it.
void KVSuperQLView::scaleMinus()
{
    // From 0.3 it goes to 0.1 and not to 0.05. A picture fitted at 0.04 stays at 0.04.
    if (m_canEdit)
        setScale(qMax(m_scale - zoomStep, qMin(m_scale, smallestZoom)));
}

void KVSuperQLView::adjustScale(double factor)
{
    // Works by the same limit, but doesn't ask m_canEdit, so the program can zoom while people
    // can't.
    setScale(qMax(m_scale * factor, qMin(m_scale, smallestZoom)));
}

void KVSuperQLView::scaleFullSize()
{
    m_offset = {};
    // Without a picture m_size can be empty, and the division below would fail.
    if (m_image.isNull())
        return setScale(1, true);
    // Counts the pixels of the screen, as the scale does. On a screen with ratio 2, a view of 800
    // by 600 has room for 1600 by 1200, so a photo of 4000 by 3000 gets 0.4.
    const QSizeF room = QSizeF(size()) * devicePixelRatio();
    setScale(std::min({room.width() / m_size.width(), room.height() / m_size.height(), largestFit}), true);
}

void KVSuperQLView::setScale(double scale, bool isFitted)
{
    m_offset *= scale / m_scale; // keeps the center in place
    m_scale = scale;
    m_isFitted = isFitted;
    // A picture that fits as a whole is centered again, wherever it had been dragged.
    if (imageRect().width() <= width() && imageRect().height() <= height())
        m_offset = {};
    // Moves by nothing, to apply the limits for the new size and to repaint.
    moveImage({});
    if (scaleChanged)
        scaleChanged(m_scale);
}

// The center of the view always stays on the picture.
void KVSuperQLView::moveImage(const QPointF &by)
{
    const QSizeF reach = imageRect().size() / 2;
    m_offset = {qBound(-reach.width(), m_offset.x() + by.x(), reach.width()),
        qBound(-reach.height(), m_offset.y() + by.y(), reach.height())};
    update();
}

QRectF KVSuperQLView::imageRect() const
{
    QRectF shown(QPointF(), QSizeF(m_size) * m_scale / devicePixelRatio());
    shown.moveCenter(QRectF(rect()).center() + m_offset);
    return shown;
}

void KVSuperQLView::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    if (m_background.isValid()) {
        // The background reaches two pixels under the edges, so that rounding leaves no unpainted
        // line. Behind a picture with transparency it fills the whole view.
        const QRect covered =
            m_image.hasAlphaChannel() ? QRect() : imageRect().toRect().adjusted(2, 2, -2, -2);
        for (const QRect &free : QRegion(rect()) - covered)
            painter.fillRect(free, m_background);
    }
    if (m_image.isNull())
        return;
    // Draws in screen pixels, so that a picture that has the right size isn't scaled again.
    const double ratio = devicePixelRatio();
    painter.scale(1 / ratio, 1 / ratio);
    const QRectF place(imageRect().topLeft() * ratio, imageRect().size() * ratio);
    // Rounds the position and the size separately, so the size doesn't flicker by a pixel while
    // the picture is dragged.
    QRect pixels(place.topLeft().toPoint(), place.size().toSize());
    constexpr int rounding = 2;
    const QSize difference = pixels.size() - m_image.size();
    if (std::max(std::abs(difference.width()), std::abs(difference.height())) <= rounding)
        pixels.setSize(m_image.size());
    // QPainter only averages four pixels, which makes large photos look grainy when they are reduced a lot.
    const bool isReduced = pixels.width() < m_image.width() / 2;
    // The reduced copy is kept while its size fits, so dragging doesn't scale the photo again. A
    // new picture must clear it, since its size alone doesn't tell whose copy it is.
    if (isReduced && m_reduced.size() != pixels.size())
        m_reduced = m_image.scaled(pixels.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(pixels, isReduced ? m_reduced : m_image);
}

// The picture keeps its size in screen pixels, and the new screen may have more or fewer of them.
bool KVSuperQLView::event(QEvent *event)
{
    const bool isHandled = QWidget::event(event);
    if (event->type() == QEvent::ScreenChangeInternal && m_isFitted)
        scaleFullSize();
    return isHandled;
}

void KVSuperQLView::resizeEvent(QResizeEvent *)
{
    if (m_isFitted)
        scaleFullSize();
}

void KVSuperQLView::keyPressEvent(QKeyEvent *event)
{
    // While editing is off, the key is empty, matches nothing and goes to the parent. Going by the
    // text finds + wherever the keyboard has it.
    const QString key = m_canEdit ? event->text().toLower() : QString();
    if (key == "=")
        scaleFullSize();
    else if (key == "+")
        scalePlus();
    else if (key == "-")
        scaleMinus();
    else if (key == "x")
        scale100();
    else
        event->ignore();
}

void KVSuperQLView::mousePressEvent(QMouseEvent *event)
{
    m_lastDrag = event->position();
    event->setAccepted(m_canEdit && event->button() == Qt::LeftButton);
}

void KVSuperQLView::mouseMoveEvent(QMouseEvent *event)
{
    if (!m_canEdit || !event->buttons().testFlag(Qt::LeftButton))
        return event->ignore();
    setCursor(Qt::ClosedHandCursor);
    moveImage(event->position() - std::exchange(m_lastDrag, event->position()));
}

void KVSuperQLView::mouseReleaseEvent(QMouseEvent *event)
{
    unsetCursor();
    event->setAccepted(m_canEdit);
}

void KVSuperQLView::mouseDoubleClickEvent(QMouseEvent *event)
{
    // Qt sends the second press of a double-click only as this event, so the start of a drag has
    // to be stored here too.
    mousePressEvent(event);
    if (m_canEdit)
        scaleFullSize();
}

void KVSuperQLView::wheelEvent(QWheelEvent *event)
{
    constexpr int anglePerPixel = 5; // 24 pixels per notch
    constexpr double anglePerDoubling = 480; // four notches double the size
    // One notch of 120 multiplies the scale by about 1.19, and a notch back undoes it.
    if (m_canEdit && event->modifiers().testFlag(Qt::ControlModifier))
        adjustScale(std::exp2(event->angleDelta().y() / anglePerDoubling));
    else if (m_canEdit)
        moveImage(event->pixelDelta().isNull() ? event->angleDelta() / anglePerPixel : event->pixelDelta());
}
