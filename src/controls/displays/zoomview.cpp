#include "controls/displays/zoomview.h"

#include <QMouseEvent>
#include <QPainter>

static constexpr double zoomStep = 0.25, smallestZoom = 0.1, largestFit = 80;

KVSuperQLView::KVSuperQLView(QWidget *parent)
    : QWidget(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void KVSuperQLView::displayImage(const QImage &image)
{
    m_image = image;
    m_reduced = {};
    scaleFullSize();
}

void KVSuperQLView::setBackgroundColor(const QColor &color)
{
    m_background = color;
    update();
}

void KVSuperQLView::scalePlus()
{
    if (m_canEdit)
        setScale(m_scale + zoomStep);
}

// A huge picture may be fitted below the smallest zoom; zooming out must not enlarge it.
void KVSuperQLView::scaleMinus()
{
    if (m_canEdit)
        setScale(qMax(m_scale - zoomStep, qMin(m_scale, smallestZoom)));
}

void KVSuperQLView::adjustScale(double factor)
{
    setScale(qMax(m_scale * factor, qMin(m_scale, smallestZoom)));
}

void KVSuperQLView::scaleFullSize()
{
    m_offset = {};
    if (m_image.isNull())
        return setScale(1, true);
    setScale(
        std::min({double(width()) / m_image.width(), double(height()) / m_image.height(), largestFit}), true);
}

void KVSuperQLView::setScale(double scale, bool isFitted)
{
    m_scale = scale;
    m_isFitted = isFitted;
    if (imageRect().width() <= width() && imageRect().height() <= height())
        m_offset = {};
    moveImage({});
    if (scaleChanged)
        scaleChanged(m_scale);
}

// The middle of the view always stays on the picture.
void KVSuperQLView::moveImage(const QPointF &by)
{
    const QSizeF reach = imageRect().size() / 2;
    m_offset = {qBound(-reach.width(), m_offset.x() + by.x(), reach.width()),
        qBound(-reach.height(), m_offset.y() + by.y(), reach.height())};
    update();
}

QRectF KVSuperQLView::imageRect() const
{
    QRectF shown(QPointF(), QSizeF(m_image.size()) * m_scale);
    shown.moveCenter(QRectF(rect()).center() + m_offset);
    return shown;
}

void KVSuperQLView::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    if (m_background.isValid())
        painter.fillRect(rect(), m_background);
    // The painter looks at four pixels only, which makes a much reduced photo grainy.
    const QSize pixels = (imageRect().size() * devicePixelRatio()).toSize();
    const bool isReduced = pixels.width() < m_image.width() / 2;
    if (isReduced && m_reduced.size() != pixels)
        m_reduced = m_image.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(imageRect(), isReduced ? m_reduced : m_image);
}

void KVSuperQLView::resizeEvent(QResizeEvent *)
{
    if (m_isFitted)
        scaleFullSize();
}

void KVSuperQLView::keyPressEvent(QKeyEvent *event)
{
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
    event->setAccepted(m_canEdit);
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
    mousePressEvent(event);
    if (m_canEdit)
        scaleFullSize();
}

void KVSuperQLView::wheelEvent(QWheelEvent *event)
{
    constexpr int anglePerPixel = 5; // 24 pixels a notch
    if (m_canEdit)
        moveImage(event->pixelDelta().isNull() ? event->angleDelta() / anglePerPixel : event->pixelDelta());
}
