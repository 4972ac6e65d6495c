/*
 * Animates the icon and the credits with two timers that run only while the window is visible.
 * showEvent() puts both back to their beginning and starts them, and hideEvent() stops them.
 * iconAnimator() draws one frame and sets the time until the next, while textScroller() is called
 * at a steady pace and counts its pauses in m_pause.
 */
#include "app/shell/aboutwindow.h"

#include "app/shell/documentview.h"
#include "app/shell/shell.texts.h"
#include "controls/look/colorview.h"

#include <QBoxLayout>
#include <QEasingCurve>
#include <QGuiApplication>
#include <QLabel>
#include <QPainter>
#include <QScrollBar>

static constexpr int aboutIconSide = 128;
static constexpr int iconFrames = 74;

// The gleam starts and ends next to the icon, so the first and last frames are the plain icon.
static QPixmap iconFrame(int frame, qreal pixelRatio)
{
    const QRect area(0, 0, aboutIconSide, aboutIconSide);
    // Has the screen's own resolution: at a pixel ratio of 2 it is 256 pixels wide but still drawn
    // as 128.
    QPixmap picture(area.size() * pixelRatio);
    picture.setDevicePixelRatio(pixelRatio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    QGuiApplication::windowIcon().paint(&painter, area);

    constexpr qreal halfWidth = aboutIconSide / 6.0;
    // frame / 73 runs from 0 to 1. With a half width of 21.3, the middle of the gleam goes from
    // -21.3 to 149.3, slowly at both ends and faster between.
    const qreal way = QEasingCurve(QEasingCurve::InOutSine).valueForProgress(frame / (iconFrames - 1.0));
    const qreal middle = -halfWidth + way * (aboutIconSide + 2 * halfWidth);
    // Runs along the diagonal. In the first frame the gradient ends at the top left corner, in the
    // last it starts at the bottom right one.
    QLinearGradient gleam(middle - halfWidth, middle - halfWidth, middle + halfWidth, middle + halfWidth);
    const QColor clear(255, 255, 255, 0);
    gleam.setStops({{0, clear}, {0.5, QColor(255, 255, 255, 120)}, {1, clear}});
    // Keeps the transparency of what is already there, so the gleam falls on the icon and not on
    // the clear area around it.
    painter.setCompositionMode(QPainter::CompositionMode_SourceAtop);
    painter.fillRect(area, gleam);
    return picture;
}

namespace {
// Text fades in and out at the top and bottom edges.
class CreditsView : public DocumentView {
public:
    CreditsView()
        : DocumentView("Credits")
    {
        setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setFixedHeight(fontMetrics().height() * 15);
        // The fade belongs to the edges of the view, not to the text. Without a complete repaint,
        // scrolling could carry its old pixels along.
        connect(verticalScrollBar(), &QScrollBar::valueChanged, this, [this] { viewport()->update(); });
    }

    // A width of 0 leaves the width of the window to the parts above the credits.
    QSize sizeHint() const override { return {0, height()}; }

protected:
    void paintEvent(QPaintEvent *event) override
    {
        DocumentView::paintEvent(event);
        const QColor ground = palette().color(QPalette::Base);
        const QColor clear(ground.red(), ground.green(), ground.blue(), 0);
        QLinearGradient edges(0, 0, 0, height());
        // In a view 200 pixels high, text fades in over the top 18 pixels and fades out from 164
        // to 196.
        edges.setStops({{0, ground}, {0.09, clear}, {0.82, clear}, {0.98, ground}});
        QPainter(viewport()).fillRect(rect(), edges);
    }
};
}

QSRAboutController::QSRAboutController()
    : ToolWindow(keys)
    , m_icon(new QLabel)
    , m_credits(new CreditsView)
{
    setWindowTitle(Text::AboutTitle());
    letEscapeClose();
    m_icon->setFixedSize(aboutIconSide, aboutIconSide);
    m_credits->setAccessibleName(Text::AboutTitle());

    auto *top = new QVBoxLayout;
    top->setContentsMargins(40, 16, 40, 24);
    top->setSpacing(6);
    for (QWidget *part : std::initializer_list<QWidget *>{m_icon,
             headingLabel(Text::NameAndVersion(TAVROLIND_VERSION)), quietLabel(Text::ProgramPurpose())})
        top->addWidget(part, 0, Qt::AlignHCenter);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addLayout(top);
    column->addWidget(KVColorView::horizontalLine());
    column->addWidget(m_credits);

    // While the mouse is over the credits, their pauses stand still too.
    m_textScrollTimer.callOnTimeout(this, [this] {
        if (!m_credits->underMouse()) // people are reading, or scrolling themselves
            textScroller();
    });
    m_iconAnimationTimer.callOnTimeout(this, &QSRAboutController::iconAnimator);
}

void QSRAboutController::showEvent(QShowEvent *)
{
    using namespace std::chrono_literals;
    m_pause = ticksOfPause;
    m_credits->verticalScrollBar()->setValue(0);
    m_textScrollTimer.start(30ms);
    m_currentIcon = 0;
    // Shows the plain icon at once and starts its timer.
    iconAnimator();
}

void QSRAboutController::hideEvent(QHideEvent *)
{
    m_textScrollTimer.stop();
    m_iconAnimationTimer.stop();
}

void QSRAboutController::iconAnimator()
{
    using namespace std::chrono_literals;
    m_icon->setPixmap(iconFrame(m_currentIcon, devicePixelRatioF()));
    m_currentIcon = (m_currentIcon + 1) % iconFrames;
    // m_currentIcon is already the next frame here, so the long wait follows the last one. A gleam
    // takes 73 * 50 ms = 3.65 seconds, then the icon rests for 3 seconds.
    m_iconAnimationTimer.start(m_currentIcon == 0 ? 3000ms : 50ms);
}

void QSRAboutController::textScroller()
{
    QScrollBar *bar = m_credits->verticalScrollBar();
    // One counter serves both pauses, and the position tells them apart. At the top it runs from
    // 80 to 0, about 2.4 seconds, and scrolling begins. At the end it stops at 1, and the text
    // jumps back to the top for a new pause. This case must come first: if the counter reached 0
    // at the end, the last case would just start the pause again.
    if (m_pause == 1 && bar->value() != 0) {
        bar->setValue(0);
        m_pause = ticksOfPause;
    } else if (m_pause > 0) {
        --m_pause;
    } else if (bar->value() < bar->maximum()) {
        bar->setValue(bar->value() + 1);
    } else {
        m_pause = ticksOfPause;
    }
}
